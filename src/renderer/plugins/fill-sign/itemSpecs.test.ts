import { afterEach, expect, test, vi } from 'vitest';
import type { SignItem } from '../../../shared/requests';
import { fitInside, formatToday, pictureSpec, placedRect } from './itemSpecs';

afterEach(() => vi.unstubAllGlobals());

test.each([
  { kind: 'signature', width: 600, height: 150, rect: [20, 80, 180, 120] },
  { kind: 'signature', width: 100, height: 300, rect: [91, 73, 109, 127] },
  { kind: 'initials', width: 64, height: 64, rect: [83, 83, 117, 117] },
] as const)('a $kind of $width by $height pixels keeps its proportions', ({ kind, width, height, rect }) => {
  expect(placedRect({ kind, item: { width, height } as SignItem }, [100, 100])).toEqual(rect.map(side => expect.closeTo(side)));
});

test('a signature stands in the middle of its field, clear of the edges', () => {
  expect(fitInside({ width: 4, height: 1 }, [0, 0, 200, 40])).toEqual([28, 2, 172, 38]);
});

test.each([
  { name: 'Ada Lovelace', subject: 'Ada Lovelace' },
  { name: 'Drawn signature', subject: undefined },
  { name: 'Picture signature', subject: undefined },
])('searches are told the words of "$name": $subject', ({ name, subject }) => {
  expect(pictureSpec('signature', { name, png: '' } as SignItem, [0, 0, 9, 9])).toMatchObject({ contents: 'Signature' });
  expect(pictureSpec('signature', { name, png: '' } as SignItem, [0, 0, 9, 9]).subject).toBe(subject);
});

test.each([
  { stored: null, date: '05/03/2026' },
  { stored: '', date: '05/03/2026' },
  { stored: 'YYYY-MM-DD', date: '2026-03-05' },
])('with the format $stored the date is $date', ({ stored, date }) => {
  vi.stubGlobal('localStorage', { getItem: () => stored });
  expect(formatToday(new Date(2026, 2, 5))).toBe(date);
});
