// Asks of a paragraph that has just been corrected whether it still looks right, before the correction counts.
import type { PDFDocument } from 'mupdf';
import { attempt } from '../../mupdf/attempt';
import { JOINS_WORDS } from '../../shared/text/softEnds';
import { area, intersect, type Rect } from '../base/geometry';
import type { EngineContext } from '../document/context';
import { amountsBehind } from '../paragraphs/amountsBehind';
import { clustersOf } from '../paragraphs/lineText';
import { dominantRun, type PageLine, type PageParagraph } from '../paragraphs/runs';
import { isDrawing } from './copying/dividedWords';
import type { TextEdit } from './layout/textEdit';
import { isSamePicture, lettersIn, PAGE_SIGHT, sheetOf, sightOf, type SeenLetter, type SeenWord, type Sight } from './sight';

/** Tells what is wrong. */
export class Objection extends Error {}

/** Fails with an objection. Call it inside the change, which is then taken back. */
export type Judge = (corrected: PDFDocument) => void;

/** In leadings: how far above and below the paragraph its new words may come to stand. */
const [ABOVE, BELOW] = [1, 3];
/** The part of a letter that another must cover. */
const COVERED = 0.35;
/** The widest gap in a row of cells: in text sizes, and in its narrowest gaps. */
const [CELL_GAP, CELL_TO_SPACE] = [2, 3];
/** In square points: a smaller letter may fall between the pixels. */
const LEAST_SEEN = 4;
/** In text sizes: letters that stand further apart have a gap between them. */
const LEAST_GAP = 0.1;
/** In points: baselines that lie closer to each other are those of one row. */
const SAME_ROW = 3;
/** The share of the paragraph's words that the page may show otherwise from the start, as where letters are spaced out. */
const MOST_MISREAD = 0.3;
/** Scripts whose words are parted by blanks, and whose letters stand beside each other. */
const PLAIN_SCRIPT = /^[\p{Script=Latin}\p{Script=Greek}\p{Script=Cyrillic}\P{L}]*$/u;

/** Whether a person has said where the text stands: it may lie on other text, so what doesn't look right is told, not refused. */
export const isArranged = ({ paragraph, width, alignment, leading }: TextEdit) =>
  paragraph?.boxTag !== undefined || [width, alignment, leading].some(asked => asked !== undefined);

/** Nothing for text that nobody sees; nor on a map or a plan, which takes too long to draw. */
export function secondLook(context: EngineContext, docId: string, index: number, edit: TextEdit): Judge | undefined {
  const { paragraph, typed, keepsLines: withGround } = edit;
  const { pdf, transaction } = context.get(docId);
  // A change among others isn't taken back alone.
  if (!paragraph || paragraph.invisible || transaction || isDrawing(pdf, index)) return undefined;
  const before = attempt(() => (withGround ? sightOf(pdf, index, { withGround }) : context.reading(docId, index, PAGE_SIGHT)));
  const around = before && surroundings(before, paragraph);
  if (!around || area(around) === 0) return undefined;
  const { scale } = before.picture;
  return corrected => {
    const after = attempt(() => sightOf(corrected, index, { bounds: around, scale, withGround, before }));
    const [old, now] = [before, after].map(sight => sight && { ...sight, letters: lettersIn(sight, around) });
    const objection = now && objectionTo(old!, now, paragraph, typed);
    if (objection) throw new Objection(objection);
  };
}

/** With the letters around the paragraph. */
type SightAround = Sight & { letters: SeenLetter[] };

/** As far along its lines as letters may go. */
function surroundings(page: Sight, { bbox: [left, top, right, bottom], leading, layoutToPage: [a, b] }: PageParagraph): Rect {
  const sheet = sheetOf(page.picture);
  const [above, below] = [ABOVE * leading, BELOW * leading];
  const isLevel = Math.abs(a) >= Math.abs(b);
  return intersect(
    sheet,
    isLevel ? [sheet[0], top - above, sheet[2], bottom + below] : [left - below, sheet[1], right + below, sheet[3]],
  );
}

/** `typed` is the paragraph's new text, as the editor sent it. */
function objectionTo(before: SightAround, after: SightAround, { lines }: PageParagraph, typed: string): string | undefined {
  const old = lines.map(({ text }) => text).join('\n');
  if (signsOf(old) !== signsOf(typed) && isSamePicture(after.picture, before.picture)) return 'nothing has changed';
  if (haveRunTogether(before.words, after.words, old, typed)) return 'words run together';
  const [pairs, oldPairs] = [after, before].map(({ letters }) => pairsOnEachOther(letters)) as [string[], string[]];
  // Where a cell's text has always run into the next one, other letters do so now.
  if (pairs.length > oldPairs.length && surplus(pairs, oldPairs).length > 0) return 'letters lie on each other';
  if (hiddenLetters(after) > hiddenLetters(before) || hasUnseenLetters(before, after)) return 'letters are hidden';
  return hasTornRow(lines, typed, after.words) ? 'a row is torn' : undefined;
}

const signsOf = (text: string) => text.normalize('NFKC').replace(/[^\p{L}\p{N}]/gu, '');
const wordsOf = (text: string) => text.split(/[\s\u200b]+/).filter(signsOf);

function haveRunTogether(before: SeenWord[], after: SeenWord[], old: string, typed: string): boolean {
  if (!PLAIN_SCRIPT.test(old + typed)) return false;
  const count = (words: SeenWord[]) => words.filter(({ text }) => signsOf(text)).length;
  // What the end of a line divided may have become one word.
  const divided = old.split('\n').filter(line => JOINS_WORDS.test(line.trimEnd())).length;
  const due = count(before) + wordsOf(typed).length - wordsOf(old).length - divided;
  if (count(after) >= due) return false;
  const seen = before.map(({ text }) => text);
  return surplus(wordsOf(old), seen).length <= MOST_MISREAD * wordsOf(old).length;
}

/** By what they read. The strikes of a letter that make it bold are alike. */
function pairsOnEachOther(letters: readonly SeenLetter[]): string[] {
  const sorted = letters.filter(({ text }) => signsOf(text) && PLAIN_SCRIPT.test(text)).sort((a, b) => a.body[0] - b.body[0]);
  return sorted.flatMap((letter, index) => {
    const pairs: string[] = [];
    for (let at = index + 1; at < sorted.length && sorted[at]!.body[0] < letter.body[2]; at++) {
      const other = sorted[at]!;
      const covered = area(intersect(letter.body, other.body)) / Math.min(area(letter.body), area(other.body));
      if (other.text !== letter.text && covered > COVERED) pairs.push([letter.text, other.text].sort().join(''));
    }
    return pairs;
  });
}

/** What one list has more of than another. */
function surplus(list: readonly string[], other: readonly string[]): string[] {
  const left = new Map<string, number>();
  for (const item of other) left.set(item, (left.get(item) ?? 0) + 1);
  return list.filter(item => {
    const count = left.get(item) ?? 0;
    left.set(item, count - 1);
    return count <= 0;
  });
}

function hiddenLetters({ letters, picture, ground }: SightAround): number {
  return ground ? letters.filter(({ text, body }) => signsOf(text) && isSamePicture(picture, ground, body)).length : 0;
}

/** Whether some have come to a place without any, and changed nothing there, as black ones on a black drawing. */
function hasUnseenLetters(before: SightAround, after: SightAround): boolean {
  const places = new Set(before.letters.map(({ body }) => body.join()));
  const moved = after.letters.filter(({ text, body }) => !places.has(body.join()) && signsOf(text) && area(body) > LEAST_SEEN);
  const isNewPlace = (body: Rect) => !before.letters.some(old => area(intersect(old.body, body)) > 0);
  return moved.some(({ body }) => isSamePicture(after.picture, before.picture, body) && isNewPlace(body));
}

/** The cells of a row, such as a dish and its price, must still stand in one line. */
function hasTornRow(lines: readonly PageLine[], typed: string, words: readonly SeenWord[]): boolean {
  const now = typed.split(/[\n\u2028]/);
  if (now.length !== lines.length) return false;
  const isInOneRow = ([first = '', ...others]: string[]) =>
    words.some(({ text, place }) => {
      if (!signsOf(text).includes(first)) return false;
      const row = words.flatMap(other => (Math.abs(other.place - place) < SAME_ROW ? signsOf(other.text) : [])).join('');
      return others.every(other => row.includes(other));
    });
  return now.some((line, index) => hasCells(lines[index]!) && !isInOneRow(wordsOf(line).map(signsOf)));
}

/** Such as a dish and its price. */
export function hasCells({ runs, rises }: PageLine): boolean {
  const letters = clustersOf(runs)
    .filter(({ text }) => text.trim())
    .sort((a, b) => a.start - b.start);
  if (amountsBehind(letters, dominantRun(runs), rises).length > 0) return true;
  const gaps = letters.slice(1).map(({ start, run }, index) => (start - letters[index]!.end) / run.userSize);
  const narrowest = Math.min(1, ...gaps.filter(gap => gap > LEAST_GAP));
  return gaps.some(gap => gap > Math.max(CELL_GAP, CELL_TO_SPACE * narrowest));
}
