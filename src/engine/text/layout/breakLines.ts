// Breaks a text into lines: each takes as many words as fit.
import { unspacedEnds } from '../../../shared/text/unspacedWords';
import { CJK } from '../../base/scripts';

/** Offsets into the text. `end` lies before the line's trailing white space. */
export interface LineRange {
  start: number;
  end: number;
  /** `wrap`: the next word didn't fit. */
  ending: 'wrap' | 'newline' | 'end';
}

/** A no-break space is none. */
const BREAK_AFTER = new RegExp(`(?![\\u00a0\\u2007\\u202f])\\s|[-\\u200b]|${CJK.source}`, 'gu');

function withoutTrailingSpace(text: string, start: number, end: number): number {
  let kept = end;
  while (kept > start && ' \t\n'.includes(text[kept - 1]!)) kept--;
  return kept;
}

/**
 * A word that doesn't fit by itself stays alone on its line. Behind the `oldEnds` a line ended that was full: it still does, unless
 * the line above has sent words into it.
 */
export function breakLines(
  text: string,
  fits: (start: number, end: number) => boolean,
  oldEnds: ReadonlySet<number> = new Set(),
): LineRange[] {
  const lines: LineRange[] = [];
  let start = 0;
  let best = 0;
  let beganAbove = false;
  const endLine = (at: number, ending: LineRange['ending']) => {
    lines.push({ start, end: withoutTrailingSpace(text, start, at), ending });
    start = at;
  };
  const opportunities = Array.from(text.matchAll(BREAK_AFTER), match => match.index + match[0].length);
  const ends = [...opportunities, ...unspacedEnds(text), text.length].sort((a, b) => a - b);
  for (const end of new Set(ends)) {
    const visibleEnd = withoutTrailingSpace(text, start, end);
    if (best > start && visibleEnd > best && !fits(start, visibleEnd)) {
      endLine(best, 'wrap');
      beganAbove = true;
    }
    best = end;
    if (text[end - 1] === '\n') endLine(end, 'newline');
    else if (!oldEnds.has(end)) continue;
    else if (!beganAbove) endLine(end, 'wrap');
    beganAbove = false;
  }
  if (start < text.length) endLine(text.length, 'end');
  return lines;
}
