// Finds the notes at the foot of the pages, and the signs that refer to them. As Word's own footnotes they stay at the foot
// whatever is added above them, and stand in no sentence that goes on on the next page. Those that Word would number otherwise
// stay in the text: LibreOffice shows a sign of their own twice.
import type {
  Draft,
  Footnote,
  LayoutBand,
  PageLayout,
  Span,
  WordBlock,
  WordLine,
  WordParagraph,
  WordRun,
} from '../../../shared/word/pageLayout';
import { boxAround } from '../../base/boxes';
import { stretches } from '../../base/groups';
import { isNear, largest } from '../../base/numbers';
import { ENDS_SENTENCE } from '../../paragraphs/sentences';
import { isPlainText } from '../layout/paragraphs/lineMeasures';
import { runsBetween } from '../layout/paragraphs/runCuts';
import { blocksOf, isParagraph, noteParagraphsOf, paragraphsOf, withMarkerAsText } from '../measures/blocks';
import { isFigure, lineText, paragraphText, wordsIn } from '../measures/texts';

/** Of the size of the text above them. */
const LARGEST = 0.95;
/** Of the page: they end below it. */
const FOOT = 0.75;
/** In text sizes: what stands further below is the page's footer. */
export const FARTHEST = 1.5;
const NUMBER = /^\s*(\d{1,3})(?=[\s\p{L}\p{Pi}\p{Ps}"'])/u;
/** Fewer are the title of a list of works, whose numbers are raised in the text too. */
const LEAST_WORDS_ABOVE = 4;
/** As in "per km²", "3 ft²" and "R²", but not behind a word such as "so". */
const ENDS_IN_UNIT = /(?<!\p{L})([kcdm]?m|\p{Lu}|(?<=\d ?)\p{L}{2})$/u;

/** Changes the pages. `body` is the size of most text. */
export function takeFootnotes(pages: PageLayout[], body: number): void {
  const taken: Footnote[] = [];
  /** On which page the last of them ended. */
  let end = -1;
  function take(note: WordParagraph[], page: PageLayout, column: Span): boolean {
    const last = taken.at(-1);
    const at = pages.indexOf(page);
    if (!beginsNote(note[0]!)) {
      const goesOn = last !== undefined && at <= end + 1 && goesOnIn(last, note);
      if (goesOn) end = at;
      return goesOn;
    }
    const isNext = signOf(note[0]!)![1] === String(taken.length + 1);
    const footnote = isNext ? referredTo(page, note, column) : undefined;
    if (footnote) [end] = [at, taken.push(footnote)];
    return footnote !== undefined;
  }
  for (const page of pages) {
    for (const band of page.bands) {
      band.columns.forEach((column, index) => {
        const blocks = band.blocks.filter((_, at) => band.column[at] === index);
        const small = textAtFoot(blocks, page, body);
        if (!small[0]) return;
        const [left, , right] = boxAround([{ bbox: [column[0], 0, column[1], 0] }, ...small]);
        const notes = stretches(small, paragraph => !beginsNote(paragraph)).filter(note => take(note, page, [left, right]));
        const line = blocks[blocks.indexOf(small[0]) - 1];
        const isWhole = notes.flat().length === small.length && line && isParagraph(line) && line.rule;
        remove(band, new Set<WordBlock>([...notes.flat(), ...(isWhole ? [line] : [])]));
      });
    }
    page.bands = page.bands.filter(({ blocks }) => blocks.length);
    // The page's number and the like can't follow the notes in the text.
    const end = largest(noteParagraphsOf(page).map(({ bbox }) => bbox[3]));
    for (const block of blocksOf(page).filter(isParagraph)) if (end > 0 && block.bbox[1] >= end) block.side = true;
  }
}

const isPageNumber = (block: WordBlock) => isParagraph(block) && (block.side || isFigure(paragraphText(block)));

/** The paragraphs at the end of a column that are small or begin with a raised number. */
function textAtFoot(column: WordBlock[], page: PageLayout, body: number): WordParagraph[] {
  const blocks = column.filter(block => !isPageNumber(block));
  const isLikeNote = (block: WordBlock): block is WordParagraph =>
    isParagraph(block) &&
    isPlainText(block) &&
    !block.onPicture &&
    (block.size <= LARGEST * body || (beginsNote(block) && block.lines[0]!.runs[0]!.script === 'super'));
  const atEnd = blocks.slice(blocks.findLastIndex(block => !isLikeNote(block)) + 1).filter(isLikeNote);
  const isClose = ({ bbox, size }: WordParagraph, above: WordParagraph[]) => bbox[1] - above.at(-1)!.bbox[3] <= FARTHEST * size;
  const parts = stretches(atEnd, isClose);
  const small = parts.findLast(part => part.some(beginsNote)) ?? parts[0] ?? [];
  if (!small[0] || small.at(-1)!.bbox[3] < FOOT * page.height) return [];
  const above = blocks.slice(0, blocks.indexOf(small[0])).findLast(block => !isParagraph(block) || !block.rule);
  const isShort = above && isParagraph(above) && above.lines.length === 1 && wordsIn(above) < LEAST_WORDS_ABOVE;
  const isTitle = isShort && !ENDS_SENTENCE.test(paragraphText(above));
  return isTitle ? [] : small;
}

/** Of a long note, the rest stands at the foot of the next column or page. */
function goesOnIn({ paragraphs }: Footnote, rest: WordParagraph[]): boolean {
  const last = paragraphs.at(-1)!;
  const goesOn = !ENDS_SENTENCE.test(lineText(last.lines.at(-1)!)) && isNear(last.size, rest[0]!.size, 0.1);
  if (goesOn) paragraphs.push(...rest);
  return goesOn;
}

const signOf = (paragraph: WordParagraph) => NUMBER.exec(lineText(withMarkerAsText(paragraph).lines[0]!));
const beginsNote = (paragraph: WordParagraph) => signOf(paragraph) !== null;

/** With its number marked on both sides. Nothing when the page's text doesn't refer to it. */
function referredTo(page: PageLayout, note: WordParagraph[], column: Span): Footnote | undefined {
  const [found, sign = ''] = signOf(note[0]!)!;
  const footnote: Footnote = { sign, paragraphs: [], column };
  if (!paragraphsOf(page).some(paragraph => !note.includes(paragraph) && markSign(paragraph, footnote))) return undefined;
  const first = withMarkerAsText(note[0]!);
  const [line, ...later] = first.lines as [WordLine, ...WordLine[]];
  const runs = marked(line, found.length - sign.length, found.length, footnote);
  footnote.paragraphs = [{ ...first, lines: [{ ...line, runs }, ...later] }, ...note.slice(1)];
  return footnote;
}

function markSign(paragraph: Draft<WordParagraph>, footnote: Footnote): boolean {
  for (const [index, line] of paragraph.lines.entries()) {
    const runs = withSign(line, footnote);
    if (!runs) continue;
    paragraph.lines = paragraph.lines.with(index, { ...line, runs });
    return true;
  }
  return false;
}

function withSign(line: WordLine, footnote: Footnote): WordRun[] | undefined {
  let offset = 0;
  for (const { text, script, footnote: known } of line.runs) {
    const at = script === 'super' && !known ? text.split(/(\d+)/) : [];
    const index = at.indexOf(footnote.sign);
    const from = offset + at.slice(0, index).join('').length;
    const isBracketed = /\[$/.test(at[index - 1] ?? '');
    if (index >= 0 && !isBracketed && !(/^[23]$/.test(footnote.sign) && ENDS_IN_UNIT.test(lineText(line).slice(0, from)))) {
      return marked(line, from, from + footnote.sign.length, footnote);
    }
    offset += text.length;
  }
  return undefined;
}

function marked(line: WordLine, from: number, to: number, footnote: Footnote): WordRun[] {
  const sign = { ...runsBetween(line, from, to)[0]!, text: footnote.sign, footnote };
  return [...runsBetween(line, 0, from), sign, ...runsBetween(line, to, Infinity)];
}

function remove(band: LayoutBand, gone: ReadonlySet<WordBlock>): void {
  band.column = band.column.filter((_, index) => !gone.has(band.blocks[index]!));
  band.blocks = band.blocks.filter(block => !gone.has(block));
}
