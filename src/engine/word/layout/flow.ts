// The text that is left on a page, and what stands in the cells of its tables, with the signs of their lists.
import type { WordParagraph, WordTable } from '../../../shared/word/pageLayout';
import { isParagraph } from '../measures/blocks';
import { byTop } from '../measures/boxes';
import type { NextId } from '../scan/primitives';
import { markers, type DrawnBullets } from './lists/markers';
import { isWhole, type PageWork } from './pageWork';
import { byPanel, type PanelEdge } from './panels';
import { indexEntries } from './paragraphs/indexEntries';
import { withoutLines } from './paragraphs/lineMeasures';
import { splitColumnsOfCells } from './tables/splitColumnsOfCells';
import { unruledTables } from './tables/unruledTables';

/** What turns out to be a table joins those that are taken. */
export function flowOf(work: PageWork, panels: PanelEdge[], bullets: DrawnBullets): WordParagraph[] {
  const { nextId, taken } = work;
  const marked = markers(withoutLines(work.paragraphs, taken.lines, nextId), bullets, nextId);
  const flow =
    indexEntries(marked, work.body, nextId) ?? byPanel(marked, panels).flatMap(({ things }) => withTables(things, work));
  taken.tables = taken.tables.map(table => withMarkers(table, bullets, nextId));
  return flow.filter(paragraph => isWhole(paragraph, work));
}

function withTables(paragraphs: WordParagraph[], work: PageWork): WordParagraph[] {
  const entries = splitColumnsOfCells(paragraphs, work.nextId);
  unruledTables(entries, work);
  return entries;
}

function withMarkers(table: WordTable, bullets: DrawnBullets, nextId: NextId): WordTable {
  const cells = table.cells.map(cell => {
    const paragraphs = markers(cell.blocks.filter(isParagraph), bullets, nextId);
    // A box around text may hold labels and their values, as a page does.
    const entries = table.cells.length > 1 ? paragraphs : splitColumnsOfCells(paragraphs, nextId);
    const others = cell.blocks.filter(block => !isParagraph(block));
    const inside = others.map(block => (block.type === 'table' ? withMarkers(block, bullets, nextId) : block));
    return { ...cell, blocks: [...entries, ...inside].sort(byTop) };
  });
  return { ...table, cells };
}
