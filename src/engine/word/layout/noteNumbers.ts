// Puts the raised numbers of footnotes, which were read apart, before their notes, and parts the notes from the text above them.
import type { WordLine, WordParagraph } from '../../../shared/word/pageLayout';
import { boxAround, overlapY } from '../../base/boxes';
import { best, isNear } from '../../base/numbers';
import type { Rule } from '../../drawn/drawing';
import { lineText } from '../measures/texts';
import type { NextId } from '../scan/primitives';
import { ownedLines } from './pageWork';
import { joinedLine } from './paragraphs/joinPieces';
import { cutParagraph, isPlainText, lineSize, startAligned } from './paragraphs/lineMeasures';

/** Authors' addresses have letters. */
const NUMBER = /^(\d{1,3}|[a-z]|[*†‡§])$/;
/** Of the size of the text behind it. */
const LARGEST = 0.85;
/** In text sizes, from a note's raised number to its text: from touching it to a space. */
const [LEAST_GAP, WIDEST_GAP] = [-0.2, 0.6];
/** The tab behind it, which word processors leave in court papers: half an inch. */
const WIDEST_TAB = 4;
/** In points. */
const SAME_EDGE = 2;

export function withNoteNumbers(paragraphs: WordParagraph[], rules: Rule[], nextId: NextId): WordParagraph[] {
  const isPlain = (paragraph: WordParagraph) => isPlainText(paragraph) && !paragraph.rtl;
  const lines = ownedLines(paragraphs.filter(isPlain)).map(({ line }) => line);
  /** Below the line that parts the notes from the text, where it begins. */
  const isUnderSeparator = ({ bbox: [left, top] }: WordLine) =>
    rules.some(({ vertical, x0, y0 }) => !vertical && y0 < top && isNear(x0, left, SAME_EDGE));
  function noteOf(number: WordLine): WordLine | undefined {
    const widest = isUnderSeparator(number) ? WIDEST_TAB : WIDEST_GAP;
    const gapTo = (line: WordLine) => (line.bbox[0] - number.bbox[2]) / lineSize(line);
    const behind = lines.filter(
      line =>
        overlapY(line.bbox, number.bbox) > 0 &&
        lineSize(number) <= LARGEST * lineSize(line) &&
        gapTo(line) >= LEAST_GAP &&
        gapTo(line) <= widest,
    );
    return best(behind, line => -Math.abs(line.baseline - number.baseline));
  }

  const numbers = new Map<WordLine, WordLine>();
  const taken = new Set<WordParagraph>();
  for (const paragraph of paragraphs.filter(isPlain)) {
    if (!paragraph.lines.every(line => NUMBER.test(lineText(line).trim()))) continue;
    const notes = paragraph.lines.map(noteOf);
    if (new Set(notes).size < notes.length || !notes.every(note => note && !numbers.has(note))) continue;
    notes.forEach((note, index) => numbers.set(note!, paragraph.lines[index]!));
    taken.add(paragraph);
  }

  const isBelowRule = (line: WordLine, above: WordLine) =>
    lineSize(line) < 0.95 * lineSize(above) &&
    rules.some(({ vertical, y0, x0 }) => !vertical && y0 > above.baseline && y0 < line.baseline && x0 < line.bbox[2]);
  return paragraphs
    .filter(paragraph => !taken.has(paragraph))
    .flatMap(paragraph =>
      isPlain(paragraph)
        ? cutParagraph(paragraph, (line, above) => numbers.has(line) || isBelowRule(line, above), nextId)
        : paragraph,
    )
    .map(paragraph => {
      const number = numbers.get(paragraph.lines[0]!);
      return number ? withNumber(paragraph, number) : paragraph;
    });
}

function withNumber(paragraph: WordParagraph, number: WordLine): WordParagraph {
  const [first, ...later] = paragraph.lines;
  const size = lineSize(first!);
  const sign = number.runs.map(run => ({ ...run, size, script: 'super' as const }));
  const { runs } = joinedLine({ ...number, runs: sign }, first!, size);
  const line: WordLine = { ...first!, runs, bbox: [number.bbox[0], first!.bbox[1], first!.bbox[2], first!.bbox[3]] };
  const lines = [line, ...later];
  return { ...paragraph, lines, size, bbox: boxAround(lines), align: later.length ? paragraph.align : startAligned(false) };
}
