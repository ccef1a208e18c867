// Lays out one scanned page: runs the passes in their order, and cuts what they leave into bands.
import type {
  Box,
  LayoutBand,
  PageLayout,
  Span,
  WordBlock,
  WordParagraph,
  WordPicture,
  WordTable,
} from '../../../shared/word/pageLayout';
import { area, expand, intersect } from '../../base/geometry';
import { formulasOf, isParagraph, paragraphsOf } from '../measures/blocks';
import { byTop, holdsCentre, inside, isEmpty, middleY, sharedArea } from '../measures/boxes';
import { isWhite } from '../measures/colours';
import { neighbours } from '../measures/groups';
import { best, sum } from '../measures/numbers';
import { lineText, paragraphText, runsOf } from '../measures/texts';
import type { LayoutTools, NextId, PagePrimitives, Rule } from '../scan/primitives';
import { isMostlyUnread, UNREAD } from '../scan/unknownSigns';
import { wordFont } from '../scan/wordFonts';
import { bandsOf, singleBand } from './bands';
import { boxesBesideText } from './boxesBesideText';
import { diagrams } from './diagrams';
import { bulletsInTables, drawings, mergeOverlapping, regionsAround, renderRegion } from './drawings';
import { fitIntoWord } from './fitIntoWord';
import { cardOutlines, takeGround, withoutEdgesOfStripes, withoutFadedFills, withoutShadows } from './ground';
import { markers, type DrawnBullets } from './lists/markers';
import { withNoteNumbers } from './noteNumbers';
import { numberedFormulas } from './numberedFormulas';
import { freePictures, freeRules, isWhole, takeLines, type PageWork } from './pageWork';
import { byPanel, panelEdges, type PanelEdge } from './panels';
import { dropCaps } from './paragraphs/dropCaps';
import { fillBlanks } from './paragraphs/fillBlanks';
import { hangingLabels } from './paragraphs/hangingLabels';
import { indexEntries } from './paragraphs/indexEntries';
import { joinPieces, joinStrayPieces } from './paragraphs/joinPieces';
import { joinPageNumbers, splitLeaders } from './paragraphs/leaders';
import { bodySize, cutParagraph, remake } from './paragraphs/lineMeasures';
import { markLines, markLinks } from './paragraphs/marks';
import { rowsOfFigures } from './paragraphs/rowsOfFigures';
import { runsBetween } from './paragraphs/runCuts';
import { partColumns } from './paragraphs/partColumns';
import { splitAtMeantEnds, type CellRoom } from './paragraphs/splitAtMeantEnds';
import { shadeTextOnLostGrounds, placePictures } from './placePictures';
import { kindOfPage } from './scannedPages';
import { inArea } from './sideBySide';
import { filledBoxes } from './tables/filledBoxes';
import { segments } from './tables/grid';
import { levelRuledTables } from './tables/levelRuledTables';
import { ruledTables } from './tables/ruledTables';
import { splitColumnsOfCells } from './tables/splitColumnsOfCells';
import { textTables } from './tables/textTables';
import { takeTextTables, unruledTables } from './tables/unruledTables';

const SHORTEST_SEPARATOR = 30;
/** In points. */
const SMALLEST_DRAWING = 36;
/** Of its box. The hatching over blacked-out words is no drawing. */
const MOST_WRITTEN = 0.25;
/** In letters: more than a page holds. */
const LONGEST_PLACED_VALUE = 5000;

/** Uses the primitives up: their records are changed on the way. */
export function layoutPage(primitives: PagePrimitives, index: number, tools: LayoutTools): PageLayout {
  const page = showUnreadSigns(layoutAsDrawn(primitives, index, tools));
  return fitIntoWord(showFormulas(page, primitives.formulasInText));
}

/** Those within pictures are seen as they are. Changes the page. */
function showUnreadSigns(page: PageLayout): PageLayout {
  let unreadSigns = 0;
  for (const run of paragraphsOf(page).flatMap(runsOf)) {
    const pieces = run.text.split(UNREAD);
    unreadSigns += pieces.length - 1;
    run.text = pieces.join('□');
  }
  return unreadSigns ? { ...page, unreadSigns } : page;
}

/** Changes the page. */
function showFormulas(page: PageLayout, inText: PagePrimitives['formulasInText']): PageLayout {
  for (const line of inText.size ? paragraphsOf(page).flatMap(({ lines }) => lines) : []) {
    const letters = lineText(line)
      .split('')
      .flatMap((letter, index) => (inText.has(letter) ? index : []));
    const ends = [0, ...letters.flatMap(index => [index, index + 1]), Infinity];
    line.runs = neighbours(ends).flatMap(([from, to]) => runsBetween(line, from, to));
    for (const run of line.runs) {
      const picture = best(
        inText.get(run.text) ?? [],
        ({ bbox }) => -Math.hypot(bbox[0] - run.x0, middleY(bbox) - line.baseline),
      );
      if (picture) run.formula = { picture, below: picture.bbox[3] - line.baseline };
    }
  }
  const formulas = formulasOf(page).length;
  return formulas ? { ...page, formulas } : page;
}

function layoutAsDrawn(primitives: PagePrimitives, index: number, tools: LayoutTools): PageLayout {
  const { width, height } = primitives;
  const { nextId } = tools;
  primitives.pictures = withoutShadows(primitives);
  primitives.rules = [...primitives.rules, ...cardOutlines(primitives)];
  primitives.fills = withoutFadedFills(primitives, tools);
  primitives.rules = withoutEdgesOfStripes(primitives);
  const content = kindOfPage(primitives, tools);
  if (content.kind === 'scanned') return { index, width, height, scanned: true, bands: [singleBand([content.picture])] };

  primitives.pictures = [...content.backgrounds, ...content.pictures];
  const panels = panelEdges(primitives);
  const ground = takeGround(primitives, tools);
  const { rules, fills, shapes, pictures } = primitives;
  const backgrounds = pictures.filter(picture => content.backgrounds.includes(picture));

  const fields = primitives.fields.filter(field => !isOverlong(field));
  const { tables, rest } = textTables(content.paragraphs, rules, nextId);
  const cells = tables.flatMap(({ rows }) => rows.flat().map(({ paragraph }) => paragraph));
  const printed = [...shapeParagraphs(rest, rules, nextId), ...cells];
  const paragraphs = [...printed, ...fillBlanks(fields, printed)];
  const work: PageWork = {
    ...tools,
    page: [0, 0, width, height],
    paragraphs,
    pictures: pictures.filter(picture => !backgrounds.includes(picture)),
    rules,
    fills,
    shapes,
    outlines: primitives.outlines,
    body: bodySize(paragraphs),
    used: new Set(),
    usedFills: new Set(),
    charts: [],
    figures: [],
    taken: { tables: [], lines: new Set(), pictures: new Set() },
  };
  const lines = paragraphs.flatMap(paragraph => paragraph.lines);
  markLines(lines, rules, work.used);
  markLinks(lines, primitives.links);

  const unread = paragraphs.filter(paragraph => isMostlyUnread(paragraphText(paragraph)));
  work.pictures = [...work.pictures, ...unread.flatMap(({ bbox }) => renderRegion(bbox, work))];
  const formulas = numberedFormulas(work);
  const diagramPictures = diagrams(work);
  const frame = best(ruledTables(work), ({ rect }) => area(rect));
  levelRuledTables(work, tables);
  const tableBullets = bulletsInTables(work);
  const found = drawings(work);
  const isShown = (figure: Box) => found.pictures.some(({ bbox }) => holdsCentre(bbox, figure));
  const figures = work.figures.filter(figure => !isShown(figure)).flatMap(figure => renderRegion(figure, work));
  const drawn = { ...found, pictures: [...diagramPictures, ...found.pictures, ...figures] };
  const turned = renderTurnedText(work, primitives.watermarks);
  work.pictures = [...work.pictures, ...drawn.pictures];
  takeTextTables(tables, work);
  filledBoxes(work);
  const flow = flowOf(work, panels, new Map([...tableBullets, ...drawn.bullets]));

  const placed = placePictures(freePictures(work), flow, work);
  shadeTextOnLostGrounds(flow, placed, work);
  const isBlank = !paragraphs.length && !work.pictures.length && !shapes.length && !fills.length;
  const boxes = boxesBesideText(work.taken.tables, flow, work.body);
  const blocks = isBlank ? [] : [...flow, ...formulas, ...separators(work, drawn.pictures), ...boxes.rest, ...placed.inline];
  const bands = bandsOf(blocks, [...placed.floats, ...boxes.floats], { body: work.body, pageWidth: width, panels, nextId });
  splitLinesThatEndOnPurpose(bands, work.body, nextId);
  bands.push(...primitives.fields.filter(isOverlong).map(field => singleBand(cutParagraph(field, () => true, nextId))));

  const overlays = [
    ...backgrounds.map(picture => ({ ...picture, behind: true })),
    ...turned,
    ...placed.pinned,
    ...primitives.comments,
  ];
  const lostDrawings = countLost(work, [...work.pictures, ...overlays, ...ground]);
  return {
    index,
    width,
    height,
    bands,
    ...(content.kind === 'recognised' && { recognised: true }),
    ...(ground.length > 0 && { ground }),
    ...(overlays.length > 0 && { overlays }),
    ...(frame && { frame }),
    ...(primitives.lettersByShape > 0 && { lettersByShape: primitives.lettersByShape }),
    ...(unread.length > 0 && { unreadTexts: unread.length }),
    ...(lostDrawings > 0 && { lostDrawings }),
  };
}

/** Such a value follows the page's text, a paragraph for each of its lines: in a cell it keeps a word processor busy for minutes. */
const isOverlong = (field: WordParagraph) => paragraphText(field).length > LONGEST_PLACED_VALUE;

/** The detection tells where paragraphs end. What lies on one line belongs together in Word, or stands in cells. */
function shapeParagraphs(detected: WordParagraph[], rules: Rule[], nextId: NextId): WordParagraph[] {
  const parted = joinPageNumbers(
    partColumns(withNoteNumbers(rowsOfFigures(detected, nextId), rules, nextId), rules, nextId),
    nextId,
  );
  const pieced = joinStrayPieces(joinPieces(dropCaps(parted, nextId), nextId), rules, nextId);
  return hangingLabels(pieced, rules, nextId).flatMap(paragraph => splitLeaders(paragraph, nextId));
}

/** Of the page's shapes, joined where they touch. Smaller ones are marks, or the edges of boxes to fill in. */
function countLost(work: PageWork, pictures: WordPicture[]): number {
  const isLarge = ([left, top, right, bottom]: Box) => Math.min(right - left, bottom - top) >= SMALLEST_DRAWING;
  const isLost = (box: Box) => !pictures.some(({ bbox }) => holdsCentre(bbox, box));
  const shapes = work.shapes.map(({ bbox }) => bbox).filter(isLost);
  const lines = work.paragraphs.flatMap(paragraph => paragraph.lines);
  const isDrawing = (box: Box) => isLarge(box) && sum(lines.map(({ bbox }) => sharedArea(bbox, box))) <= MOST_WRITTEN * area(box);
  return regionsAround(shapes, { rules: [], used: work.used }).filter(isDrawing).length;
}

function renderTurnedText(work: PageWork, watermarks: Box[]): WordPicture[] {
  const turned = work.paragraphs.filter(paragraph => paragraph.turned && isWhole(paragraph, work));
  takeLines(turned, work);
  // The corners of letters that stand at an angle reach out of their line.
  const areas = [...turned.map(({ bbox, size }) => expand(bbox, Math.max(2, size / 3))), ...watermarks.map(box => expand(box, 2))]
    .map(box => intersect(box, work.page))
    .filter(box => !isEmpty(box));
  return mergeOverlapping(areas, 1).map(work.renderTurned);
}

/** The text that is left, with its list markers, less what turns out to be a table. The cells get their markers too. */
function flowOf(work: PageWork, panels: PanelEdge[], bullets: DrawnBullets): WordParagraph[] {
  const { nextId, taken } = work;
  const left = work.paragraphs.flatMap(paragraph => {
    const lines = paragraph.lines.filter(line => !taken.lines.has(line));
    if (lines.length === paragraph.lines.length) return paragraph;
    return lines.length ? remake(paragraph, lines, nextId()) : [];
  });
  const marked = markers(left, bullets, nextId);
  const entries = indexEntries(marked, work.body, nextId);
  const flow = entries ?? byPanel(marked, panels).flatMap(({ things }) => withTables(things, work));

  for (const table of taken.tables.flatMap(withTablesInside)) {
    for (const cell of table.cells) {
      const paragraphs = markers(cell.blocks.filter(isParagraph), bullets, nextId);
      // A box around text may hold labels and their values, as a page does.
      const entries = table.cells.length > 1 ? paragraphs : splitColumnsOfCells(paragraphs, nextId);
      cell.blocks = [...entries, ...cell.blocks.filter(block => !isParagraph(block))].sort(byTop);
    }
  }
  return flow.filter(paragraph => isWhole(paragraph, work));
}

function withTables(paragraphs: WordParagraph[], work: PageWork): WordParagraph[] {
  const entries = splitColumnsOfCells(paragraphs, work.nextId);
  unruledTables(entries, work);
  return entries;
}

const withTablesInside = (table: WordTable): WordTable[] => [
  table,
  ...table.cells.flatMap(({ blocks }) => blocks.flatMap(block => (block.type === 'table' ? withTablesInside(block) : []))),
];

/** The level rules that nothing has used become paragraphs with a border. A white one would only take up room. */
function separators(work: PageWork, drawn: WordPicture[]): WordParagraph[] {
  const covered = [...work.taken.tables.map(({ bbox }) => expand(bbox, 2)), ...drawn.map(({ bbox }) => bbox)];
  const visible = freeRules(work).filter(({ color }) => !isWhite(color));
  return segments(visible, false)
    .map(({ start, end, position, width, color }) => ({ x0: start, x1: end, y0: position, width, color }))
    .filter(({ x0, x1, y0 }) => x1 - x0 >= SHORTEST_SEPARATOR && !covered.some(box => inside(box, (x0 + x1) / 2, y0)))
    .map(({ x0, x1, y0, width, color }) => {
      const half = Math.max(width, 0.5) / 2;
      return {
        type: 'paragraph',
        id: work.nextId(),
        bbox: [x0, y0 - half, x1, y0 + half],
        lines: [],
        rtl: false,
        align: 'left',
        leading: 0,
        size: 1,
        ...wordFont(),
        bold: false,
        rule: { width, color },
      };
    });
}

/** Changes the bands. */
function splitLinesThatEndOnPurpose(bands: LayoutBand[], body: number, nextId: NextId): void {
  function cut(block: WordBlock, room?: CellRoom): WordBlock[] {
    if (isParagraph(block)) return splitAtMeantEnds(block, nextId, room);
    if (block.type === 'picture') return [block];
    for (const cell of block.cells) {
      const inside: Span = [block.xs[cell.col]! + 2, block.xs[cell.col + cell.colSpan]! - 2];
      // A table of one row without rules only holds the page's columns, which are as wide as their longest line.
      const room = { inside, isColumn: !block.ruled && block.ys.length === 2 };
      cell.blocks = inArea(cell.blocks, inside, body, nextId).flatMap(entry => cut(entry, room));
    }
    return [block];
  }

  for (const band of bands) {
    const parts = band.blocks.map(block => cut(block));
    band.column = parts.flatMap((blocks, index) => blocks.map(() => band.column[index]!));
    band.blocks = parts.flat();
  }
}
