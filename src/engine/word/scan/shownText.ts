// Takes out of a page model the text that nobody sees: what is clipped away, and what lies in a hidden layer.
import type { PDFDocument, PDFPage, Text } from 'mupdf';
import { bounds, concat, distance, expand, IDENTITY, invert, point, type Matrix, type Point } from '../../base/geometry';
import { catalogOf } from '../../base/pdfObjects';
import { flattenObjects, type Glyph, type PageModel, type TextRun } from '../../content/model';
import { Grid } from '../../text/Grid';
import { isLetter } from '../../text/paragraphs/runs';
import { isEmpty } from '../measures/boxes';
import { withListener } from './devices';

interface DrawnGlyph {
  origin: Point;
  unicode: number;
}

const SAME_PLACE = 0.75;
const UNKNOWN = 0xfffd;

/** Changes the model, whose forms are dissolved into what they hold. */
export function keepShownText(pdf: PDFDocument, page: PDFPage, model: PageModel): void {
  const hasLayers = catalogOf(pdf).get('OCProperties').isDictionary();
  let drawn: Grid<DrawnGlyph> | undefined;

  function isShown(run: TextRun): boolean {
    if (run.clipBBox && isEmpty(run.clipBBox) && !isEmpty(run.bbox)) return false;
    const mayLieInLayer = hasLayers && (run.markedContent.includes('OC') || run.formPath.length > 0);
    return !mayLieInLayer || isDrawn(run, (drawn ??= drawnGlyphs(page, invert(model.userToPage))));
  }
  model.objects = flattenObjects(model.objects).filter(object =>
    object.kind === 'text' ? isShown(object) : object.kind !== 'form',
  );
}

/** The letters count as well as their places, since the layers of two languages lie on each other. */
function isDrawn(run: TextRun, drawn: Grid<DrawnGlyph>): boolean {
  const letters = run.glyphs.some(isLetter) ? run.glyphs.filter(isLetter) : run.glyphs;
  const isFound = (glyph: Glyph) =>
    drawn
      .near(expand(bounds([glyph.origin]), SAME_PLACE))
      .some(({ origin, unicode }) => distance(origin, glyph.origin) <= SAME_PLACE && mayReadAs(unicode, glyph.unicode));
  return letters.filter(isFound).length * 2 >= letters.length;
}

function mayReadAs(unicode: number, text: string): boolean {
  if (!text.trim() || unicode < 32 || unicode === UNKNOWN || unicode > 0x10ffff) return true;
  return text.normalize('NFKD').includes(String.fromCodePoint(unicode).normalize('NFKD')[0]!);
}

function drawnGlyphs(page: PDFPage, pageToUser: Matrix): Grid<DrawnGlyph> {
  const drawn = new Grid<DrawnGlyph>(8);
  function note(text: Text, ctm: Matrix): void {
    const toUser = concat(ctm, pageToUser);
    text.walk({
      showGlyph(_font, [, , , , x, y], _glyph, unicode) {
        const origin = point([x, y], toUser);
        drawn.add(bounds([origin]), { origin, unicode });
      },
    });
  }
  withListener(
    { fillText: note, clipText: note, ignoreText: note, strokeText: (text, _stroke, ctm) => note(text, ctm) },
    device => page.runPageContents(device, IDENTITY),
  );
  return drawn;
}
