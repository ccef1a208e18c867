// A page's lines as the paragraph editor reads them: for searches and copying, in the scripts that MuPDF misreads.
import type { PDFDocument } from 'mupdf';
import { attempt } from '../../mupdf/attempt';
import type { SeenLetter } from '../../mupdf/text/letters/seenLetters';
import type { SeenLine } from '../../mupdf/text/order/wholeLines';
import { WITH_SIGNS_AROUND } from '../../shared/text/indic';
import { point } from '../base/geometry';
import { RIGHT_TO_LEFT } from '../base/scripts';
import { interpretPage } from '../content/interpretPage';
import type { Glyph, PageModel } from '../content/model';
import { linesOfPage } from './lines';
import { clustersAsRead, type Cluster } from './lineText';
import { drawnMatrix } from './runs';

/** None for content that can't be read: then the library's reading of the page has to do. */
export function seenLines(content: () => PageModel): SeenLine[] {
  const lines = attempt(() => {
    const model = content();
    return linesOfPage(model, new Map()).map(({ runs, direction, text }) => ({
      letters: [
        ...clustersAsRead(runs, direction).map(cluster => letterOf(cluster, model)),
        ...runs.flatMap(run => run.glyphs.filter(glyph => glyph.partsNothing).map(glyph => unreadBlank(glyph, model))),
      ],
      isWhole: RIGHT_TO_LEFT.test(text) ? runs.some(({ climbs }) => climbs) : WITH_SIGNS_AROUND.test(text),
    }));
  });
  return lines ?? [];
}

function letterOf({ text, run, start, end, glyphs }: Cluster, { userToPage }: PageModel): SeenLetter {
  const [x, y] = glyphs[0]?.glyph.origin ?? [0, 0];
  const [a, b] = drawnMatrix(run);
  const share = (Math.sign(run.size * run.hScale) * (end - start)) / Math.hypot(a, b);
  return {
    text,
    glyphs: glyphs.map(({ glyph: { origin, advance, unicode } }) => ({
      origin: point(origin, userToPage),
      isWide: advance !== 0,
      name: unicode,
    })),
    end: point([x + share * a, y + share * b], userToPage),
  };
}

/** The library would tell it. */
function unreadBlank({ origin, unicode }: Glyph, { userToPage }: PageModel): SeenLetter {
  const at = point(origin, userToPage);
  return { text: '', glyphs: [{ origin: at, isWide: true, name: unicode }], end: at };
}

export const linesSeenOn = (pdf: PDFDocument, index: number) => () => seenLines(() => interpretPage(pdf, index));
