// Makes a large initial the ordinary first letter of the text beside it.
import type { WordLine, WordParagraph, WordRun } from '../../../../shared/word/pageLayout';
import { boxAround } from '../../../base/boxes';
import { isNear, largest } from '../../../base/numbers';
import type { NextId } from '../../scan/primitives';
import { byBaseline, meanStep, startAligned } from './lineMeasures';

interface Initial {
  letter: WordRun;
  line: WordLine;
  /** What else that line holds. */
  rest: WordRun[];
  /** The lines beside the letter, from the top. */
  beside: WordLine[];
  /** Of their text. */
  size: number;
}

export function dropCaps(paragraphs: WordParagraph[], nextId: NextId): WordParagraph[] {
  const lines = paragraphs.flatMap(paragraph => paragraph.lines);
  for (const line of lines) {
    const initial = initialOf(line, lines);
    if (initial) return dropCaps(joinAround(initial, paragraphs, nextId), nextId);
  }
  return paragraphs;
}

function initialOf(line: WordLine, lines: WordLine[]): Initial | undefined {
  const [letter, ...rest] = line.runs;
  if (!letter || line.rtl || !/^\p{Lu}\s*$/u.test(letter.text)) return undefined;
  const isAlongside = ({ bbox, baseline }: WordLine) =>
    bbox[1] >= line.baseline - 0.9 * letter.size && baseline <= line.baseline + 1 && bbox[0] >= letter.x1 - 1;
  const others = lines.filter(other => other !== line && isAlongside(other) && other.runs.length > 0);
  const size = largest([...rest, ...others.flatMap(({ runs }) => runs)].map(run => run.size));
  if (!(size > 0) || letter.size < 2.2 * size) return undefined;
  const beside = [...others.filter(({ bbox }) => bbox[0] <= letter.x1 + 3 * size), ...(rest.length ? [line] : [])].sort(
    byBaseline,
  );
  return beside.length < 2 || beside[0] === line ? undefined : { letter, line, rest, beside, size };
}

/** Joins the paragraphs beside the letter, and those that go on below it. */
function joinAround({ letter, line, rest, beside, size }: Initial, paragraphs: WordParagraph[], nextId: NextId): WordParagraph[] {
  const left = letter.x0;
  function besideLetter(own: WordLine): WordLine {
    const [, top, right, bottom] = own.bbox;
    if (own === line)
      return { ...own, runs: rest, bbox: [left, own.baseline - 0.9 * size, right, own.baseline + 0.25 * size], softEnd: true };
    const runs = own === beside[0] ? [withLetter(own.runs[0]!, letter), ...own.runs.slice(1)] : own.runs;
    return { ...own, runs, bbox: [left, top, right, bottom], softEnd: true };
  }
  const moved = new Map(beside.map(own => [own, besideLetter(own)]));
  const list = paragraphs.flatMap(paragraph => {
    if (!paragraph.lines.some(own => own === line || moved.has(own))) return paragraph;
    const lines = paragraph.lines.flatMap(own => moved.get(own) ?? (own === line ? [] : own));
    return lines.length ? { ...paragraph, lines, bbox: boxAround(lines) } : [];
  });

  const texts = new Set(moved.values());
  const holders = list.filter(paragraph => paragraph.lines.some(own => texts.has(own)));
  const first = holders[0]!;
  const lines = holders.flatMap(holder => holder.lines).sort(byBaseline);
  const leading = meanStep(beside);
  function goesOn(paragraph: WordParagraph): boolean {
    const [top] = paragraph.lines;
    if (!top || paragraph.field || paragraph.size !== first.size || holders.includes(paragraph)) return false;
    return isNear(top.baseline, lines.at(-1)!.baseline + leading, 1) && isNear(top.bbox[0], left, 2);
  }
  for (let next = list.find(goesOn); next; next = list.find(goesOn)) {
    holders.push(next);
    lines.push(...next.lines);
  }

  const align = first.align === 'justified' ? first.align : startAligned(first.rtl);
  const joined = { ...first, id: nextId(), lines, bbox: boxAround(lines), leading, align, numberStop: undefined };
  return list.flatMap(paragraph => (paragraph === first ? joined : holders.includes(paragraph) ? [] : paragraph));
}

function withLetter(run: WordRun, { text, x0 }: WordRun): WordRun {
  const xs = run.xs?.length === run.text.length ? [x0, ...run.xs] : undefined;
  return { ...run, text: text.trim() + run.text, x0, xs };
}
