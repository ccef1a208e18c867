import { expect, test } from 'vitest';
import { textLineAt as at } from '../../../../test/support/fixtures/textLineAt';
import type { AnnotationSummary } from '../../../shared/operations/annots';
import type { FormWidget } from '../../../shared/operations/forms';
import type { RuledTable } from '../../../shared/operations/core';
import { rowPlace } from '../../../shared/text/tableCells';
import { copiedText } from './copiedText';
import { wholeLines } from './textLines';
import { withWrittenLines, writtenLines } from './writtenLines';

const RULED: RuledTable = {
  cells: [0, 1, 2, 3].flatMap(row =>
    [0, 1, 2].map(col => ({ row, col, rowSpan: 1, colSpan: 1, bbox: [100 * col, 20 * row, 100 * col + 100, 20 * row + 20] })),
  ),
};

const written = (contents: string, x: number, y: number, other: Partial<AnnotationSummary> = {}) =>
  ({ contents, bounds: [x, y, x + 60, y + 16], fontSize: 10, hidden: false, fillSign: 'text', ...other }) as AnnotationSummary;

test('what was filled into a list stands in its cells when copied, unlike other comments', () => {
  const list = ['No.', '1', '2', '3'].map((text, row) => at(text, 4, 14 + 20 * row));
  const heads = [at('Box', 104, 14), at('Weight', 204, 14)];
  const items = [
    written('2 kg', 204, 22),
    written('old books', 104, 22),
    written('12/05/2024', 104, 62, { fillSign: 'date' }),
    written('check this', 104, 42, { fillSign: undefined }),
    written('gone', 104, 42, { hidden: true }),
  ];
  const field = { type: 'text', value: '3 kg', rect: [200, 40, 300, 60], turn: 0, hidden: false, password: false, fontSize: 0 };
  const secret = { ...field, value: 'secret', rect: [100, 40, 200, 60], password: true };
  const lines = [...[...list, ...heads].map(rowPlace), ...writtenLines(items, [field, secret] as FormWidget[])];
  const whole = wholeLines(lines.map(line => line!.text));
  expect(copiedText(lines, whole, [RULED])).toBe('No.\tBox\tWeight\n1\told books\t2 kg\n2\t\t3 kg\n3\t12/05/2024');
});

test('a word that a hand has set somewhat higher or lower than its label is copied beside it', () => {
  const page = [at('Name', 4, 20), at('Company', 204, 20), at('Price', 4, 50), at('Signed in', 4, 80), at('Thank you.', 4, 110)];
  const items = [written('400 000', 104, 41), written('Anna Berg', 104, 14), written('York', 70, 68)];
  const lines = withWrittenLines(page.map(rowPlace), writtenLines(items));
  const whole = wholeLines(lines.map(line => line!.text));
  expect(copiedText(lines, whole)).toBe('Name\tAnna Berg\tCompany\nPrice\t400 000\nSigned in\tYork\nThank you.');
});
