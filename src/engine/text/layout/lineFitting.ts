// How a paragraph's old lines are narrowed and stretched when it is set anew.
import { commonEnds } from '../../../shared/text/commonEnds';
import type { Paragraph, ParagraphLine } from '../../../shared/text/paragraphs';

/** An old line that another font or a new word makes wider is drawn narrower, down to this share, before it drops its last word. */
export const NARROWEST = 0.82;
/** A line of a block that falls short by more than this share is left short. */
export const MOST_STRETCHED = 0.2;
/** A line that has gained no more letters than this was corrected, not extended. */
const CORRECTION = 2;
/** In points: a line that starts closer to the frame's edge starts at it. */
const LEAST_INDENT = 1;
/** In leadings: between two lines whose step is further off, a line was added or removed. */
const MOST_DROP = 0.5;

/**
 * Whether the line at this place is still the old one, and should stay whole. All lines come trimmed.
 * Only the last of several has somewhere to send new words: what another drops would stand alone amid the paragraph,
 * and under a single line there mostly stands the next.
 */
export function isKeptLine(line: string, place: number, oldLines: readonly string[]): boolean {
  const old = oldLines[place] ?? '';
  const { prefix, suffix } = commonEnds(old, line);
  const mayGain = Math.max(CORRECTION, oldLines.length === 1 ? (1 - NARROWEST) * old.length : 0);
  const wasExtended = place >= oldLines.length - 1 && line.length > old.length + mayGain;
  return oldLines.includes(line) || (!wasExtended && prefix + suffix >= old.length / 2);
}

/** The margin at which nearly all of these lines end, within one text size of the frame. Nothing for ragged text. */
export function commonMargin(margins: number[], size: number): number | undefined {
  const middle = margins.toSorted((a, b) => a - b)[margins.length >> 1] ?? 0;
  const flush = margins.filter(margin => Math.abs(margin - middle) <= 0.5).length;
  return flush >= 2 && flush >= 0.75 * margins.length && middle <= size ? middle : undefined;
}

/** Whether the lines begin at the side where reading starts. */
function startsAtEdge({ alignment, direction }: Pick<Paragraph, 'alignment' | 'direction'>): boolean {
  return alignment === 'justified' || alignment === (direction === 'rtl' ? 'right' : 'left');
}

/** How far inside the frame the line begins. */
function indentOf({ layoutBBox: frame, direction }: Paragraph, { layoutBBox: box }: ParagraphLine): number {
  return direction === 'rtl' ? frame[2] - box[2] : box[0] - frame[0];
}

/** For each typed line, the indent of the old line that it stands for, where that had one of its own. */
export function keptIndents(paragraph: Paragraph, typed: readonly string[]): (number | undefined)[] {
  if (!startsAtEdge(paragraph)) return [];
  return oldLinesOf(paragraph, typed).map(old => {
    const indent = old ? indentOf(paragraph, old) : 0;
    return indent >= (paragraph.hangingIndent ?? 0) + LEAST_INDENT ? indent : undefined;
  });
}

/** For each typed line, how much further than the leading its old line stood below the one before it. */
export function keptDrops(paragraph: Paragraph, typed: readonly string[]): number[] {
  const oldLines = oldLinesOf(paragraph, typed);
  return oldLines.map((old, place) => {
    const placeAbove = oldLines.findLastIndex((other, index) => index < place && other);
    const above = oldLines[placeAbove];
    const drop = old && above ? old.layoutBaseline - above.layoutBaseline - (place - placeAbove) * paragraph.leading : 0;
    return Math.abs(drop) <= MOST_DROP * paragraph.leading ? drop : 0;
  });
}

/** For each typed line, the old one that it stands for. None for a blank line, or one that was added. */
function oldLinesOf(paragraph: Paragraph, typed: readonly string[]): (ParagraphLine | undefined)[] {
  const lines = typed.map(line => line.trim());
  const oldLines = paragraph.lines.filter(line => line.text.trim());
  const oldTexts = oldLines.map(line => line.text.trim());
  const places = oldPlaces(lines.filter(Boolean), oldTexts);
  return lines.map(line => (line ? oldLines[places.shift()!] : undefined));
}

/** -1 for a line that was added. */
function oldPlaces(lines: string[], oldLines: string[]): number[] {
  const firstChanged = lines.findIndex((line, place) => line !== oldLines[place]);
  return lines.map((line, place) => {
    if (lines.length === oldLines.length || firstChanged < 0 || place < firstChanged) return place;
    const moved = oldLines.indexOf(line, firstChanged);
    const wasRetyped = moved < 0 && place === firstChanged && !lines.includes(oldLines[place] ?? '');
    return wasRetyped ? place : moved;
  });
}
