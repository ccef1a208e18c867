// Writes every kind of paragraph: text, a drawn rule, a side note, a picture's own, and the empty one that keeps a distance.
import type { IParagraphOptions, Paragraph } from 'docx';
import { clamp } from '../../../shared/clamp';
import type { Border, Box, Span, WordLine, WordParagraph, WordPicture } from '../../../shared/word/pageLayout';
import { boxAround, middleX, overlapY, width, type Boxed } from '../../base/boxes';
import { isNear, largest, smallest } from '../../base/numbers';
import { isMeasured } from '../fit/LetterWidths';
import { endOf, startAligned, startOf } from '../layout/paragraphs/lineMeasures';
import { extent, withMarkerAsText } from '../measures/blocks';
import { runsOf } from '../measures/texts';
import { flatPictureLine, HAIRLINE, holdsPicture, lineFactor, lineStep } from './heights';
import { indentsOf, isSetIn, roomOfSign, type Indents } from './indents';
import { listReference } from './numbering';
import { floatingImage, inlineImage } from './pictures';
import { inlines } from './runs';
import { borderOf, halfPoints, hex, twips, xmlSafe } from './units';
import type { Area, BlockExtras, Place, Writer } from './writer';

const ALIGNMENTS = { left: 'left', right: 'right', centre: 'center', justified: 'both' } as const;
const MIRRORED_ALIGNMENTS = { ...ALIGNMENTS, right: 'start', left: 'end' } as const;
const SINGLE_LINE = 240;
const MOST_TAB_STOPS = 64;
/** In text sizes: less than up to the words that stand beside it. */
const SPARE = 0.3;
/** In a font that not every word processor has, a line may run on, also over what stands beside it: it would hide the one below as well. */
const MOST_SPARE = 2;
const TINY_MARK = { size: 2 };
/** In points, as Word allows. */
const MOST_BORDER_SPACE = 31;

export function writeBlock(writer: Writer, block: WordParagraph | WordPicture, place: Place): Paragraph {
  if (block.type === 'picture') return pictureParagraph(writer, block, place);
  if (block.rule) return ruleParagraph(writer, block, block.rule, place);
  return textParagraph(writer, withContinuation(block.list ? block : withMarkerAsText(block)), place);
}

function withContinuation(paragraph: WordParagraph): WordParagraph {
  if (!paragraph.continuation) return paragraph;
  const { shift, breaksColumn } = paragraph.continuation;
  const next = withContinuation(paragraph.continuation.paragraph);
  const moved = next.lines.map(line => movedBy(shift, line));
  const lines = [...paragraph.lines, ...(breaksColumn ? startingColumn(moved) : moved)];
  // A few lines show less well how they are held, and how far apart they stand.
  const { align, leading } = next.lines.length > paragraph.lines.length ? next : paragraph;
  return { ...paragraph, lines, align, leading, bbox: boxAround(lines) };
}

const startingColumn = ([first, ...later]: WordLine[]): WordLine[] =>
  first ? [{ ...first, runs: first.runs.map((run, index) => (index ? run : { ...run, startsColumn: true })) }, ...later] : [];

const movedBy = (shift: number, { bbox: [x0, y0, x1, y1], runs, ...line }: WordLine): WordLine => ({
  ...line,
  bbox: [x0 + shift, y0, x1 + shift, y1],
  runs: runs.map(run => ({ ...run, x0: run.x0 + shift, x1: run.x1 + shift, xs: run.xs?.map(x => x + shift) })),
});

/** One point high; `gap` includes that. */
export function spacer(writer: Writer, extras: BlockExtras = {}, gap = 0): Paragraph {
  return paragraphWith(writer, extras, { spacing: hairline(gap - HAIRLINE), run: TINY_MARK });
}

export function sideNote(writer: Writer, source: WordParagraph, pageWidth: number): Paragraph {
  const note = withMarkerAsText(source);
  const [x, across] = spanOfNote(note, pageWidth);
  const frame: IParagraphOptions['frame'] = {
    type: 'absolute',
    position: { x: twips(x), y: twips(topOf(note)) },
    width: twips(across),
    anchor: { horizontal: 'page', vertical: 'page' },
    wrap: note.onPicture ? 'none' : 'around',
  };
  if (note.rule) return new writer.docx.Paragraph({ frame, ...lineBelow(note.rule), spacing: hairline(0), run: TINY_MARK });
  const room = width(note.bbox) + 2;
  const { start, shift } = indentsOfNote(note);
  return new writer.docx.Paragraph({
    children: inlines(writer, note, { first: room - start - shift, later: room - start, right: note.bbox[0] + room }),
    frame,
    alignment: ALIGNMENTS[note.align],
    ...((start > 0 || shift > 0) && { indent: indentOptions({ start, shift, end: 0 }, note.rtl) }),
    tabStops: tabStopsOf(note, note.bbox[0]),
    spacing: spacingOf(note, 0),
    run: markLook(note),
    ...(note.rtl && { bidirectional: true }),
  });
}

/** Where it begins, and how wide it is. */
function spanOfNote(note: WordParagraph, pageWidth: number): Span {
  const { bbox, lines, rtl, align, onPicture } = note;
  const own = width(bbox) + 2;
  if (lines.length !== 1 || align !== startAligned(rtl)) return [bbox[0], own];
  const isKnown = !rtl && runsOf(note).every(({ font }) => isMeasured(font));
  // Text that flows keeps off a note.
  const wanted = isKnown || !onPicture ? own + SPARE * note.size : own * MOST_SPARE;
  const across = Math.max(own, Math.min(wanted, rtl ? bbox[2] : pageWidth - bbox[0]));
  return [rtl ? bbox[2] - across : bbox[0], across];
}

/** Its first line may stand further in than the others, or further out. */
function indentsOfNote({ lines, rtl, align, bbox }: WordParagraph): Omit<Indents, 'end'> {
  const [first, ...later] = lines.map(line => startOf(line, rtl) - startOf({ bbox }, rtl));
  const isEven = align === 'justified' || align === startAligned(rtl);
  if (!isEven || !later.length) return { start: 0, shift: 0 };
  const start = smallest(later);
  return { start, shift: first! - start };
}

/**
 * Where lines stand further apart than their font has them, the rest of the room lies below each. A formula that is higher than its
 * line begins with it.
 */
function topOf(note: WordParagraph): number {
  const { leading, size, lineHeight, lines } = note;
  const [top] = extent(lineFactor(note) ? { ...note, leading: Math.min(leading, size * lineHeight) } : note);
  return smallest([top, ...(lines[0]?.runs ?? []).flatMap(({ shows }) => shows?.picture.bbox[1] ?? [])]);
}

const tabStopsOf = ({ tabs }: Pick<WordParagraph, 'tabs'>, left: number): IParagraphOptions['tabStops'] =>
  tabs?.slice(0, MOST_TAB_STOPS).map(tab => ({ type: ALIGNMENTS[tab.align], position: twips(tab.x - left), leader: tab.leader }));

/** As high as the gap by its own line. A space above it would count for all columns in some word processors. */
export function filler(writer: Writer, extras: BlockExtras, gap: number): Paragraph {
  return paragraphWith(writer, extras, { spacing: { before: 0, after: 0, line: twips(gap), lineRule: 'exact' }, run: TINY_MARK });
}

function paragraphWith(
  writer: Writer,
  { pageBreak, columnBreak, anchored = [] }: BlockExtras,
  options: IParagraphOptions,
): Paragraph {
  const { docx } = writer;
  const lead = [...(columnBreak ? [new docx.ColumnBreak()] : []), ...anchored.map(picture => floatingImage(writer, picture))];
  return new docx.Paragraph({
    ...options,
    children: [...lead, ...(options.children ?? [])],
    ...(pageBreak && { pageBreakBefore: true }),
  });
}

function textParagraph(writer: Writer, paragraph: WordParagraph, place: Place): Paragraph {
  const { rtl, align, list, marker, heading, size } = paragraph;
  const textX = marker && isSetIn(paragraph) ? marker.x + roomOfSign(marker, size) : undefined;
  const tabs = textX === undefined ? paragraph.tabs : [{ x: textX, align: 'left' as const }, ...(paragraph.tabs ?? [])];
  const indents = indentsOf(paragraph, place.area);
  // What follows a tab stop beyond the end of the line would vanish.
  if (tabs) indents.end = Math.min(indents.end, place.area.right - largest([paragraph.bbox[2] + 1, ...tabs.map(({ x }) => x)]));
  if (paragraph.ground) indents.end = Math.max(indents.end, endOnGround(paragraph, paragraph.ground.bbox, place.area));
  const room = place.area.right - place.area.left - indents.start - indents.end;
  // Word itself ends the lines beside a box, and those below it have the whole width again.
  const written = runsAroundBox(paragraph, place.area) ? { ...indents, end: Math.min(indents.end, 0) } : indents;
  if (heading) writer.counts.headings++;
  return paragraphWith(writer, place, {
    children: inlines(writer, paragraph, {
      first:
        textX !== undefined
          ? place.area.right - indents.end - textX
          : list || paragraph.hang !== undefined
            ? room
            : room - indents.shift,
      later: room,
      right: place.area.right - indents.end,
    }),
    alignment: (rtl ? MIRRORED_ALIGNMENTS : ALIGNMENTS)[align],
    indent: indentOptions(written, rtl),
    spacing: spacingOf(paragraph, place.before, place.after),
    tabStops: tabStopsOf({ tabs }, place.area.left),
    ...(paragraph.ground && groundOf(paragraph, paragraph.ground, place.area.right - indents.end)),
    run: { ...markLook(paragraph), ...(list && signLook(paragraph)) },
    ...(rtl && { bidirectional: true }),
    ...(list && { numbering: { reference: listReference(list.id), level: list.level } }),
    ...(heading && { heading: `Heading${heading}`, keepNext: true, keepLines: true }),
  });
}

/** The ground ends where the page's does, and leaves the text room to spare. */
function endOnGround({ bbox }: WordParagraph, ground: Box, { right }: Area): number {
  return Math.min(right - ground[2], right - bbox[2] - 0.03 * width(bbox));
}

/** Borders in its own colour widen it to where the page's begins before the text, and ends behind. */
function groundOf({ bbox }: WordParagraph, ground: NonNullable<WordParagraph['ground']>, end: number): IParagraphOptions {
  const color = hex(ground.color);
  const sideAt = (distance: number) => {
    const space = Math.round(clamp(distance, 0, MOST_BORDER_SPACE));
    return space > 0 ? { style: 'single' as const, size: 2, color, space } : undefined;
  };
  return {
    shading: { type: 'clear', color: 'auto', fill: color },
    border: { left: sideAt(bbox[0] - ground.bbox[0]), right: sideAt(ground.bbox[2] - end) },
  };
}

function runsAroundBox({ lines, rtl, align }: WordParagraph, { boxes = [] }: Area): boolean {
  const isBefore = (line: Boxed, box: Box) => overlapY(line.bbox, box) > 0 && endOf(line, rtl) <= startOf({ bbox: box }, rtl);
  const endsFreely = align === 'justified' || align === startAligned(rtl);
  return endsFreely && boxes.some(box => lines.some(line => isBefore(line, box)));
}

/** Word makes the last line as high as the paragraph's mark. */
function markLook({ font: family, size }: WordParagraph) {
  const font = xmlSafe(family);
  return { size: halfPoints(size), sizeComplexScript: halfPoints(size), font: { ascii: font, hAnsi: font, cs: font } };
}

/** The numbering writes its sign in the look of the paragraph's mark. */
function signLook({ lines, marker }: WordParagraph) {
  const { color, bold } = lines[0]!.runs[0]!;
  return { color: hex(color), ...(bold && marker?.strip !== undefined && { bold }) };
}

function indentOptions({ start, end, shift }: Indents, rtl: boolean): IParagraphOptions['indent'] {
  return {
    ...(rtl ? { start: twips(start), end: twips(end) } : { left: twips(start), right: twips(end) }),
    ...(shift > 0.5 && { firstLine: twips(shift) }),
    ...(shift < -0.5 && { hanging: twips(-shift) }),
  };
}

function spacingOf(paragraph: WordParagraph, before: number, after = 0): IParagraphOptions['spacing'] {
  const factor = lineFactor(paragraph);
  const line = factor
    ? ({ line: Math.round(SINGLE_LINE * factor), lineRule: 'auto' } as const)
    : ({ line: twips(lineStep(paragraph)), lineRule: holdsPicture(paragraph) ? 'atLeast' : 'exact' } as const);
  return { before: twips(Math.max(0, before)), after: twips(after), ...line };
}

function hairline(before: number): IParagraphOptions['spacing'] {
  return { before: twips(Math.max(0, before)), after: 0, line: twips(HAIRLINE), lineRule: 'exact' };
}

const lineBelow = (rule: Border) => ({ border: { bottom: { ...borderOf(rule), space: 0 } } });

function ruleParagraph(writer: Writer, { id, bbox }: WordParagraph, rule: Border, place: Place): Paragraph {
  // Of neighbours that are alike, as the lines to write on are, only the last would show its border.
  const right = twips(Math.max(0, place.area.right - bbox[2])) + (id % 2);
  return paragraphWith(writer, place, {
    ...lineBelow(rule),
    spacing: hairline(place.before),
    indent: { left: twips(bbox[0] - place.area.left), right },
    run: TINY_MARK,
  });
}

function pictureParagraph(writer: Writer, picture: WordPicture, place: Place): Paragraph {
  const { bbox } = picture;
  const { left, right } = place.area;
  const room = right - left;
  const isCentred = isNear(middleX(bbox), (left + right) / 2, 6) && width(bbox) < room - 12;
  const isAtRight = isNear(bbox[2], right, 6) && bbox[0] - left > 12;
  const alignment = isCentred ? 'center' : isAtRight ? 'right' : 'left';
  const exact = flatPictureLine(picture);
  const line = exact ? ({ line: twips(exact), lineRule: 'exact' } as const) : ({ line: SINGLE_LINE, lineRule: 'auto' } as const);
  const indent = alignment === 'left' ? clamp(bbox[0] - left, 0, room - width(bbox)) : 0;
  return paragraphWith(writer, place, {
    children: [inlineImage(writer, picture, room - indent)],
    alignment,
    indent: { left: twips(indent) },
    spacing: { before: twips(Math.max(0, place.before)), after: 0, ...line },
    run: TINY_MARK,
  });
}
