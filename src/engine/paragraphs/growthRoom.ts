// Measures how far a single line may grow along itself: up to other text, a drawing, its cell, or the edge of the column.
import { clamp } from '../../shared/clamp';
import type { GrowthRoom } from '../../shared/text/growth';
import { isWhite } from '../base/colours';
import { transformRect, union, type Rect } from '../base/geometry';
import { flattenObjects, type PageModel } from '../content/model';
import { seenBox } from '../content/seenBox';
import { Grid } from '../base/Grid';
import { layoutBasis } from './layoutBasis';
import { isBlankLine, type PageLine, type PageParagraph } from './runs';

/** In layout space. */
interface Subject {
  from: number;
  to: number;
  band: Band;
  size: number;
}
type Band = [top: number, bottom: number];
/** The x that the line may reach on either side. */
type Limits = Pick<GrowthRoom, 'left' | 'right'>;

const HAIR = 0.05;
/** In points. */
const SAME_EDGE = 1;
/** In points: about a line. */
const BAND = 16;

const bandOf = (firstBaseline: number, lastBaseline: number, size: number): Band => [
  firstBaseline - 0.75 * size,
  lastBaseline + 0.2 * size,
];
const bandOfLine = ({ layoutBaseline, runs }: PageLine) => bandOf(layoutBaseline, layoutBaseline, runs[0]!.userSize);
const sharedHeight = (a: Band, b: Band) => Math.min(a[1], b[1]) - Math.max(a[0], b[0]);
const widthOf = (box: Rect) => box[2] - box[0];

/** Whether it grows when no width is asked for; else it wraps. */
export function growsAlongLine({ readOnly, boxTag, autoWidth, lines, layoutBBox }: PageParagraph): boolean {
  if (readOnly) return false;
  if (!boxTag) return lines.length === 1;
  return autoWidth === true || (lines.length === 1 && Math.abs(widthOf(layoutBBox) - widthOf(lines[0]!.layoutBBox)) <= 1.5);
}

export function growthFrame(model: PageModel, paragraphs: readonly PageParagraph[], paragraph: PageParagraph): GrowthRoom {
  const { lines, boxTag, layoutBBox } = paragraph;
  const { size } = paragraph.dominantStyle;
  const { width } = layoutBasis(model);
  // The blank that ends a full line may reach over its cell's border.
  const inkEnds = (): [number, number] => [
    Math.min(...lines.map(line => line.ends[0])),
    Math.max(...lines.map(line => line.ends[1])),
  ];
  const [from, to] = boxTag ? [layoutBBox[0], layoutBBox[2]] : inkEnds();
  const subject = { from, to, size, band: bandOf(lines[0]!.layoutBaseline, lines.at(-1)!.layoutBaseline, size) };
  const text = textOnPage(paragraphs, width);
  const inBand = text.lines.at(subject.band).flatMap(({ owner, line }) => (owner === paragraph ? [] : line));
  const { textLeft, textRight, ...byText } = limitsByText(inBand, subject);
  const byDrawings = drawingsOf(model)
    .at(subject.band)
    .flatMap(drawing => limitsByDrawing(drawing, subject) ?? []);
  const { cell } = paragraph;
  const edges = cell && from >= cell[0] && to <= cell[2] ? within(cell, size) : columnEdges(text, subject, width, paragraph);
  const limits = [edges, byText, ...byDrawings];
  return {
    from,
    to,
    left: Math.min(
      from,
      limits.map(({ left }) => left).reduce((a, b) => Math.max(a, b)),
    ),
    right: Math.max(
      to,
      limits.map(({ right }) => right).reduce((a, b) => Math.min(a, b)),
    ),
    ...(Number.isFinite(textLeft) && { textLeft }),
    ...(Number.isFinite(textRight) && { textRight }),
  };
}

/** A new box was put where the user wants it, so only the column and the page limit it. */
export function boxGrowthFrame(model: PageModel, paragraphs: readonly PageParagraph[], x: number, size: number): GrowthRoom {
  const { width } = layoutBasis(model);
  const { left, right } = columnEdges(textOnPage(paragraphs, width), { from: x, to: x, size }, width);
  const isCramped = right - x < 12 * size;
  return { from: x, to: x, left, right: isCramped ? Math.max(right, width - marginOf(width), x + 4 * size) : right };
}

/** Between a line and what is drawn beside or around it. */
const padOf = (size: number) => clamp(0.3 * size, 2, 5);
const within = ([left, , right]: Rect, size: number): Limits => ({ left: left + padOf(size), right: right - padOf(size) });
const marginOf = (pageWidth: number) => Math.min(36, 0.05 * pageWidth);

/** Things by their height on the page alone: a page may have tens of thousands of them, and a line is asked about each time. */
class Bands<Item> extends Grid<Item> {
  constructor() {
    super(BAND);
  }

  put([top, bottom]: Band, item: Item): void {
    this.add([0, top, 0, bottom], item);
  }

  at([top, bottom]: Band): Item[] {
    return this.near([0, top, 0, bottom]);
  }
}

interface Reach {
  owner: PageParagraph;
  edge: number;
}

interface TextOnPage {
  lines: Bands<{ owner: PageParagraph; line: PageLine }>;
  /** How far each paragraph's text reaches, the furthest first. */
  toLeft: Reach[];
  toRight: Reach[];
}

const texts = new WeakMap<readonly PageParagraph[], TextOnPage>();

function textOnPage(paragraphs: readonly PageParagraph[], pageWidth: number): TextOnPage {
  const known = texts.get(paragraphs);
  if (known) return known;
  const lines: TextOnPage['lines'] = new Bands();
  const reaches: { owner: PageParagraph; left: number; right: number }[] = [];
  for (const owner of paragraphs) {
    const onPage = owner.lines.filter(line => {
      const { layoutBBox: box } = line;
      return !isBlankLine(line) && box.every(Number.isFinite) && box[2] > 0 && box[0] < pageWidth;
    });
    for (const line of onPage) lines.put(bandOfLine(line), { owner, line });
    const inside = onPage.filter(({ layoutBBox: box }) => box[0] >= -1 && box[2] <= pageWidth + 1);
    if (inside.length === 0) continue;
    const [left, , right] = inside.map(line => line.layoutBBox).reduce(union);
    reaches.push({ owner, left, right });
  }
  const toLeft = reaches.map(({ owner, left }) => ({ owner, edge: left })).sort((a, b) => a.edge - b.edge);
  const toRight = reaches.map(({ owner, right }) => ({ owner, edge: right })).sort((a, b) => b.edge - a.edge);
  const found = { lines, toLeft, toRight };
  texts.set(paragraphs, found);
  return found;
}

/** The edges of the page's other text where that reaches far enough to be a column; else the page's margins. */
function columnEdges(
  { toLeft, toRight }: TextOnPage,
  { from, to, size }: Omit<Subject, 'band'>,
  pageWidth: number,
  paragraph?: PageParagraph,
): Limits {
  // The lines of a certificate are centred on its page, where none of them shows how far the others may go.
  const isTitle = paragraph?.alignment === 'centre' && paragraph.lines.length === 1;
  const shows = ({ owner, edge }: Reach, at: number, all: Reach[]) =>
    owner !== paragraph && (!isTitle || (owner.alignment !== 'centre' && isOfColumn(owner, edge, [all[at - 1], all[at + 1]])));
  const textLeft = toLeft.find(shows)?.edge ?? Infinity;
  const textRight = toRight.find(shows)?.edge ?? -Infinity;
  const margin = marginOf(pageWidth);
  return {
    left: Math.min(from, textLeft <= 0.4 * pageWidth && from >= textLeft - size ? textLeft : margin),
    right: Math.max(to, textRight >= 0.6 * pageWidth && to <= textRight + size ? textRight : pageWidth - margin),
  };
}

/** Unlike a date or a signature that stands by itself. */
const isOfColumn = (owner: PageParagraph, edge: number, beside: (Reach | undefined)[]) =>
  owner.lines.length > 1 || beside.some(other => other && Math.abs(other.edge - edge) <= SAME_EDGE);

function limitsByText(lines: PageLine[], { from, to, band, size }: Subject) {
  let textLeft = -Infinity;
  let textRight = Infinity;
  for (const line of lines) {
    const { layoutBBox: box, runs } = line;
    if (sharedHeight(band, bandOfLine(line)) <= 0.1 * Math.min(size, runs[0]!.userSize)) continue;
    if (box[0] >= to - HAIR) textRight = Math.min(textRight, box[0]);
    else if (box[2] <= from + HAIR) textLeft = Math.max(textLeft, box[2]);
  }
  return { left: textLeft + 0.5 * size, right: textRight - 0.5 * size, textLeft, textRight };
}

interface Drawing {
  box: Rect;
  isWhite: boolean;
}

const drawings = new WeakMap<PageModel, Bands<Drawing>>();

function drawingsOf(model: PageModel): Bands<Drawing> {
  const known = drawings.get(model);
  if (known) return known;
  const { userToLayout } = layoutBasis(model);
  const found = new Bands<Drawing>();
  for (const object of flattenObjects(model.objects)) {
    if (object.kind === 'text' || object.kind === 'form') continue;
    const box = transformRect(seenBox(model, object), userToLayout);
    const isFilledWhite = object.kind === 'path' && object.paint.fill && !object.paint.stroke && isWhite(object.fill);
    if (box.every(Number.isFinite)) found.put([box[1], box[3]], { box, isWhite: isFilledWhite });
  }
  drawings.set(model, found);
  return found;
}

function limitsByDrawing({ box, isWhite: isUnseen }: Drawing, { from, to, band, size }: Subject): Limits | undefined {
  const [left, top, right, bottom] = box;
  const pad = padOf(size);
  const shared = sharedHeight(band, [top, bottom]);
  const isThinMark = bottom - top <= 0.1 * size && top >= band[0] && bottom <= band[1];
  if (shared <= 0.1 * size && !isThinMark) return undefined;
  if (left >= to - HAIR) return { left: -Infinity, right: left - pad };
  if (right <= from + HAIR) return { left: right + pad, right: Infinity };
  const isFrameAround = bottom - top >= 0.6 * size && shared >= 0.7 * (band[1] - band[0]);
  // Text that was pasted from the web has white behind its words alone.
  const isBehindWords = isUnseen && left >= from - HAIR && right <= to + 0.5 * size;
  if (!isFrameAround || isBehindWords) return undefined;
  return { left: left < from - HAIR ? left + pad : -Infinity, right: right > to + HAIR ? right - pad : Infinity };
}
