// Moves the lines and pictures that lie in a table into its cells.
import type { Alignment } from '../../../../shared/text/paragraphs';
import type { Box, WordParagraph, WordTable } from '../../../../shared/word/pageLayout';
import { byLeft, byTop, height, holdsCentre, width } from '../../../base/boxes';
import { stretches } from '../../../base/groups';
import { paragraphsInCells } from '../../measures/blocks';
import { areShortEntries, standLevel } from '../../measures/rows';
import { freeLines, freePictures, linesIn, take, type OwnedLine, type OwnWork, type PageWork } from '../pageWork';
import { withinRows } from '../placePictures';
import { byBaseline, lineSize, remake, startAligned } from '../paragraphs/lineMeasures';

/** In text sizes: a line that stands upright is narrower, and a level one lower. */
const NARROWEST_SLANTED = 2;

export function freeLinesIn(box: Box, work: PageWork): OwnedLine[] {
  return freeLines(work).filter(owned => holdsCentre(box, owned.line.bbox, 1) && !isSlanted(owned));
}

/** Word turns the text of a cell by a quarter only. */
export const isSlanted = ({ line, paragraph }: OwnedLine) =>
  paragraph.turned === true && Math.min(width(line.bbox), height(line.bbox)) > NARROWEST_SLANTED * lineSize(line);

/** The table with what lies in its cells, and the direction of its text. A line on the edge of two cells goes into the first. */
export function fillCells(table: WordTable, work: OwnWork): WordTable {
  const candidates = freeLinesIn(table.bbox, work).sort((a, b) => byBaseline(a.line, b.line) || byLeft(a.line, b.line));
  const cells = table.cells.map(cell => {
    const own = candidates.filter(({ line }) => holdsCentre(cell.bbox, line.bbox, 0.5) && !work.taken.has(line));
    // Of a line that was cut, as at the boxes between "Yes" and "No", each piece is one of its own.
    const goesOn = ({ line, paragraph }: OwnedLine, group: OwnedLine[]) =>
      paragraph === group[0]!.paragraph && !standLevel(line.baseline, group.at(-1)!.line.baseline, paragraph.size);
    const paragraphs = stretches(own, goesOn).map(group => {
      const lines = group.map(({ line }) => line);
      const made = remake(group[0]!.paragraph, lines, work.nextId());
      return asEntry(made, alignIn(made.bbox, cell.bbox, made.rtl));
    });
    const pictures = freePictures(work).filter(({ bbox }) => holdsCentre(cell.bbox, bbox));

    take([...linesIn(paragraphs), ...pictures], work);
    return { ...cell, blocks: [...paragraphs, ...withinRows(pictures, paragraphs)].sort(byTop) };
  });
  const paragraphs = paragraphsInCells({ cells });
  const rtl = paragraphs.length > 0 && 2 * paragraphs.filter(paragraph => paragraph.rtl).length >= paragraphs.length;
  return { ...table, cells, rtl };
}

/** A single line takes the cell's alignment. Its leading may be the step between the rows, which would make them grow. */
export function asEntry(paragraph: WordParagraph, align: Alignment): WordParagraph {
  const { lines, leading, size, lineHeight } = paragraph;
  // The lines of a short entry are as long as each other by chance.
  if (lines.length > 1 && paragraph.align === 'justified' && areShortEntries(lines)) return { ...paragraph, align };
  return lines.length === 1 ? { ...paragraph, align, leading: Math.min(leading, size * lineHeight) } : paragraph;
}

function alignIn(line: Box, cell: Box, rtl: boolean): Alignment {
  const [left, right] = [line[0] - cell[0], cell[2] - line[2]];
  if (Math.abs(left - right) < 2.5 && left > 3) return 'centre';
  if (Math.abs(left - right) <= 4) return startAligned(rtl);
  return left > right ? 'right' : 'left';
}
