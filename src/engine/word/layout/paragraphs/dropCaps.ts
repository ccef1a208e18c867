// Makes a large initial the ordinary first letter of the text beside it.
import type { WordLine, WordParagraph, WordRun } from '../../../../shared/word/pageLayout';
import { boxAround } from '../../measures/boxes';
import { isNear, largest } from '../../measures/numbers';
import type { NextId } from '../../scan/primitives';
import { byBaseline, meanStep, startAligned } from './lineMeasures';

const hasRuns = (line: WordLine) => line.runs.length > 0;

/** Changes the lines that it is given. */
export function dropCaps(paragraphs: WordParagraph[], nextId: NextId): WordParagraph[] {
  const allLines = paragraphs.flatMap(({ lines }) => lines);
  let list = paragraphs;
  for (const line of allLines) {
    const drop = line.runs[0];
    if (!drop || line.rtl || !/^\p{Lu}\s*$/u.test(drop.text)) continue;
    const beside = moveIntoText(drop, line, allLines);
    if (beside) list = joinAround(list, beside, drop.x0, nextId);
  }
  return list.flatMap(paragraph => {
    const lines = paragraph.lines.filter(hasRuns);
    return lines.length ? { ...paragraph, lines, bbox: boxAround(lines) } : [];
  });
}

/** Answers the lines beside the letter, from the top; nothing when it is no drop capital after all. */
function moveIntoText(drop: WordRun, line: WordLine, allLines: WordLine[]): WordLine[] | undefined {
  const isAlongside = (other: WordLine) =>
    other.bbox[1] >= line.baseline - 0.9 * drop.size && other.baseline <= line.baseline + 1 && other.bbox[0] >= drop.x1 - 1;
  const others = allLines.filter(other => other !== line && isAlongside(other) && hasRuns(other));
  const rest = line.runs.slice(1);
  const small = largest([...rest, ...others.flatMap(({ runs }) => runs)].map(run => run.size));
  if (!(small > 0) || drop.size < 2.2 * small) return undefined;

  const beside = [...others.filter(other => other.bbox[0] <= drop.x1 + 3 * small), ...(rest.length ? [line] : [])].sort(
    byBaseline,
  );
  if (beside.length < 2 || beside[0] === line) return undefined;

  line.runs = rest;
  if (rest[0]) line.bbox = [rest[0].x0, line.baseline - 0.9 * small, line.bbox[2], line.baseline + 0.25 * small];
  const first = beside[0]!.runs[0]!;
  first.xs = first.xs?.length === first.text.length ? [drop.x0, ...first.xs] : undefined;
  first.text = drop.text.trim() + first.text;
  first.x0 = drop.x0;
  for (const moved of beside) Object.assign(moved, { bbox: [drop.x0, ...moved.bbox.slice(1)], softEnd: true });
  return beside;
}

/** Joins the paragraphs beside the letter, and those that go on below it. */
function joinAround(list: WordParagraph[], beside: WordLine[], left: number, nextId: NextId): WordParagraph[] {
  const holders = list.filter(({ lines }) => lines.some(line => beside.includes(line)));
  const first = holders[0]!;
  const lines = holders.flatMap(holder => holder.lines.filter(hasRuns)).sort(byBaseline);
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
