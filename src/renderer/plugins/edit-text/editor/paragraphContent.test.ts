import { expect, test } from 'vitest';
import type { Paragraph } from '../../../../shared/text/paragraphs';
import { paragraphContent } from './paragraphContent';
import { marksAt, NO_MARKS } from './styledText';

test('what is typed at the end of a line looks like its last letter, not like the space behind that', () => {
  const run = { fontKey: 'F', userScale: [1, 1], charSpacing: 0, fill: [0, 0, 0], textMatrix: [1, 0, 0, 1], markedContent: [] };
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
  const dominantStyle = { fontKey: 'F', size: 12, color: [0, 0, 0], bold: false, italic: false, charSpacing: 0 };
  const content = paragraphContent({ lines: [line], dominantStyle } as unknown as Paragraph, []);
  expect(marksAt(content, { from: 5, to: 5 })).toBe(NO_MARKS);
});
