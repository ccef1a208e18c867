// Puts a label, such as a clause's "1.1" or a date, into the paragraph beside whose first line it stands. As a cell, it would
// have to be cleaned up by whoever goes on writing.
import type { WordLine, WordParagraph, WordRun } from '../../../../shared/word/pageLayout';
import { boxAround, overlapX } from '../../../base/boxes';
import { isNear } from '../../../base/numbers';
import type { Rule } from '../../../drawn/drawing';
import { LONGEST_FIRST_STEP } from '../../../paragraphs/blocks';
import { inkCount, isFigure, lineText, tabBefore, wordCount } from '../../measures/texts';
import type { NextId } from '../../scan/primitives';
import { readNumber } from '../lists/readNumber';
import { ownedLines, type OwnedLine } from '../pageWork';
import { cutParagraph, isPlainText, isRuledBetween, withoutLines } from './lineMeasures';
import { cutAt } from './runCuts';

const LONGEST_LABEL = 14;
const CLAUSE_NUMBER = /^(§ ?)?(\d{1,3}|[A-Z])(\.\d{1,3})*\.?$/;
/** The 1 of "1 000 zł" is no clause's number. */
const THOUSANDS = /^\d{1,3}\s\d{3}(?!\d)/;
/** In text sizes: a space at least, and no more than a wide margin beside the text. */
const [LEAST_GAP, WIDEST_GAP] = [0.2, 8];

export function hangingLabels(detected: WordParagraph[], rules: Rule[], nextId: NextId): WordParagraph[] {
  const paragraphs = cutAtNumbers(detected, nextId);
  const all = ownedLines(paragraphs.filter(paragraph => isPlainText(paragraph) && !paragraph.rtl));
  const level = ({ line }: OwnedLine) => all.filter(other => isNear(other.line.baseline, line.baseline, 1));
  const labels = new Map<WordLine, WordLine>();
  for (const label of all) {
    const text = lineText(label.line).trim();
    if (inkCount(text) > LONGEST_LABEL || label.paragraph.tabs || readNumber(text)) continue;
    const [first, second, third] = level(label).sort((a, b) => a.line.bbox[0] - b.line.bbox[0]);
    if (first !== label || !second || third || second.paragraph.lines[0] !== second.line) continue;
    if (isBeside(label, second, rules) && introduces(text, second, all) && !headsColumn(second, all))
      labels.set(second.line, label.line);
  }

  return withoutLines(paragraphs, new Set(labels.values()), nextId).map(paragraph => {
    const label = labels.get(paragraph.lines[0]!);
    return label ? withLabel(paragraph, label, nextId()) : withOwnLabel(paragraph, all, nextId);
  });
}

/** However close the clauses stand, each number begins one. */
function cutAtNumbers(paragraphs: WordParagraph[], nextId: NextId): WordParagraph[] {
  const numbers = ownedLines(paragraphs).filter(({ line }) => CLAUSE_NUMBER.test(lineText(line).trim()));
  const isNumbered = (own: WordLine, { size }: WordParagraph) =>
    /\p{L}/u.test(lineText(own)) &&
    numbers.some(({ line }) => isNear(line.baseline, own.baseline, 1) && isLeftOf(line, own, size));
  return paragraphs.flatMap(paragraph =>
    isPlainText(paragraph) && !paragraph.rtl ? cutParagraph(paragraph, line => isNumbered(line, paragraph), nextId) : paragraph,
  );
}

function isLeftOf(label: WordLine, text: WordLine, size: number): boolean {
  const gap = text.bbox[0] - label.bbox[2];
  return gap >= LEAST_GAP * size && gap <= WIDEST_GAP * size;
}

/** A number close to its text was read as part of it. The line below shows where the text begins. */
function withOwnLabel(paragraph: WordParagraph, all: OwnedLine[], nextId: NextId): WordParagraph {
  const [first, ...later] = paragraph.lines;
  if (paragraph.rtl || !isPlainText(paragraph) || paragraph.tabs) return paragraph;
  const start = (later[0] ?? lineBelow(first!, paragraph.size, all))?.bbox[0] ?? NaN;
  if (!(start > first!.bbox[0] + 2) || later.some(line => !isNear(line.bbox[0], start, 2))) return paragraph;

  const cut = cutAt(first!, start);
  const isLabel = (run: WordRun) => run.x0 < start - 2;
  const [runs, rest] = [cut.runs.filter(isLabel), cut.runs.filter(run => !isLabel(run))];
  const [number, words] = [runs, rest].map(part => lineText({ ...cut, runs: part })) as [string, string];
  const isNumbered = /\s$/.test(number) && CLAUSE_NUMBER.test(number.trim()) && /\p{L}/u.test(words);
  if (!isNumbered || THOUSANDS.test(number + words) || !isNear(rest[0]!.x0, start, 2)) return paragraph;
  const [, top, right, bottom] = cut.bbox;
  const text: WordLine = { ...cut, runs: rest, bbox: [start, top, right, bottom] };
  const label: WordLine = { ...cut, runs, bbox: [cut.bbox[0], top, runs.at(-1)!.x1, bottom] };
  return withLabel({ ...paragraph, lines: [text, ...later] }, label, nextId());
}

function lineBelow(own: WordLine, size: number, all: OwnedLine[]): WordLine | undefined {
  const isBelow = ({ line: { baseline, bbox } }: OwnedLine) =>
    baseline > own.baseline + 1 && baseline - own.baseline <= LONGEST_FIRST_STEP * size && overlapX(bbox, own.bbox) > 0;
  return all.find(isBelow)?.line;
}

const isBeside = ({ line: label }: OwnedLine, { line, paragraph }: OwnedLine, rules: Rule[]) =>
  isLeftOf(label, line, paragraph.size) && !isRuledBetween(label, line, rules);

/** Whether the later lines have labels too: these are the values of a form or a letter's head. */
function headsColumn({ paragraph }: OwnedLine, all: OwnedLine[]): boolean {
  const { lines, size } = paragraph;
  const hasLabel = (own: WordLine) => all.some(({ line }) => isNear(line.baseline, own.baseline, 1) && isLeftOf(line, own, size));
  return lines.slice(1).some(hasLabel);
}

/** Beside a single line, only a clause's number is a label, or "Note:". Other things would rather be a table's. */
function introduces(label: string, { line, paragraph }: OwnedLine, all: OwnedLine[]): boolean {
  const text = lineText(line);
  if (isFigure(text) || !/\p{L}/u.test(text)) return false;
  if (CLAUSE_NUMBER.test(label) || label.endsWith(':')) return true;
  const goesOn = ({ line: below }: OwnedLine) =>
    below.baseline > line.baseline + 1 &&
    below.baseline - line.baseline <= LONGEST_FIRST_STEP * paragraph.size &&
    isNear(below.bbox[0], line.bbox[0], 2);
  return wordCount(text) > 5 && all.some(goesOn);
}

function withLabel(paragraph: WordParagraph, label: WordLine, id: number): WordParagraph {
  const [first, ...later] = paragraph.lines;
  const hang = first!.bbox[0];
  const last = label.runs.at(-1)!;
  const trimmed = { ...last, text: last.text.trimEnd(), xs: undefined };
  const line: WordLine = {
    ...first!,
    bbox: boxAround([label, first!]),
    runs: [...label.runs.slice(0, -1), trimmed, tabBefore(first!.runs[0]!), ...first!.runs],
  };
  const lines = [line, ...later];
  const align = paragraph.align === 'justified' ? 'justified' : 'left';
  return {
    ...paragraph,
    id,
    lines,
    bbox: boxAround(lines),
    align,
    hang,
    tabs: [{ x: hang, align: 'left' }],
    numberStop: undefined,
  };
}
