// The text of an editor with the style of each letter, and the changes that are made to it.
import type { TextSpan } from '../../../../shared/operations/text';
import type { TextStyle } from '../../../../shared/text/paragraphs';
import { SOFT_END } from '../../../../shared/text/softEnds';

/** Laid over the style of the paragraph as a whole. */
export type Marks = Partial<TextStyle>;

export interface StyledText {
  /** "\n" stands between two lines, and `SOFT_END` where words may flow on. */
  text: string;
  /** One for each UTF-16 unit of the text. */
  marks: Marks[];
}

export interface TextRange {
  from: number;
  to: number;
}

export const NO_MARKS: Marks = {};
const LINE_END = new RegExp(`[\\n${SOFT_END}]`);

export function plainText(text: string, marks = NO_MARKS): StyledText {
  return { text, marks: new Array<Marks>(text.length).fill(marks) };
}

export function joined(parts: StyledText[]): StyledText {
  return { text: parts.map(part => part.text).join(''), marks: parts.flatMap(part => part.marks) };
}

export function sliced({ text, marks }: StyledText, from: number, to?: number): StyledText {
  return { text: text.slice(from, to), marks: marks.slice(from, to) };
}

export function replaced(content: StyledText, { from, to }: TextRange, inserted: StyledText): StyledText {
  return joined([sliced(content, 0, from), inserted, sliced(content, to)]);
}

/**
 * What is typed there looks like the first letter that it replaces, else like its neighbour on the line. Behind a blank, that is
 * the next word where that looks like the paragraph as a whole, and the one before, as a formula, doesn't. Behind a footnote's
 * number or the like, only another figure is raised as well.
 */
export function marksAt({ text, marks }: StyledText, { from, to }: TextRange, typed = ''): Marks {
  const startsLine = from === 0 || LINE_END.test(text[from - 1]!);
  const beginsUsualWord = text[from - 1] === ' ' && text[from] !== ' ' && marks[from] === NO_MARKS;
  const takesNext = (from < to || startsLine || beginsUsualWord) && from < text.length && !LINE_END.test(text[from]!);
  const at = takesNext ? from : from - 1;
  // What ends the line looks like the sign as well.
  const goesOn = (text[from]?.trim() && marks[from]!.rise) || (/^\d/.test(typed) && /\d/.test(text[from - 1] ?? ''));
  const isBehindSign = from === to && marks[at]?.rise && !goesOn;
  return withoutStop(marks[isBehindSign ? levelLetterNear({ text, marks }, at) : at] ?? NO_MARKS);
}

/** The place of the nearest letter that isn't raised; the same place where there is none. */
function levelLetterNear({ text, marks }: StyledText, at: number): number {
  const isLevel = (place: number) => Boolean(text[place]?.trim()) && !marks[place]!.rise;
  for (let distance = 1; distance < text.length; distance++) {
    if (isLevel(at - distance)) return at - distance;
    if (isLevel(at + distance)) return at + distance;
  }
  return at;
}

/** A stop belongs to its one space. */
function withoutStop(marks: Marks): Marks {
  const { stop, ...others } = marks;
  if (stop === undefined) return marks;
  return Object.keys(others).length > 0 ? others : NO_MARKS;
}

/**
 * What the browser has changed in a text. Among equal letters the texts alone don't tell where that was: it began no later
 * than the selection did, and ended no earlier than the caret now stands.
 */
export function changeBetween(old: string, text: string, selectionStart: number, caret: number): TextRange & { typed: string } {
  let tail = 0;
  while (tail < Math.min(old.length, text.length - caret) && old.at(-1 - tail) === text.at(-1 - tail)) tail++;
  let from = 0;
  while (from < Math.min(selectionStart, old.length - tail, text.length - tail) && old[from] === text[from]) from++;
  return { from, to: old.length - tail, typed: text.slice(from, text.length - tail) };
}

/**
 * Where an edit goes in a text as it is shown. A word that was divided and is whole again keeps its hyphen and its line's end out
 * of sight: nothing gets between them, and when the word is parted elsewhere they go.
 */
export function besideUnseenHyphen(shown: string, { from, to }: TextRange, inserted: string): TextRange {
  const isHyphen = (at: number) => shown.startsWith('\u2060\u2060', at);
  if (from === to && isHyphen(from - 1)) return besideUnseenHyphen(shown, { from: from - 1, to: from - 1 }, inserted);
  const [before, after] = [inserted.at(-1) ?? shown[from - 1] ?? '', inserted[0] ?? shown[to] ?? ''];
  return {
    from: isHyphen(from - 2) && !/\p{Ll}/u.test(after) ? from - 2 : from,
    to: isHyphen(to) && !/\p{L}/u.test(before) ? to + 2 : to,
  };
}

/** Without a range the paragraph's own style takes the patch too, so letters without marks stay so. */
export function restyled({ text, marks }: StyledText, patch: Marks, range?: TextRange): StyledText {
  const patched = new Map([...new Set(marks)].map(own => [own, { ...own, ...patch }]));
  const takesPatch = (own: Marks, index: number) => (range ? range.from <= index && index < range.to : own !== NO_MARKS);
  return { text, marks: marks.map((own, index) => (takesPatch(own, index) ? patched.get(own)! : own)) };
}

/** The stretches of equal marks. A line break has none. */
export function spansOf({ text, marks }: StyledText): TextSpan[] {
  const spans: TextSpan[] = [];
  for (let index = 0; index < text.length; index++) {
    const style = text[index] === '\n' || marks[index] === NO_MARKS ? undefined : marks[index];
    const last = spans.at(-1);
    if (last && (last.style === style || JSON.stringify(last.style) === JSON.stringify(style))) last.text += text[index];
    else spans.push({ text: text[index]!, style });
  }
  return spans;
}
