// Corrects the colours of text that the interpreter could only guess, by what the PDF library makes of them.
import type { PDFDocument } from 'mupdf';
import { attempt } from '../../mupdf/attempt';
import { destroyAfter } from '../../mupdf/destroyAfter';
import { colouredChars, type ColouredChar } from '../../mupdf/text/told/lines';
import { Grid } from '../base/Grid';
import { colourGap } from '../base/colours';
import { distance, expand, transformRect, type Point, type Rect } from '../base/geometry';
import type { Glyph, PageModel, RGB, TextRun } from '../content/model';
import { getPageDetails } from '../content/pageDetails';
import { colourKey, isLetter, textRuns } from './runs';

const CELL = 8;

/** In points: letters that lie closer are at one place. */
const SAME_PLACE = 0.2;

interface Letter extends ColouredChar {
  centre: Point;
  z: number;
}

/** Changes the fill of the model's runs. */
export function trueTextColours(pdf: PDFDocument, index: number, model: PageModel): void {
  const isGuessed = model.warnings.some(warning => warning.includes('Approximate colour'));
  const runs = textRuns(model).filter(run => (isGuessed || isMixed(run, model)) && run.glyphs.some(isLetter));
  if (runs.length === 0) return;

  const grid = new Grid<Letter>(CELL);
  for (const [z, char] of (attempt(() => charsOfPage(pdf, index)) ?? []).entries()) {
    const { c, quad } = char;
    const centre: Point = [(quad[0] + quad[2] + quad[4] + quad[6]) / 4, (quad[1] + quad[3] + quad[5] + quad[7]) / 4];
    if (c.trim()) grid.add([...centre, ...centre], { ...char, centre, z });
  }
  for (const run of runs) {
    const letters = run.glyphs.filter(isLetter).map(glyph => letterAt(grid, glyph, transformRect(glyph.bbox, model.userToPage)));
    const colour = commonest(letters.flatMap(letter => (letter ? [letter.color] : [])));
    if (colour && colourGap(colour, run.fill) > 0.02) run.fill = colour;
  }
}

/** Of printing inks, which the page doesn't simply add up. Black alone stays as it is. */
function isMixed({ id, fill: [red, green, blue] }: TextRun, model: PageModel): boolean {
  if (red === green && green === blue) return false;
  return /\bk$|^\/DeviceCMYK\b/.test(getPageDetails(model).objects.get(id)?.before.fillCommand ?? '');
}

function charsOfPage(pdf: PDFDocument, index: number): ColouredChar[] {
  return destroyAfter(pdf.loadPage(index), page => destroyAfter(page.toStructuredText('preserve-whitespace'), colouredChars));
}

/** Of several on one another the last is seen: light outlines lie under the letters that they set off. */
function letterAt(grid: Grid<Letter>, { unicode }: Glyph, [left, top, right, bottom]: Rect): Letter | undefined {
  const centre: Point = [(left + right) / 2, (top + bottom) / 2];
  const reach = Math.max(1.5, Math.min(right - left, bottom - top) / 2);
  const stepsTo = (letter: Letter) => Math.round(distance(letter.centre, centre) / SAME_PLACE);
  const near = grid
    .near(expand([...centre, ...centre], reach))
    .filter(letter => distance(letter.centre, centre) <= reach)
    .sort((a, b) => stepsTo(a) - stepsTo(b) || b.z - a.z);
  return near.find(letter => unicode.startsWith(letter.c)) ?? near[0];
}

function commonest(colours: RGB[]): RGB | undefined {
  const tally = new Map<string, { colour: RGB; count: number }>();
  for (const colour of colours) {
    const key = colourKey(colour);
    tally.set(key, { colour, count: (tally.get(key)?.count ?? 0) + 1 });
  }
  return [...tally.values()].sort((a, b) => b.count - a.count)[0]?.colour;
}
