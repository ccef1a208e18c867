// Word and TeX draw a blank over an Arabic letter where they change the font or stretch a word, as they do for the half-space of Persian.
// Whether the word really parts there, only its letters show: beside a half-space they aren't joined.
import type { Page } from 'mupdf';
import { attempt } from '../../mupdf/attempt';
import { visitInk } from '../../mupdf/drawing/glyphInk';
import { bounds, distance, expand, point } from '../base/geometry';
import { Grid } from '../base/Grid';
import { placedGlyphs, type PlacedGlyph } from './climbingText';
import { flattenObjects, type PageModel } from './model';

const ARABIC = /\p{Script=Arabic}/u;
/** With their vowel signs. Nothing is ever joined to these, so that a half-space behind them wouldn't be seen. */
const ENDS_JOINED = /[اأإآٱءدذڈرزڑژوؤۆۇةۀە]\p{M}*$/u;
const CELL = 8;
/** All are shares of the letters' size. TeX stretches words by a line between two letters. */
const [SAME_EDGE, SAME_BASELINE] = [0.1, 0.2];
/** Of their width: decides only between letters at one place. */
const NARROWER = 0.001;
/** So near to its edge the ink of a joined letter comes, and so high: the dots of others, or a madda, may do so above or below. */
const REACHES = 0.015;
const [LOWEST, HIGHEST] = [-0.1, 0.2];
/** In points. */
const SAME_PLACE = 0.1;

/** The blank lies on the letter `before`, at whose left edge the `next` one ends. */
interface Joint {
  blank: PlacedGlyph;
  before: PlacedGlyph;
  next: PlacedGlyph;
}

/** Changes the model. */
export function tellBlanksInWords(page: Page, model: PageModel): void {
  const joints = jointsUnderBlanks(model);
  const mayPart = ({ before, next }: Joint) => ARABIC.test(next.text) && !ENDS_JOINED.test(before.text);
  const doubtful = joints.filter(mayPart);
  const joined = new Set(doubtful.length ? attempt(() => joinedOnes(page, model, doubtful)) : []);
  for (const joint of joints) if (!mayPart(joint) || joined.has(joint)) joint.blank.glyph.partsNothing = true;
}

function jointsUnderBlanks(model: PageModel): Joint[] {
  const runs = flattenObjects(model.objects).filter(object => object.kind === 'text' && object.actualText === undefined);
  if (!runs.some(run => run.kind === 'text' && ARABIC.test(run.text))) return [];
  const glyphs = runs.flatMap(run => (run.kind === 'text' && !run.climbs ? placedGlyphs(run) : []));
  const blanks = glyphs.filter(({ text }) => text === ' ');
  if (!blanks.length) return [];
  const [starts, ends] = [new Grid<PlacedGlyph>(CELL), new Grid<PlacedGlyph>(CELL)];
  for (const glyph of glyphs) {
    if (!glyph.text.trim()) continue;
    if (glyph.end - glyph.start > REACHES * glyph.size) ends.add([glyph.end, glyph.baseline, glyph.end, glyph.baseline], glyph);
    if (ARABIC.test(glyph.text)) starts.add([glyph.start, glyph.baseline, glyph.start, glyph.baseline], glyph);
  }
  const nearest = (grid: Grid<PlacedGlyph>, edge: 'start' | 'end', to: PlacedGlyph) => {
    // Some fonts draw the alef of a lam over it, without a width: that is what ends there.
    const apart = (glyph: PlacedGlyph) => Math.abs(glyph[edge] - to.start) + NARROWER * (glyph.end - glyph.start);
    return grid
      .near(expand([to.start, to.baseline, to.start, to.baseline], SAME_BASELINE * to.size))
      .filter(
        glyph =>
          glyph !== to &&
          apart(glyph) < SAME_EDGE * to.size &&
          Math.abs(glyph.baseline - to.baseline) < SAME_BASELINE * to.size &&
          distance(glyph.along, to.along) < REACHES,
      )
      .reduce<PlacedGlyph | undefined>((best, glyph) => (best && apart(best) <= apart(glyph) ? best : glyph), undefined);
  };
  return blanks.flatMap(blank => {
    const before = nearest(starts, 'start', blank);
    const next = before && nearest(ends, 'end', before);
    return next ? { blank, before, next } : [];
  });
}

function joinedOnes(page: Page, model: PageModel, joints: Joint[]): Joint[] {
  const wanted = new Grid<{ glyph: PlacedGlyph; edge: 'start' | 'end' }>(CELL);
  const file = (glyph: PlacedGlyph, edge: 'start' | 'end') =>
    wanted.add(expand(bounds([point(glyph.glyph.origin, model.userToPage)]), SAME_PLACE), { glyph, edge });
  for (const { before, next } of joints) {
    file(before, 'start');
    file(next, 'end');
  }
  const reaching = { start: new Set<PlacedGlyph>(), end: new Set<PlacedGlyph>() };
  visitInk(page, (origin, size, holdsInk) => {
    for (const { glyph, edge } of wanted.near(bounds([origin]))) {
      if (reaching[edge].has(glyph) || distance(point(glyph.glyph.origin, model.userToPage), origin) > SAME_PLACE) continue;
      const place = edge === 'start' ? 0 : (glyph.end - glyph.start) / size;
      if (holdsInk([place - REACHES, LOWEST, place + REACHES, HIGHEST])) reaching[edge].add(glyph);
    }
  });
  return joints.filter(({ before, next }) => reaching.start.has(before) && reaching.end.has(next));
}
