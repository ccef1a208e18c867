// Writes letters into a page's text for what is drawn in its lines. As pictures, such things would cut its lines and
// paragraphs to pieces.
import type { Box } from '../../../shared/word/pageLayout';
import { holds, holdsCentre, middleX, width } from '../../base/boxes';
import { BLACK } from '../../base/colours';
import { point, transformRect, union, type Matrix } from '../../base/geometry';
import { groupBy, stretches } from '../../base/groups';
import type { ContentObject, Glyph, PageModel, TextRun } from '../../content/model';
import { seenBox } from '../../content/seenBox';
import { layoutBasis } from '../../paragraphs/layoutBasis';
import { letterCount, placeRun, textRuns, type PlacedRun } from '../../paragraphs/runs';

/** In text sizes: a higher box doesn't fit between the lines above and below, and stands for no letters of one. */
export const HIGHEST_IN_LINE = 1.7;

export interface DrawnLetters {
  /** Where they are drawn. */
  rect: Box;
  text: string;
  baseline: number;
  /** The text whose font and size they get. */
  neighbour: PlacedRun;
}

export const boxOf = ({ left, top, right, bottom }: PlacedRun): Box => [left, top, right, bottom];

export function letteredRuns(model: PageModel): PlacedRun[] {
  const { userToLayout } = layoutBasis(model);
  return textRuns(model)
    .filter(letterCount)
    .map(run => placeRun(run, userToLayout));
}

/** Changes the model, whose forms must be dissolved. */
export function writeDrawnLetters(model: PageModel, drawn: DrawnLetters[]): void {
  if (!drawn.length) return;
  const { userToLayout } = layoutBasis(model);
  const holes = drawn.map(({ rect }) => rect);
  // Its outline would part the letter from the text beside it.
  const isTheirs = (path: ContentObject) => holes.some(hole => holds(hole, transformRect(seenBox(model, path), userToLayout), 3));
  model.objects = [
    ...model.objects.flatMap<ContentObject>(object => {
      if (object.kind === 'text') return partedAt(holes, object, userToLayout);
      return object.kind === 'path' && isTheirs(object) ? [] : object;
    }),
    ...drawn.map((letters, index) => ({ ...asRun(letters, model), id: `drawn:${letters.text[0]}:${index}` })),
  ];
}

/** A run from which words were taken still reaches across their place. */
function partedAt(holes: Box[], run: TextRun, userToLayout: Matrix): TextRun[] {
  const whole = transformRect(run.bbox, userToLayout);
  const crossed = holes.filter(hole => holdsCentre(whole, hole));
  if (!crossed.length) return [run];
  const holesBefore = ({ bbox }: Glyph) =>
    crossed.filter(hole => middleX(hole) < middleX(transformRect(bbox, userToLayout))).length;
  return groupBy(run.glyphs, holesBefore).map((glyphs, index) => partOf(run, glyphs, index));
}

/** Cut between glyphs of two kinds. What the file tells of the run as a whole, such as that it reads otherwise, is true of no part. */
export function partsOf(run: TextRun, kindOf: (glyph: Glyph) => unknown): TextRun[] {
  const parts = stretches(run.glyphs, (glyph, part) => kindOf(glyph) === kindOf(part.at(-1)!));
  return parts.map((glyphs, index) => ({ ...partOf(run, glyphs, index), actualText: undefined, actualTextSpan: undefined }));
}

function partOf(run: TextRun, glyphs: Glyph[], index: number): TextRun {
  return {
    ...run,
    id: `${run.id}:${index}`,
    glyphs,
    text: glyphs.map(({ unicode }) => unicode).join(''),
    bbox: glyphs.map(({ bbox }) => bbox).reduce(union),
  };
}

function asRun({ rect, text, baseline, neighbour }: DrawnLetters, model: PageModel): TextRun {
  const { run } = neighbour;
  const { layoutToUser } = layoutBasis(model);
  const [top, bottom] = [neighbour.top, neighbour.bottom].map(y => y - neighbour.baseline + baseline) as [number, number];
  const letters = [...text];
  const step = width(rect) / letters.length;
  const glyphs = letters.map((unicode, index): Glyph => {
    const left = rect[0] + index * step;
    const [origin, bbox] = [point([left, baseline], layoutToUser), transformRect([left, top, left + step, bottom], layoutToUser)];
    return { ...run.glyphs[0]!, unicode, origin, bbox, advance: step / run.userScale[0] };
  });
  const bbox = transformRect([rect[0], top, rect[2], bottom], layoutToUser);
  return { ...run, bbox, glyphs, text, actualText: undefined, charSpacing: 0, fill: BLACK, renderMode: 0 };
}
