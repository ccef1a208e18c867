// Entries of several lines whose row stands level with their middle, as browsers set the cells of a table, or with their last line,
// as spreadsheets do.
import { AMOUNT, areOneRow, FIGURE, overlap, runAlike, spanAround, type RowPlace } from './tableCells';

export type Lines = readonly (RowPlace | undefined)[];

const MOST_LINES = 6;
const FEWEST_BESIDE = 2;
/** A quantity between its name and its unit. */
const FEWEST_WITH_QUANTITY = 3;
/** Lines that are drawn between an entry and the other cells of its row. */
const NEAR = 16;
// In the letters' size.
const [CLOSEST_LINE, FARTHEST_LINE] = [0.9, 1.8];
const SAME_STEP = 0.1;
const SAME_START = 0.1;
const BLANK = 0.2;

/** Each such entry is one line, level with its row. */
export function withLevelEntries(drawn: Lines): Lines {
  const lines = withoutSteps(drawn);
  const placed: (RowPlace | undefined)[] = [];
  for (let at = 0; at < lines.length; at++) {
    let own = entryFrom(lines, at);
    let entry = levelEntry(own, lines);
    while (own.length > 1 && !entry) {
      own = own.slice(0, -1);
      entry = levelEntry(own, lines);
    }
    const line = lines[at];
    placed.push(entry ?? (line && asOneLine([at], lines, line.baseline)));
    if (entry) at += own.length - 1;
  }
  return placed.length < lines.length ? placed : drawn;
}

/** A number beside the middle of its entry is read as one line with the words behind it, which are of the line above. */
function withoutSteps(lines: Lines): Lines {
  if (!lines.some(line => line?.words.some(word => word.baseline !== undefined))) return lines;
  const parts: (RowPlace | undefined)[] = [];
  for (const [at, line] of lines.entries()) {
    const whole = line && { ...line, words: line.words.map(word => ({ ...word, line: word.line ?? at })) };
    const step = whole?.words.findIndex(word => word.baseline !== undefined) ?? -1;
    const before = parts.at(-1);
    if (whole && step > 0) {
      const [first, last] = [whole.words.slice(0, step), whole.words.slice(step)];
      parts.push(partOf(whole, first, whole.baseline), partOf(whole, last, last[0]!.baseline!));
    } else if (whole && before?.words[0]?.baseline !== undefined && areOneRow(before, whole) && whole.start > before.end)
      parts.splice(-1, 1, partOf(before, [...before.words, ...whole.words], before.baseline));
    else parts.push(whole);
  }
  return parts;
}

const partOf = (line: RowPlace, words: RowPlace['words'], baseline: number): RowPlace => ({
  ...line,
  ...spanAround(words),
  text: words.map(({ text }) => text).join(' '),
  words,
  baseline,
});

export const isOfSeveral = ({ height }: RowPlace): boolean => height !== undefined && height.end > height.start;

/** Not the lines for one in a form. */
export const isAmount = ({ text }: RowPlace): boolean => AMOUNT.test(text) && /\d/.test(text);

/** All words tell their own line. */
export function asOneLine(own: number[], lines: Lines, baseline: number): RowPlace {
  const entry = own.map(at => lines[at]!);
  const words = entry.flatMap((line, index) => line.words.map(word => ({ ...word, line: word.line ?? own[index]! })));
  const height = { start: entry[0]!.baseline, end: entry.at(-1)!.baseline };
  return { height, ...entry[0]!, ...spanAround(entry), text: entry.map(({ text }) => text).join(' '), words, baseline };
}

function entryFrom(lines: Lines, first: number): number[] {
  const own: number[] = [];
  for (let at = first; at < first + MOST_LINES; at++) {
    const [before, last, line] = [own.length > 1 ? lines[at - 2] : undefined, own.length ? lines[at - 1] : undefined, lines[at]];
    if (!line || isOfSeveral(line) || !/\p{L}{2}/u.test(line.text)) break;
    const step = last ? (line.baseline - last.baseline) / last.size : 1;
    const isNext = step > CLOSEST_LINE && step < FARTHEST_LINE && (!last || (overlap(last, line) && runAlike(last, line)));
    const isEven = !before || Math.abs(line.baseline - 2 * last!.baseline + before.baseline) < SAME_STEP * line.size;
    if (!isNext || !isEven || (last && last.box !== line.box)) break;
    own.push(at);
  }
  return own;
}

function levelEntry(own: number[], lines: Lines): RowPlace | undefined {
  if (own.length < 2) return undefined;
  const [first, last] = [lines[own[0]!]!, lines[own.at(-1)!]!];
  const isBeside = (line: RowPlace | undefined, at: number): line is RowPlace =>
    !!line?.words.length &&
    !own.includes(at + from) &&
    runAlike(line, first) &&
    line.baseline > first.baseline - line.size / 2 &&
    line.baseline < last.baseline + line.size / 2;
  const from = Math.max(0, own[0]! - NEAR);
  const beside = lines.slice(from, own.at(-1)! + NEAR).filter(isBeside);
  // As a number and a tick in a list of checks.
  const areAround =
    own.length === 2 &&
    beside.every(({ words }) => words.length === 1) &&
    beside.some(({ end }) => end < first.start) &&
    beside.some(({ start }) => start > Math.max(first.end, last.end));
  if (!areAround && !beside.some(({ text }) => FIGURE.test(text))) return undefined;
  // A drawing has labels of one word each.
  const areWords = own.some(at => lines[at]!.words.length > 1);
  const centred = asOneLine(own, lines, (first.baseline + last.baseline) / 2);
  // Nothing else stands beside it but entries as high as itself.
  const isOfRow = (entry: RowPlace) => {
    const level = beside.filter(line => areOneRow(entry, line));
    const isAsHigh = (line: RowPlace) =>
      entry === centred &&
      ((own.length === 2 && own.some(at => areOneRow(lines[at], line))) || isOfEntryLevelWith(centred, line, lines));
    const isOfQuantity = areWords && level.length >= FEWEST_WITH_QUANTITY && level.some(({ text }) => FIGURE.test(text));
    return (
      level.length >= (entry === centred ? 1 : FEWEST_BESIDE) &&
      (level.some(isAmount) || ((areAround || isOfQuantity) && entry === centred)) &&
      beside.every(line => level.includes(line) || isAsHigh(line))
    );
  };
  if (isOfRow(centred)) return centred;
  const ended = asOneLine(own, lines, last.baseline);
  return isOfRow(ended) && isFull(own, lines) ? ended : undefined;
}

/** Two entries of a row may have more lines than each other, and their middles in common. */
function isOfEntryLevelWith(entry: RowPlace, line: RowPlace, lines: Lines): boolean {
  const own = lines.indexOf(line);
  for (let first = Math.max(0, own - MOST_LINES + 1); first <= own; first++) {
    const last = first + entryFrom(lines, first).length - 1;
    for (let at = Math.max(own, first + 1); at <= last; at++) {
      const middle = (lines[first]!.baseline + lines[at]!.baseline) / 2;
      if (areOneRow(entry, { ...lines[first]!, ...spanAround(lines.slice(first, at + 1) as RowPlace[]), baseline: middle }))
        return true;
    }
  }
  return false;
}

/** Each line but the last had no room for the next word, unlike a heading. */
function isFull(own: number[], lines: Lines): boolean {
  const first = lines[own[0]!]!;
  const column = lines
    .slice(Math.max(0, own[0]! - NEAR), own.at(-1)! + NEAR)
    .filter(line => line?.words.length && Math.abs(line.start - first.start) < SAME_START * first.size);
  const widest = Math.max(...column.map(line => line!.end));
  return own.slice(1).every(at => {
    const { start, end } = lines[at]!.words[0]!;
    return lines[at - 1]!.end + BLANK * first.size + end - start > widest;
  });
}
