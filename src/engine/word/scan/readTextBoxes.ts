// The text that was typed on a page as a comment, or to fill in a form without fields, as paragraphs.
import type { PDFAnnotation, PDFPage } from 'mupdf';
import { attempt } from '../../../mupdf/attempt';
import { destroyAfter } from '../../../mupdf/destroyAfter';
import type { Box, Draft, WordLine, WordParagraph, WordRun } from '../../../shared/word/pageLayout';
import { boxAround, holdsCentre } from '../../base/boxes';
import { BLACK } from '../../base/colours';
import { bounds, point, transformRect, union, type Matrix } from '../../base/geometry';
import { RIGHT_TO_LEFT } from '../../base/scripts';
import { USUAL_LEADING } from '../../paragraphs/runs';
import { meanStep } from '../layout/paragraphs/lineMeasures';
import { isShown } from './drawnComments';
import type { NextId } from './primitives';
import { wordFont } from './wordFonts';

export function readTextBoxes(page: PDFPage, pageToLayout: Matrix, nextId: NextId, visible: Box): WordParagraph[] {
  const boxes = (attempt(() => page.getAnnotations()) ?? []).filter(box => box.getType() === 'FreeText' && isShown(box));
  return boxes.flatMap((box): WordParagraph[] => {
    const lines = (attempt(() => shownLines(box, pageToLayout)) ?? []).filter(({ bbox }) => holdsCentre(visible, bbox));
    if (!lines[0]) return [];
    const { size, rtl } = lines[0].runs[0]!;
    const leading = lines.length > 1 ? meanStep(lines) : USUAL_LEADING * size;
    const look = { ...wordFont(), size, bold: false, rtl, align: rtl ? 'right' : 'left', leading } as const;
    return [{ type: 'paragraph', id: nextId(), bbox: boxAround(lines), lines, ...look }];
  });
}

/** As the box is drawn: its stored text tells neither where the lines break nor whether it is hidden. */
function shownLines(box: PDFAnnotation, pageToLayout: Matrix): WordLine[] {
  const lines: WordLine[] = [];
  let line: WordLine | undefined;
  destroyAfter(box.toDisplayList(), drawn =>
    destroyAfter(drawn.toStructuredText(''), text =>
      text.walk({
        beginLine: () => (line = undefined),
        onChar(letter, origin, _font, size, [left, top, , , , , right, bottom], colour) {
          const bbox = transformRect(
            bounds([
              [left, top],
              [right, bottom],
            ]),
            pageToLayout,
          );
          if (!line && !letter.trim()) return;
          if (!line) {
            const color = colour.length === 3 ? colour : BLACK;
            const run: WordRun = { text: '', ...wordFont(), size, bold: false, italic: false, color, rtl: false, x0: 0, x1: 0 };
            lines.push((line = { bbox, baseline: point(origin, pageToLayout)[1], runs: [run], rtl: false }));
          }
          addLetter(line, letter, bbox);
        },
      }),
    ),
  );
  return lines;
}

function addLetter(line: Draft<WordLine>, letter: string, bbox: Box): void {
  const run = line.runs[0]!;
  // A blank at the end would reach into what stands beside the box.
  if (letter.trim()) line.bbox = union(line.bbox, bbox);
  line.rtl ||= RIGHT_TO_LEFT.test(letter);
  Object.assign(run, { text: run.text + letter, rtl: line.rtl, x0: line.bbox[0], x1: line.bbox[2] });
}
