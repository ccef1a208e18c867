// The words that somebody has written onto a page with Fill & Sign, as lines beside its own: they are comments until they are flattened.
import { BASELINE, BOX_PADDING, LINE_HEIGHT, linesOf } from '../../../shared/boxText';
import type { AnnotationSummary } from '../../../shared/operations/annots';
import type { RowPlace } from '../../../shared/text/tableCells';

const USUAL_SIZE = 12;

export function writtenLines(items: readonly AnnotationSummary[]): RowPlace[] {
  const written = items.filter(({ fillSign, hidden }) => !hidden && (fillSign === 'text' || fillSign === 'date'));
  return written.flatMap(({ bounds: [left, top, right], contents, fontSize: size = USUAL_SIZE }) => {
    const texts = linesOf(contents);
    const start = left + BOX_PADDING.side;
    const letter = (right - BOX_PADDING.side - start) / Math.max(...texts.map(({ length }) => length), 1);
    return texts.map((text, line): RowPlace => {
      const words = [...text.matchAll(/\S+/g)].map(({ 0: word, index: from }) => {
        const to = from + word.length;
        return { text: word, from, to, start: start + from * letter, end: start + to * letter, isApart: false };
      });
      const baseline = top + BOX_PADDING.top + (BASELINE + LINE_HEIGHT * line) * size;
      const end = start + text.length * letter;
      return { text, direction: [1, 0], baseline, size, start, end, words, letters: { left: 0, right: text.length } };
    });
  });
}
