// Rebuilds a page's paragraphs from its text runs: rows, then lines, then blocks, and here what is told of each block.
import { joinLines, type TextDirection } from '../../shared/text/paragraphs';
import { concat, point, transformRect, union, type Matrix, type Rect } from '../base/geometry';
import type { Glyph, PageModel, TextRun } from '../content/model';
import { classifyAlignment, singleLineAligner } from './alignment';
import { blocksOf, hangsAtStop, meanStep, type Block } from './blocks';
import { dividersOf } from './dividers';
import { drawnCells } from './drawnCells';
import { layoutBasis, LEVEL_SLOPE } from './layoutBasis';
import { linesOfPage, type Line } from './lines';
import { tabStops } from './lineText';
import { isListStart } from './listMarkers';
import type { StoodPlaces, WrittenDirections } from './rows';
import {
  dominantRun,
  drawnLeading,
  drawnMatrix,
  INVISIBLE_MODE,
  isLetter,
  letterCount,
  styleOf,
  USUAL_LEADING,
  writesVertically,
} from './runs';
import { isHeldAtStart, lineRoom } from './softEnds';
import type { PageLine, PageParagraph } from './runs';

const VERTICAL = 'Text written from top to bottom cannot be changed yet.';
const CLIPPING = 'This text is used to cut out what is drawn under it, so it cannot be changed.';
const TILTED = 'Text that runs at an angle cannot be changed yet. It can be moved or deleted.';

/** Never fails, and changes nothing. */
export function detectParagraphs(model: PageModel, stood: StoodPlaces = new Map(), written?: WrittenDirections): PageParagraph[] {
  const { layoutToPage, userToLayout, width } = layoutBasis(model);
  const lines = linesOfPage(model, stood, written);
  const cells = drawnCells(model);
  const alignSingleLine = singleLineAligner(lines, width, userToLayout);

  const paragraphs = blocksOf(lines, dividersOf(model, cells)).map((block): PageParagraph => {
    const first = block[0]!;
    const runs = block.flatMap(line => line.runs);
    const dominant = dominantRun(runs);
    const layoutBBox = block.map(line => line.box).reduce(union);
    const text = joinLines(block.map(line => line.text));
    const { direction } = first;
    const hangingIndent = hangingIndentOf(block, direction === 'rtl');
    const cell = cells.around(first);
    const numberStop = (first.numberStop ?? -Infinity) - layoutBBox[0];
    return {
      id: first.boxTag ?? `paragraph:${model.pageIndex}:${first.runs[0]!.id}`,
      bbox: transformRect(layoutBBox, layoutToPage),
      layoutBBox,
      layoutToPage,
      lines: block.map(line => describeLine(model, line)),
      text,
      direction,
      alignment: block.length > 1 ? classifyAlignment(block, direction) : alignSingleLine(first, direction),
      leading: block.length > 1 ? meanStep(block) : likelyLeading(dominant),
      dominantStyle: styleOf(model, dominant),
      invisible: runs.every(run => run.renderMode === INVISIBLE_MODE),
      ...restrictionsOf(model, block),
      ...(first.boxTag && { boxTag: first.boxTag }),
      ...(hangingIndent && { hangingIndent }),
      ...(numberStop > 0 && { numberStop }),
      ...(cell && { cell }),
    };
  });
  // Hyphens and stops may hang out of the column, and spaces behind the last word do.
  const isStretched = (paragraph: PageParagraph) =>
    paragraph.lines.length > 2 && isHeldAtStart(paragraph) && lineRoom(model, paragraph, paragraphs).isBlock;
  return paragraphs.map(paragraph => (isStretched(paragraph) ? { ...paragraph, alignment: 'justified' } : paragraph));
}

function describeLine(model: PageModel, line: Line): PageLine {
  const { runs, wordRun, box, baseline, text, clusters, pieces, direction, rises } = line;
  const baselinePoint = point(wordRun.glyphs[0]!.origin, model.userToPage);
  return {
    baseline: baselinePoint[1],
    baselinePoint,
    layoutBaseline: baseline,
    layoutBBox: box,
    ends: endsOf(runs, box, direction, layoutBasis(model).userToLayout),
    bbox: transformRect(box, layoutBasis(model).layoutToPage),
    runs,
    text,
    pieces,
    direction,
    stops: tabStops(clusters, text, box[0]),
    ...(rises && { rises }),
  };
}

function endsOf(runs: TextRun[], [left, , right]: Rect, direction: TextDirection, userToLayout: Matrix): PageLine['ends'] {
  const isDrawn = (glyph: Glyph) => (glyph.unicode === '' || isLetter(glyph)) && glyph.bbox.every(Number.isFinite);
  const ink = runs.flatMap(run => run.glyphs.filter(isDrawn)).map(({ bbox }) => bbox);
  if (ink.length === 0) return [left, right];
  const [inkLeft, , inkRight] = transformRect(ink.reduce(union), userToLayout);
  return direction === 'rtl' ? [Math.min(inkLeft, right), right] : [left, Math.max(inkRight, left)];
}

/** The leading in force at a single line is often left over from other text. */
function likelyLeading(run: TextRun): number {
  const leading = drawnLeading(run);
  return leading < run.userSize || leading > 2.5 * run.userSize ? USUAL_LEADING * run.userSize : leading;
}

function hangingIndentOf([first, second]: Block, rtl: boolean): number | undefined {
  if (!first || !second || !isListStart(first.text)) return undefined;
  const inset = rtl ? first.box[2] - second.box[2] : second.box[0] - first.box[0];
  const isUsual = inset > 0.5 && inset <= 2 * first.runs[0]!.userSize;
  return isUsual || hangsAtStop(first, second) ? inset : undefined;
}

function restrictionsOf(model: PageModel, block: Block): Pick<PageParagraph, 'readOnly' | 'reason' | 'turned'> {
  const runs = block.flatMap(line => line.runs);
  if (block.some(line => line.turned === 'vertical')) return { readOnly: true, reason: VERTICAL };
  if (runs.some(run => writesVertically(model, run))) return { readOnly: true, reason: VERTICAL, turned: true };
  const tilted = block.some(line => isTilted(model, line));
  if (runs.some(run => run.renderMode >= 4)) return { readOnly: true, reason: CLIPPING, ...(tilted && { turned: true }) };
  return tilted ? { readOnly: true, reason: TILTED, turned: true } : { readOnly: false };
}

function isTilted(model: PageModel, { runs }: Line): boolean {
  let turned = 0;
  let level = 0;
  for (const run of runs.filter(({ renderMode }) => renderMode !== INVISIBLE_MODE)) {
    const [a, b] = concat(drawnMatrix(run), layoutBasis(model).userToLayout);
    if (a < 0 || Math.abs(b) > LEVEL_SLOPE * a) turned += letterCount(run);
    else level += letterCount(run);
  }
  return (turned > 0 && level === 0) || turned > Math.max(2, 0.1 * (turned + level));
}
