// Reads the lines of a page as paragraphs, and as the tables that they show by themselves.
import type { WordLine, WordParagraph } from '../../../shared/word/pageLayout';
import { overlapX, width } from '../../base/boxes';
import type { Rule } from '../../drawn/drawing';
import { ENDS_SENTENCE } from '../../paragraphs/sentences';
import { indexBy } from '../../paragraphs/sortedLists';
import { standLevel } from '../measures/rows';
import { lineText } from '../measures/texts';
import type { Link, NextId } from '../scan/primitives';
import { withNoteNumbers } from './noteNumbers';
import type { PageWork } from './pageWork';
import { dropCaps } from './paragraphs/dropCaps';
import { fillBlanks } from './paragraphs/fillBlanks';
import { hangingLabels } from './paragraphs/hangingLabels';
import { joinPieces } from './paragraphs/joinPieces';
import { joinPageNumbers, splitLeaders } from './paragraphs/leaders';
import { bodySize, cutParagraph, isPlainText, lineSize } from './paragraphs/lineMeasures';
import { withMarks } from './paragraphs/marks';
import { partColumns } from './paragraphs/partColumns';
import { textTables, type TextTable } from './tables/textTables';

/** In text sizes: two lines of a text are further apart. */
const HIGHEST_CHORD = 0.9;

interface Setting {
  /** Of form fields. */
  values: WordParagraph[];
  links: Link[];
  rules: Rule[];
  nextId: NextId;
}

/** The entries of the tables are among the paragraphs: something else may yet take them. */
export function readText(
  detected: WordParagraph[],
  { values, links, rules, nextId }: Setting,
): Pick<PageWork, 'paragraphs' | 'body' | 'taken'> & { textTables: TextTable[] } {
  const { tables, rest } = textTables(detected, rules, nextId);
  const entries = tables.flatMap(({ rows }) => rows.flat().map(({ paragraph }) => paragraph));
  const printed = [...shapeParagraphs(rest, rules, nextId), ...entries];
  const { filled, others } = fillBlanks(values, printed);
  const { marked, used } = withMarks([...filled, ...others], rules, links);
  const asRead = new Map(printed.map((paragraph, index) => [paragraph, marked[index]!]));
  const withEntries = ({ rows, columns }: TextTable): TextTable => ({
    columns,
    rows: rows.map(row => row.map(cell => ({ ...cell, paragraph: asRead.get(cell.paragraph)! }))),
  });
  return { paragraphs: marked, textTables: tables.map(withEntries), taken: used, body: bodySize(marked) };
}

/** The detection tells where paragraphs end. What lies on one line belongs together in Word, or stands in cells. */
function shapeParagraphs(detected: WordParagraph[], rules: Rule[], nextId: NextId): WordParagraph[] {
  const alone = withChordsAlone(withNoteNumbers(detected, rules, nextId), nextId);
  const parted = joinPageNumbers(partColumns(alone, rules, nextId), nextId);
  const pieced = joinPieces(dropCaps(parted, nextId), nextId);
  return hangingLabels(pieced, rules, nextId).flatMap(paragraph => splitLeaders(paragraph, nextId));
}

/** The name of a corner in the figure below a sentence. */
const isCorner = (line: WordLine, above: WordLine) =>
  /^\s*\p{Lu}\s*$/u.test(lineText(line)) && ENDS_SENTENCE.test(lineText(above));

/** What stands over the first word of a line, as a chord in a songbook, is no line of the text above or below it. */
function withChordsAlone(paragraphs: WordParagraph[], nextId: NextId): WordParagraph[] {
  const lines = paragraphs.flatMap(paragraph => paragraph.lines);
  const linesNear = indexBy(lines, ({ baseline }) => baseline);
  const isChord = ({ bbox, baseline, ...line }: WordLine) => {
    const reach = HIGHEST_CHORD * lineSize({ bbox, baseline, ...line });
    return [...linesNear(baseline + reach / 2, reach / 2)].some(
      other =>
        !standLevel(baseline, other.baseline, reach) && overlapX(bbox, other.bbox) > 0 && 2 * width(bbox) < width(other.bbox),
    );
  };
  return paragraphs.flatMap(paragraph =>
    paragraph.lines.length > 1 && isPlainText(paragraph)
      ? cutParagraph(paragraph, (line, above) => isChord(line) || isChord(above) || isCorner(line, above), nextId)
      : paragraph,
  );
}
