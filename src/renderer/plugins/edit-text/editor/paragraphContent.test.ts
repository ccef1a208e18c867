import { expect, test } from 'vitest';
import type { Paragraph } from '../../../../shared/text/paragraphs';
import { paragraphContent } from './paragraphContent';
import { marksAt, NO_MARKS } from './styledText';

const run = { fontKey: 'F', userScale: [1, 1], charSpacing: 0, fill: [0, 0, 0], textMatrix: [1, 0, 0, 1], markedContent: [] };
const dominantStyle = { fontKey: 'F', size: 12, color: [0, 0, 0], bold: false, italic: false, charSpacing: 0 };

test('what is typed at the end of a line looks like its last letter, not like the space behind that', () => {
  const line = {
    runs: [
      { ...run, id: 'word', userSize: 12 },
      { ...run, id: 'space', userSize: 8 },
    ],
    pieces: [
      { runId: 'word', text: 'End.' },
      { runId: 'space', text: ' ' },
    ],
  };
  const content = paragraphContent({ lines: [line], dominantStyle } as unknown as Paragraph, []);
  expect(marksAt(content, { from: 5, to: 5 })).toBe(NO_MARKS);
});

test("an item's text keeps its distance from the number, and a full line has one character at its end", () => {
  const line = (text: string, left: number) => ({
    text,
    layoutBBox: [left, 0, 300, 12],
    softEnd: true,
    runs: [{ ...run, id: 'a', userSize: 12 }],
    pieces: [{ runId: 'a', text }],
  });
  const lines = [line('3. One item ', 86), line('of two lines', 50)];
  const item = { lines, dominantStyle, numberStop: 54, layoutBBox: [50, 0, 300, 24] };
  const { text, marks } = paragraphContent(item as unknown as Paragraph, []);
  expect(text).toBe('3. One item\u2028of two lines');
  expect(marks.flatMap(({ stop }, at) => (stop ? [[at, stop]] : []))).toEqual([[2, 18]]);
});

test('a thickened word stays bold, and so keeps its font when the paragraph is corrected', () => {
  const line = { runs: [{ ...run, id: 'a', userSize: 18, isThickened: true }], pieces: [{ runId: 'a', text: 'Title' }] };
  const { marks } = paragraphContent({ lines: [line], dominantStyle } as unknown as Paragraph, []);
  expect(marks[0]).toMatchObject({ fontKey: 'F', bold: true });
});

test('a plain word below a thickened title stays plain', () => {
  const line = { runs: [{ ...run, id: 'a', userSize: 12 }], pieces: [{ runId: 'a', text: 'below' }] };
  const title = { ...dominantStyle, bold: true };
  const { marks } = paragraphContent({ lines: [line], dominantStyle: title } as unknown as Paragraph, []);
  expect(marks[0]).toMatchObject({ bold: false });
});
