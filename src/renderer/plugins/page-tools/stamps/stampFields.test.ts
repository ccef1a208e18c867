import { expect, test } from 'vitest';
import {
  DATE_FORMATS,
  formatDate,
  headerProblem,
  headerSpec,
  INITIAL_HEADER,
  storedHeader,
  type HeaderFields,
} from './headerFields';
import { INITIAL_WATERMARK, POSITIONS, storedWatermark, watermarkSpec, type WatermarkFields } from './watermarkFields';

const BATES = { prefix: 'A-', start: '7', digits: '4', suffix: '' };

test('dates are written the same everywhere', () => {
  const written = DATE_FORMATS.map(format => formatDate(format, new Date(2026, 2, 5)));
  expect(written).toEqual(['05/03/2026', '5 March 2026', '2026-03-05', '3/5/2026']);
});

test.each<[Partial<HeaderFields>, string | null, boolean]>([
  [{ texts: { topLeft: '  ' } }, null, false],
  [{ size: '' }, 'Text size must be between 4 and 96 points.', false],
  [{ startNumber: '' }, null, true],
  [{ startNumber: '1.5' }, 'The first page number must be a whole number.', false],
  [{ bates: { ...BATES, digits: '13' } }, null, true],
  [
    { bates: { ...BATES, digits: '13' }, texts: { topLeft: '{bates}' } },
    'Bates numbers need a start number and 1 to 12 digits.',
    false,
  ],
])('a header with %j has the problem %s', (changed, problem, canBeAdded) => {
  const fields = { ...INITIAL_HEADER, ...changed };
  expect([headerProblem(fields), headerSpec(fields, 'a.pdf') !== null]).toEqual([problem, canBeAdded]);
});

test.each<Partial<WatermarkFields>>([{ text: ' ' }, { source: 'image' }, { size: '501' }])('%j is no watermark', changed => {
  expect(watermarkSpec({ ...INITIAL_WATERMARK, ...changed })).toBeNull();
});

test('stored settings fill the fields that they were made from', () => {
  const style = { font: 'Times', size: '12.5', color: '#102030', bold: true } as const;
  const header: HeaderFields = {
    ...INITIAL_HEADER,
    ...style,
    texts: { topRight: '{bates}' },
    startNumber: '0',
    dateFormat: 'long',
    bates: BATES,
  };
  expect(storedHeader(headerSpec(header, 'a.pdf')!)).toEqual(header);
  const watermark = { ...INITIAL_WATERMARK, ...style, opacity: 57, rotation: '0', position: POSITIONS[6], behind: true };
  expect(storedWatermark(watermarkSpec(watermark)!)).toEqual(watermark);
});

test('what a file has stored wrongly gives way to the first values', () => {
  const stored = JSON.parse(
    '{"texts":{"topLeft":5},"text":{},"font":"Wingdings","size":null,"color":"red","margins":7,"position":[]}',
  );
  expect(storedHeader(stored)).toEqual({ ...INITIAL_HEADER, texts: {} });
  expect(storedWatermark(stored)).toEqual({ ...INITIAL_WATERMARK, bold: false });
});
