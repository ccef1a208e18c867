// Lays out one scanned page. Each step decides one thing: what lies behind all, how the text reads, what becomes a picture or
// a table, and how the rest is set below one another.
import type { Box, PageLayout, WordLine, WordParagraph, WordRun } from '../../../shared/word/pageLayout';
import { middleY } from '../../base/boxes';
import { neighbours } from '../../base/groups';
import { best, sum } from '../../base/numbers';
import { formulasOf, paragraphsIn, paragraphsOf, withParagraphs } from '../measures/blocks';
import { lineText, paragraphText } from '../measures/texts';
import type { LayoutTools, PagePrimitives } from '../scan/primitives';
import { UNREAD } from '../../letters/unknownSigns';
import { singleBand } from './bands';
import { denseDrawings } from './denseDrawings';
import { fitIntoWord } from './fitIntoWord';
import { flowOf } from './flow';
import { drawingAsSeen, partGround } from './ground';
import { compareLines } from './lastLook';
import { withGrounds } from './groundsOfText';
import { lostDrawings, lostFills } from './lostDrawings';
import { shownInk } from './shownInk';
import { layoutOfPicture } from './pageAsPicture';
import type { PageWork } from './pageWork';
import { panelEdges } from './panels';
import { withChordsKept } from './paragraphs/chords';
import { withGapsInCells, withGapsKept } from './paragraphs/gaps';
import { cutParagraph, withLines } from './paragraphs/lineMeasures';
import { runsBetween } from './paragraphs/runCuts';
import { withWideBlanks } from './paragraphs/wideBlanks';
import { readText } from './readText';
import { kindOfPage, wholePicture } from './scannedPages';
import { setInBands } from './setInBands';
import { takePicturesAndTables } from './takePicturesAndTables';
import { wordsBehindText } from './wordsBehindText';

/** In letters: more than a page holds. */
const LONGEST_PLACED_VALUE = 5000;

export const layoutPage = (primitives: PagePrimitives, index: number, tools: LayoutTools): PageLayout =>
  finished(layoutAsDrawn(primitives, index, tools), primitives, tools);

/** With the formulas in its text, what is to be told of it, and in a size that Word can hold. */
export function finished(layout: PageLayout, { formulasInText }: PagePrimitives, tools: LayoutTools): PageLayout {
  return fitIntoWord(comparedWithPage(showFormulas(showUnreadSigns(changeLines(layout, withWideBlanks)), formulasInText), tools));
}

function comparedWithPage(page: PageLayout, tools: LayoutTools): PageLayout {
  // Where letters were read by their shapes, the PDF library has no text to compare.
  if (page.scanned || page.recognised || page.lettersByShape) return page;
  const { readOtherwise, linesInPictures } = compareLines(page, tools);
  return { ...page, ...(readOtherwise > 0 && { readOtherwise }), ...(linesInPictures > 0 && { linesInPictures }) };
}

/** Files also tell letters as unknown, or only a half of them, which no Word file can hold. */
const UNTOLD = new RegExp(`[${UNREAD}\\ufffd\\p{Surrogate}]`, 'gu');

/** Those within pictures are seen as they are. */
function showUnreadSigns(page: PageLayout): PageLayout {
  const unreadSigns = sum(paragraphsOf(page).map(paragraph => paragraphText(paragraph).match(UNTOLD)?.length ?? 0));
  const shown = (run: WordRun): WordRun => ({ ...run, text: run.text.replace(UNTOLD, '□') });
  return unreadSigns ? { ...changeLines(page, line => ({ ...line, runs: line.runs.map(shown) })), unreadSigns } : page;
}

function showFormulas(page: PageLayout, inText: PagePrimitives['formulasInText']): PageLayout {
  const shown = inText.size ? changeLines(page, line => withFormulas(line, inText)) : page;
  const formulas = formulasOf(shown).length;
  return formulas ? { ...shown, formulas } : shown;
}

function withFormulas(line: WordLine, inText: PagePrimitives['formulasInText']): WordLine {
  const letters = lineText(line)
    .split('')
    .flatMap((letter, index) => (inText.has(letter) ? index : []));
  const ends = [0, ...letters.flatMap(index => [index, index + 1]), Infinity];
  const runs = neighbours(ends).flatMap(([from, to]) => runsBetween(line, from, to));
  const shown = runs.map((run): WordRun => {
    const picture = best(inText.get(run.text) ?? [], ({ bbox }) => -Math.hypot(bbox[0] - run.x0, middleY(bbox) - line.baseline));
    return picture ? { ...run, shows: { picture, below: picture.bbox[3] - line.baseline } } : run;
  });
  return { ...line, runs: shown };
}

const changeLines = (page: PageLayout, change: (line: WordLine) => WordLine): PageLayout => ({
  ...page,
  bands: page.bands.map(band => ({
    ...band,
    blocks: withParagraphs(band.blocks, paragraph => withLines(paragraph, change)),
  })),
});

function layoutAsDrawn(primitives: PagePrimitives, index: number, tools: LayoutTools): PageLayout {
  const { width, height, fields, links, watermarks, comments, lettersByShape } = primitives;
  const seen = { ...primitives, ...drawingAsSeen(primitives, tools) };
  const content = kindOfPage(seen, tools);
  if (content.kind === 'scanned') return layoutOfPicture(index, content.picture);

  const page: Box = [0, 0, width, height];
  const { ground, ...onGround } = partGround({ ...seen, pictures: content.pictures }, tools);
  const { paragraphs, ...drawing } = denseDrawings({ ...onGround, paragraphs: content.paragraphs }, page, tools);
  const values = fields.filter(field => !isOverlong(field));
  const { textTables, ...text } = readText(paragraphs, { values, links, rules: drawing.rules, nextId: tools.nextId });
  const { outlines, panels: whiteBoxes } = primitives;
  const { marks, shapes } = wordsBehindText({ ...drawing, paragraphs }, tools);
  const whole: PageWork = {
    ...tools,
    ...drawing,
    ...text,
    shapes,
    outlines,
    ground,
    panels: whiteBoxes,
    page,
    charts: [],
    tables: [],
    leftInTables: [],
    turned: [],
    strokes: primitives.strokes,
  };
  const { frame, formulas, bullets, turned, unreadTexts, ...found } = takePicturesAndTables(whole, textTables, watermarks);
  const { flow, work, panels } = flowOf(found.work, panelEdges(seen), bullets);
  const isRecognised = content.kind === 'recognised';
  // Recognised words are placed unevenly.
  const [texts, tables] = isRecognised
    ? [flow, work.tables]
    : [withChordsKept(flow.map(withGapsKept), tools.nextId), work.tables.map(withGapsInCells)];
  const { bands: plain, pinned } = setInBands(
    texts,
    formulas,
    { ...work, tables, turned: turned.map(({ bbox }) => bbox) },
    panels,
  );
  // What was read in handwriting is no text.
  if (isRecognised && !paragraphsIn(plain.flatMap(({ blocks }) => blocks)).length)
    return layoutOfPicture(index, wholePicture(seen, tools));
  const pictures = [...work.pictures, ...pinned, ...turned, ...marks, ...comments, ...bullets.values()].map(({ bbox }) => bbox);
  const bands = withGrounds(plain, lostFills(work, shownInk({ bands: plain, frame }, pictures)));

  const { kept, lost } = lostDrawings(work, shownInk({ bands, frame }, pictures));
  // Turned text that a picture hides was left out.
  const overlays = [...kept, ...pinned, ...turned, ...marks, ...comments];
  return {
    index,
    width,
    height,
    bands: [...bands, ...fields.filter(isOverlong).map(field => singleBand(cutParagraph(field, () => true, tools.nextId)))],
    ...(isRecognised && { recognised: true }),
    ...(ground.length > 0 && { ground }),
    ...(overlays.length > 0 && { overlays }),
    ...(frame && { frame }),
    ...(lettersByShape > 0 && { lettersByShape }),
    ...(unreadTexts > 0 && { unreadTexts }),
    ...(lost > 0 && { lostDrawings: lost }),
  };
}

/** Such a value follows the page's text, a paragraph for each of its lines: in a cell it keeps a word processor busy for minutes. */
const isOverlong = (field: WordParagraph) => paragraphText(field).length > LONGEST_PLACED_VALUE;
