// The bullets and numbers with which list items begin.
import type { PlacedRun } from './runs';

/** The private range is where symbol fonts keep their signs. */
const BULLET_SIGN = /^[•◦▪‣●○■□▸►▶◆◇✓✔➢➤⁃∙\uf021-\uf0ff]$/;
const DASH_OR_STAR = /^[*\-–—]$/;
/** Google Docs sets one behind each number and bullet of a list, as wide as a blank. */
const UNSEEN = /\u200b/g;
const LONGEST_MARKER = 6;
const CLAUSE_NUMBER = /^\d{1,2}(\.\d{1,2})+\.?$/;
const SIGNED_NUMBER = /^[\u00a7\u00b6]\s?\d{1,3}\.?$/;
/** In text sizes: no gap behind a figure in a sentence is as wide. */
const CLAUSE_GAP = 0.9;

export const isBulletMarker = (token: string) => DASH_OR_STAR.test(token) || BULLET_SIGN.test(token);
export const isNumberMarker = (token: string) => /^\(?(\d{1,3}|[a-z]|[ivxlc]{2,5})[.)]$/i.test(token);
export const isClauseNumber = (token: string) => CLAUSE_NUMBER.test(token);
/** As paragraphs are numbered in opinions and statutes. */
export const isSignedNumber = (token: string) => SIGNED_NUMBER.test(token);
/** What an item may begin with: the gap behind it is a tab, also in a line that was stretched. */
export const isItemStart = (text: string) => CLAUSE_NUMBER.test(text) || isBulletMarker(text) || isNumberMarker(text);
/** Stricter than a marker, since it looks at running text. A year that ends a bracket there is no number of an item. */
export const isListStart = (text: string) => /^([•◦▪‣*-]|\d{1,3}[.)])\s/.test(text);

/** As an item, a clause or a numbered paragraph does, also where one run draws all of it. */
export function beginsWithNumber(text: string): boolean {
  const token = text.trim().split(/\s/, 1)[0]!;
  return isNumberMarker(token) || isClauseNumber(token) || /^\s*[\u00a7\u00b6]\s*\d{1,3}\.?\s/.test(text);
}

export function startsItem(text: string): boolean {
  const trimmed = text.trim();
  return BULLET_SIGN.test(trimmed.slice(0, 1)) || isNumberMarker(trimmed);
}

export interface Marker {
  runs: PlacedRun[];
  isBullet: boolean;
  /** The first run after it. */
  body: PlacedRun;
}

/** The marker that a gap sets off from the rest of a row. The runs come in reading order. */
export function detachedMarker(runs: readonly PlacedRun[], rtl: boolean): Marker | undefined {
  let collected = '';
  let reach = -Infinity;
  for (const [index, run] of runs.slice(0, -1).entries()) {
    const body = runs[index + 1]!;
    collected += run.text;
    const token = collected.replace(UNSEEN, '').trim();
    if (token.length > LONGEST_MARKER) return undefined;
    if (run.text.replace(UNSEEN, '')) reach = Math.max(reach, rtl ? -run.left : run.right);
    const gap = ((rtl ? -body.right : body.left) - reach) / Math.min(run.size, body.size);
    if (gap < 0.4) continue;

    const isMinusSign = DASH_OR_STAR.test(token) && /^\s*[\d.,(]/.test(body.text);
    const isClause = CLAUSE_NUMBER.test(token) && gap >= CLAUSE_GAP && /^\P{N}*\p{L}/u.test(body.text);
    if (isMinusSign || !(isBulletMarker(token) || isNumberMarker(token) || isClause)) return undefined;
    return { runs: runs.slice(0, index + 1), isBullet: isBulletMarker(token), body };
  }
  return undefined;
}
