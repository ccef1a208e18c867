// The text that is left on a page, and what stands in the cells of its tables, with the signs of their lists.
import type { WordParagraph, WordTable } from '../../../shared/word/pageLayout';
import { byTop } from '../../base/boxes';
import { isParagraph } from '../measures/blocks';
import type { NextId } from '../scan/primitives';
import { isRunningText } from './arrange';
import { markers, type DrawnBullets } from './lists/markers';
import { isWhole, ownWork, type OwnWork, type PageWork } from './pageWork';
import { byPanel, edgesBetweenTexts, edgesOfColumns, type PanelEdge } from './panels';
import { indexEntries } from './paragraphs/indexEntries';
import { withoutLines } from './paragraphs/lineMeasures';
import { splitColumnsOfCells } from './tables/splitColumnsOfCells';
import { takeUnruledTables } from './tables/unruledTables';

interface Flow {
  flow: WordParagraph[];
  work: PageWork;
  panels: PanelEdge[];
}

/** What turns out to be a table is one in the work that it answers. */
export function flowOf(before: PageWork, known: PanelEdge[], bullets: DrawnBullets): Flow {
  const work = ownWork(before);
  const { nextId, taken } = work;
  const marked = markers(withoutLines(work.paragraphs, taken, nextId), bullets, nextId);
  const panels = [...known, ...edgesOfColumns(marked)];
  const edges = [...panels, ...edgesBetweenTexts(marked.filter(isRunningText), work.page)];
  const flow =
    indexEntries(marked, work.body, nextId) ?? byPanel(marked, edges).flatMap(({ things }) => withTables(things, work));
  const tables = work.tables.map(table => withMarkers(table, bullets, nextId));
  return { flow: flow.filter(paragraph => isWhole(paragraph, work)), work: { ...work, tables }, panels };
}

function withTables(paragraphs: WordParagraph[], work: OwnWork): WordParagraph[] {
  const entries = splitColumnsOfCells(paragraphs, work.nextId);
  takeUnruledTables(entries, work);
  return entries;
}

function withMarkers(table: WordTable, bullets: DrawnBullets, nextId: NextId): WordTable {
  const cells = table.cells.map(cell => {
    const paragraphs = markers(cell.blocks.filter(isParagraph), bullets, nextId);
    const others = cell.blocks.filter(block => !isParagraph(block));
    const inside = others.map(block => (block.type === 'table' ? withMarkers(block, bullets, nextId) : block));
    return { ...cell, blocks: [...paragraphs, ...inside].sort(byTop) };
  });
  return { ...table, cells };
}
