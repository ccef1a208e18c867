// Writes text in every script into new boxes and into those of the file, and reads it back with poppler and pdf.js.
import assert from 'node:assert/strict';
import { LINE_HEIGHT } from '../../../src/shared/boxText';
import type { AnnotationSummary } from '../../../src/shared/operations/annots';
import type { Rect } from '../../../src/shared/pageSpaces';
import { EVERY_SCRIPT, lettersOf } from '../../support/fixtures/everyScript';
import type { FileTrial } from '../frame/FileTrial';
import { changedPixels } from '../frame/Picture';

const SIZE = 10;
const WIDTH = 170;
const ROW = 24;
/** Of a box in which the long text wraps. */
const LONG_ROWS = 5;
const FOREIGN_TRIED = 3;
/** Ink so near to a box's edge was cut off by it. */
const EDGE = 0.7;

/**
 * What the checks need of a box after all boxes have been saved together.
 */
interface Written {
  why: string;
  text: string;
  rect: Rect<'shown'>;
}

export async function writeEveryScript(trial: FileTrial, items: AnnotationSummary[]): Promise<void> {
  const { docId } = trial;
  const { id: pageId, width, height } = trial.info.pages[0]!;
  const texts = Object.entries(EVERY_SCRIPT);
  // Each text moves down by one `ROW`, however tall its box, and `LONG_ROWS` are added once for
  // the room below. On a smaller page the file's own boxes aren't tried either.
  if (width < WIDTH + 20 || height < (texts.length + LONG_ROWS) * ROW) return;

  await trial.attempt('write every script', async () => {
    const before = await (await trial.unchanged()).picture(0);
    const written: Written[] = [];
    for (const [row, [why, text]] of texts.entries()) {
      const isLong = text.length > 40;
      const rows = isLong ? LONG_ROWS : 1;
      // The box is as high as its lines, plus half the font size and 4 points. It has to fit
      // closely, or text that needs more room would not reach an edge.
      const rect: Rect<'shown'> = [
        10,
        10 + ROW * row,
        10 + WIDTH,
        10 + ROW * row + Math.ceil((rows * LINE_HEIGHT + 0.5) * SIZE + 4),
      ];
      const spec = {
        type: 'FreeText',
        intent: 'FreeTextTypeWriter',
        borderWidth: 0,
        fontSize: SIZE,
        contents: text,
        rect,
      } as const;
      await trial.engine.call('annots.create', { docId, pageId, spec });
      written.push({ why, text, rect });
    }
    const saved = await trial.save();
    const made = await saved.picture(0);
    for (const {
      why,
      rect: [left, top, right, bottom],
    } of written) {
      // Thin strips along the top, the bottom and the right. The box has no border, so a pixel
      // that changes in one of them is ink of the text.
      const edges: Rect<'shown'>[] = [
        [left, top, right, top + EDGE],
        [left, bottom - EDGE, right, bottom],
        [right - EDGE, top, right, bottom],
      ];
      const cut = edges.some(inside => changedPixels(before, made, { inside, tolerance: 80 }).count > 0);
      assert(!cut, `The text with ${why} is cut off at its box's edge`);
    }
    // Words are joined without spaces because only letters are counted. Readers may then split or
    // order words differently, as with scripts that run from right to left.
    const theirs = (await saved.words(0)).map(word => word.text).join('');
    for (const { why, text } of written) assertHolds(theirs, text, `poppler misses letters of the text with ${why}`);

    const { kept } = await trial.act('annots.flatten', { docId, scope: 'comments' });
    // Once flattened, the text is part of the page's content, where pdf.js reads it.
    const flattened = await trial.save();
    // What a film or a coloured field would hide stays a comment, and only poppler reads that with the page.
    const staying = kept.length ? (await flattened.words(0)).map(word => word.text).join('') : '';
    // The words from poppler are added only if something was kept. Otherwise they would hide
    // letters that pdf.js misses.
    const read = (await flattened.text(0)) + staying;
    for (const { why, text } of written) assertHolds(read, text, `pdf.js misses letters of the text with ${why}`);
  });

  const foreign = items.filter(({ type, locked, hidden }) => type === 'FreeText' && !locked && !hidden).slice(0, FOREIGN_TRIED);
  if (foreign.length === 0) return;
  await trial.attempt("write every script into the file's own boxes", async () => {
    for (const { id, pageId: place, pageIndex, bounds } of foreign) {
      for (const [why, text] of texts) {
        const [left, top] = bounds;
        // The box keeps its top left corner but gets a known size, so that a small box of the file
        // has room for the texts too.
        const patch = { contents: text, fontSize: SIZE, rect: [left, top, left + WIDTH, top + 80] as Rect<'shown'> };
        await trial.engine.call('annots.update', { docId, pageId: place, id, patch });
        // Each text replaces the one before it in the same box, so the file has to be saved and
        // read before the next update.
        const words = await (await trial.save()).words(pageIndex);
        assertHolds(words.map(word => word.text).join(''), text, `poppler misses letters of the text with ${why}`);
      }
    }
  });
}

/**
 * Letters found count up and letters wanted count down, so a negative count is a missing letter.
 * For "abca", the text "aab" leaves a at 0, b at 0 and c at 1 and passes, while "bb" leaves b at
 * -1 and fails. Other text on the page does no harm, and order is not checked.
 */
function assertHolds(all: string, text: string, complaint: string): void {
  const counts = new Map<string, number>();
  for (const letter of lettersOf(all)) counts.set(letter, (counts.get(letter) ?? 0) + 1);
  for (const letter of lettersOf(text)) counts.set(letter, (counts.get(letter) ?? 0) - 1);
  const missing = [...counts].filter(([, count]) => count < 0).map(([letter]) => letter);
  assert.equal(missing.join(''), '', complaint);
}
