// Cuts into its rows a paragraph that is in truth a column of a table's entries.
import type { WordLine, WordParagraph } from '../../../../shared/word/pageLayout';
import { byLeft } from '../../measures/boxes';
import { neighbours } from '../../measures/groups';
import { isNear } from '../../measures/numbers';
import { ENDS_IN_HYPHEN, FIGURES, isFigure, lineText, wordCount } from '../../measures/texts';
import type { NextId } from '../../scan/primitives';
import { ownedLines, type OwnedLine } from '../pageWork';
import { cutParagraph, isPlainText, remake, withOwnLeading } from '../paragraphs/lineMeasures';

const MOST_WORDS = 6;
const MOST_LABEL_WORDS = 8;
/** A heading above the entries is shorter. */
const WORDS_OF_PROSE = 5;
const MEAN_WORDS = 5;
/** In text sizes. */
const LEAST_ROW_STEP = 1.5;
const ENDS_IN_COLON = /:\s*$/;

export function splitColumnsOfCells(paragraphs: WordParagraph[], nextId: NextId): WordParagraph[] {
  const columns = new Set(paragraphs.filter(cellLines));
  const all = ownedLines(paragraphs);
  const beside = (own: WordLine, owner: WordParagraph) =>
    all.filter(({ line, paragraph }) => paragraph !== owner && standsBeside(line, own, owner.size));

  function isColumn(column: WordParagraph): boolean {
    const isPaired = (line: WordLine) => beside(line, column).some(({ paragraph }) => columns.has(paragraph));
    return columns.has(column) && column.lines.filter(isPaired).length >= Math.max(2, 0.8 * column.lines.length);
  }

  const valueOf = (own: WordLine, owner: WordParagraph): WordLine | undefined => {
    const others = beside(own, owner).map(({ line }) => line);
    return others.sort(byLeft).find(({ bbox }) => bbox[0] > own.bbox[0]);
  };
  const isFigureLabel = (own: WordLine, value?: WordLine) =>
    value !== undefined && isFigure(lineText(value)) && wordCount(lineText(own)) <= MOST_LABEL_WORDS;

  /** A label and its figure, or what follows its colon, belong into one row, however the lines around them read. */
  function beginsRow(own: WordLine, owner: WordParagraph): boolean {
    const others = beside(own, owner);
    if (owner.lines.every(line => FIGURES.test(lineText(line)))) return others.length > 0;
    const value = valueOf(own, owner);
    const followsColon = others.some(({ line }) => line.bbox[0] < own.bbox[0] && ENDS_IN_COLON.test(lineText(line)));
    return isFigureLabel(own, value) || (value !== undefined && ENDS_IN_COLON.test(lineText(own))) || followsColon;
  }

  /** Figures may stand level with the middle or the end of their label, whose earlier lines have none. */
  function goesOnFrom(own: WordLine, above: WordLine, owner: WordParagraph): boolean {
    const isWrapped = /^\s*\p{Ll}/u.test(lineText(own)) && own.baseline - above.baseline < LEAST_ROW_STEP * owner.size;
    return isWrapped && beside(above, owner).length === 0 && wordCount(lineText(above)) >= WORDS_OF_PROSE;
  }

  /** However long an entry is, it begins level with its row's label, and further down than a line of its own text would. */
  function beginsEntry(own: WordLine, above: WordLine, owner: WordParagraph): boolean {
    const isLabel = ({ line, paragraph }: OwnedLine) => columns.has(paragraph) && /\p{L}/u.test(lineText(line));
    return own.baseline - above.baseline >= LEAST_ROW_STEP * owner.size && beside(own, owner).some(isLabel);
  }

  /** What runs on below the figures is no part of the last row's label. */
  function followsTable(own: WordLine, above: WordLine, owner: WordParagraph): boolean {
    const value = valueOf(above, owner);
    return isFigureLabel(above, value) && own.bbox[2] > value!.bbox[0];
  }

  return paragraphs.flatMap(paragraph => {
    if (paragraph.lines.length < 2 || !isPlainText(paragraph) || paragraph.tabs) return paragraph;
    if (isColumn(paragraph)) return paragraph.lines.map(line => remake(paragraph, [line], nextId()));
    const rows = cutParagraph(
      paragraph,
      (line, above) =>
        (beginsRow(line, paragraph) && !goesOnFrom(line, above, paragraph)) ||
        beginsEntry(line, above, paragraph) ||
        followsTable(line, above, paragraph),
      nextId,
    );
    return rows.length > 1 ? rows.map(withOwnLeading) : paragraph;
  });
}

function standsBeside(line: WordLine, own: WordLine, size: number): boolean {
  const isClear = line.bbox[0] >= own.bbox[2] + 1 || line.bbox[2] <= own.bbox[0] - 1;
  return isClear && isNear(line.baseline, own.baseline, Math.max(1.5, 0.15 * size));
}

/** Short lines, few of which go on from the one before. */
export function cellLines(paragraph: WordParagraph): boolean {
  if (!isPlainText(paragraph) || paragraph.side || paragraph.tabs) return false;
  const texts = paragraph.lines.map(line => lineText(line).trim());
  if (texts.some(text => wordCount(text) > MOST_WORDS) || texts.join(' ').split(/\s+/).length > MEAN_WORDS * texts.length)
    return false;
  const goingOn = neighbours(texts).filter(([above, text]) => /^\p{Ll}/u.test(text) || ENDS_IN_HYPHEN.test(above));
  return goingOn.length <= 0.3 * (texts.length - 1);
}
