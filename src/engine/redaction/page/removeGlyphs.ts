// Takes glyphs out of text-showing operations, and leaves all others where they stand.
// What goes leaves one gap, however it was written: the widths of single letters would spell the word.
import { joinBytes } from '../../../shared/joinBytes';
import { FIRST_CLIPPING_MODE } from '../../content/harden';
import type { TextRun } from '../../content/model';
import type { ObjectDetail } from '../../content/pageDetails';
import { hasType, serializeValue, type Operand } from '../../content/syntax/operands';
import type { ContentOperation } from '../../content/syntax/parseContent';
import { replaceOperation } from './ContentRewrite';

/** What one operation shows, and for each glyph whether it goes. */
export interface Showing {
  detail: ObjectDetail;
  run: TextRun;
  goes: boolean[];
}

const MOVES = new Set(['Td', 'TD', 'Tm', 'T*', "'", '"']);
export const SHOWS = new Set(['Tj', 'TJ', "'", '"']);

/** `showings` holds every run of the content, by the index of its operation. */
export function removeGlyphs(operations: ContentOperation[], showings: Map<number, Showing>): void {
  /** Since the last glyph that stays: the moves, whether a glyph went, and how far the text has advanced from the last move. */
  let moves: ContentOperation[] = [];
  let hasRemoved = false;
  let gap = 0;
  const settle = () => {
    if (hasRemoved) for (const move of moves) replaceOperation(move, sideEffectsOf(move));
    [moves, hasRemoved] = [[], false];
  };

  operations.forEach((operation, index) => {
    const { operator } = operation;
    if (operator === 'BT' || operator === 'ET') settle();
    if (operator === 'BT' || operator === 'ET' || MOVES.has(operator)) gap = 0;
    if (MOVES.has(operator)) moves.push(operation);
    const showing = showings.get(index);
    if (!SHOWS.has(operator) || !showing) return;
    if (!hasRemoved && !showing.goes.includes(true) && !operation.replacement) return settle();

    const { kept, gapAfter } = keptElements(operation, showing, gap);
    [gap, hasRemoved] = [gapAfter, true];
    if (!kept.length) return replaceOperation(operation, '');
    const place = moves.length ? `${showing.detail.after.lm.map(short).map(serializeValue).join(' ')} Tm ` : '';
    settle();
    replaceOperation(operation, `${sideEffectsOf(operation)} ${place}${serializeValue(kept)} TJ`);
    hasRemoved = gap !== 0 || showing.goes.at(-1) === true;
  });
  settle();
}

/** Without any letter a text object sets no clip, and what was to show only through its letters would spread over the page. */
export function keepTextClips(operations: ContentOperation[], showings: Map<number, Showing>): void {
  const isEmptyByEnd = new Map<number, boolean>();
  for (const { detail, run, goes } of showings.values()) {
    const end = detail.textBlock?.[1];
    if (end === undefined || run.renderMode < FIRST_CLIPPING_MODE) continue;
    isEmptyByEnd.set(end, isEmptyByEnd.get(end) !== false && goes.length > 0 && !goes.includes(false));
  }
  for (const [end, isEmpty] of isEmptyByEnd) if (isEmpty) replaceOperation(operations[end]!, 'ET 0 0 0 0 re W n');
}

/** Tabs and the like have no glyph, and each reader gives them other room. Without them, all show the black box in the same place. */
const FIRST_SIGN = 32;

/** What an operation does beside moving and showing. */
function sideEffectsOf({ operator, operands }: ContentOperation): string {
  const [first = 0, second = 0] = operands.map(operand => (typeof operand === 'number' ? operand : 0));
  if (operator === 'TD') return `${serializeValue(0 - second)} TL`;
  return operator === '"' ? `${serializeValue(first)} Tw ${serializeValue(second)} Tc` : '';
}

/** The elements of a TJ array that draws the glyphs which stay. Gaps are in text space; the last is left to what follows. */
function keptElements(operation: ContentOperation, { detail, run, goes }: Showing, gapBefore: number) {
  const shown = operation.operands.at(-1);
  const font = detail.after.font?.info;
  const isVertical = font?.wmode === 1;
  const hasStandardFont = font !== undefined && font.standard14 !== undefined && !font.embedded;
  const gapPerUnit = (-run.size / 1000) * (isVertical ? 1 : run.hScale / 100);
  const kept: Operand[] = [];
  let gap = gapBefore;
  let glyphIndex = 0;

  const keep = (bytes: Uint8Array) => {
    if (gap !== 0 && gapPerUnit !== 0) kept.push(short(gap / gapPerUnit));
    gap = 0;
    const last = kept.at(-1);
    if (hasType(last, 'string')) last.bytes = joinBytes([last.bytes, bytes]);
    else kept.push({ type: 'string', bytes });
  };
  for (const element of Array.isArray(shown) ? shown : [shown]) {
    if (typeof element === 'number') gap += element * gapPerUnit;
    if (!hasType(element, 'string')) continue;
    // A run far from the marks has been read without its glyphs.
    if (!run.glyphs.length && element.bytes.length) keep(element.bytes);
    for (let at = 0; at < element.bytes.length && glyphIndex < run.glyphs.length; glyphIndex++) {
      const { byteLength, advance, code, unicode } = run.glyphs[glyphIndex]!;
      const isBare = hasStandardFont && code < FIRST_SIGN && !unicode.trim();
      if (goes[glyphIndex] || isBare) gap += advance;
      else keep(element.bytes.subarray(at, at + byteLength));
      at += byteLength;
    }
  }
  return { kept, gapAfter: gap };
}

/** Without the noise that sums leave in the last digits. */
function short(value: number): number {
  return Number(value.toPrecision(9));
}
