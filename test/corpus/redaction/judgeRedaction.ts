// What must be true of a redacted file, asked of poppler, pdf.js and qpdf.
import { expand, transformRect, type Matrix, type Rect } from '../../../src/engine/base/geometry';
import { insideRect } from '../../../src/engine/base/quads';
import { intersects } from '../../../src/engine/redaction/areas';
import { holdsText } from '../../support/holdsText';
import { atSomeSize } from '../frame/comparing';
import { Unjudged } from '../frame/FileTrial';
import type { JudgedFile, Word } from '../frame/JudgedFile';
import { assertSamePixels } from '../frame/Picture';
import type { Report } from '../frame/Report';
import type { Target } from './chooseTargets';

const CONTENT_ONLY = ['-hide-annotations'];
/** In points: ink reaches beyond the box of its glyph, and a JPEG's blocks beyond the blanked pixels. */
const OVERHANG = 3;
/** A JPEG that is packed again changes a little everywhere. */
const REPACKING = 48;
const STRAY_PIXELS = 4;
const MOST_GROWTH = 1.05;
/** What the smallest files need for a few objects more. */
const SPARE_BYTES = 1000;
/**
 * A tall bracket runs through like a line. Where a font tells nothing, poppler takes its blanks for control characters, and places them
 * by a box that is as wrong.
 */
export const TELLING = /[^\p{C}\p{Ps}\p{Pe}]/u;
const SHOWS_TEXT = /\bBT\b[^]*[)>\]]\s*T[jJ]\b/;
const DESCRIPTIONS = /\/(ActualText|Alt|E) ?(\(.*\)|<\w*>)/g;

type Changed = Pick<Target, 'page' | 'boxes' | 'touchedGlyphs'>;

export async function assertSameOutside(before: JudgedFile, after: JudgedFile, target: Changed): Promise<void> {
  const { index } = target.page;
  const watermarks = await annotationBoxes(before, index, 'Watermark');
  // Redaction leaves of digital signatures only their look, as content.
  const hasOverlays = watermarks.length > 0 || (await annotationBoxes(before, index, 'Sig')).length > 0;
  const isMarked = (place: Rect) => target.boxes.some(box => intersects(box, place));
  // Fields and comments go whole; headers that lie over the page as a watermark don't.
  const removed = (await annotationBoxes(before, index)).filter(
    annotation => !watermarks.some(box => String(box) === String(annotation)) && isMarked(annotation),
  );
  // The engine doesn't read a watermark's letters. Those that a mark touches go whole too.
  const inWatermarks = watermarks.length ? (await before.words(index)).map(word => word.box).filter(isMarked) : [];
  const outside = [...target.boxes, ...target.touchedGlyphs, ...inWatermarks, ...(hasOverlays ? removed : [])].map(box =>
    expand(box, OVERHANG),
  );
  const shown = hasOverlays ? [] : CONTENT_ONLY;
  async function compareAt(size: number, maySlip: boolean): Promise<void> {
    const pictures = [await before.picture(index, size, shown), await after.picture(index, size, shown)] as const;
    assertSamePixels(
      ...pictures,
      `Page ${index + 1} has changed outside the marks`,
      { outside, tolerance: REPACKING, maySlip },
      STRAY_PIXELS,
    );
  }
  await atSomeSize(compareAt);
  // poppler also reads their words.
  await assertLettersStay(before, after, index, [...outside, ...removed]);
}

/** Invisible ones too, such as those of a scan. As a heap of letters, since a gap changes how poppler joins them to words. */
async function assertLettersStay(before: JudgedFile, after: JudgedFile, index: number, marked: Rect[]): Promise<void> {
  // A field's text may run on unseen beyond its box. pdf.js reads only the page's own.
  const text = await before.text(index).catch(() => Promise.reject(new Unjudged('pdf.js cannot read the page as it was.')));
  const ofPage = new Set(text.split(/\s+/));
  const untouched = (await before.words(index)).filter(
    word => ofPage.has(word.text) && !marked.some(box => intersects(box, word.box)),
  );
  const left = letterCounts(await after.words(index));
  const lost = [...letterCounts(untouched)].filter(([letter, count]) => (left.get(letter) ?? 0) < count);
  if (lost.length)
    throw new Error(`Page ${index + 1} has lost letters outside the marks: ${lost.map(([letter]) => letter).join('')}`);
}

function letterCounts(words: Word[]): Map<string, number> {
  const counts = new Map<string, number>();
  for (const { text } of words) for (const letter of text) counts.set(letter, (counts.get(letter) ?? 0) + 1);
  return counts;
}

export async function assertLinksAndTagsStay(before: JudgedFile, after: JudgedFile, target: Target): Promise<void> {
  const { index } = target.page;
  const [linksBefore, linksAfter] = [await annotationBoxes(before, index, 'Link'), await annotationBoxes(after, index, 'Link')];
  const untouched = linksBefore.filter(link => !target.boxes.some(box => intersects(expand(box, 1), link)));
  if (linksAfter.length < untouched.length) throw new Error(`Page ${index + 1} has lost links outside the marks.`);
  if ((await tagCount(after, index)) < (await tagCount(before, index))) throw new Error(`Page ${index + 1} has lost tags.`);
}

/** `spared` are the boxes of what is meant to stay. */
export async function assertAreaEmpty(after: JudgedFile, target: Target, spared: Rect[] = []): Promise<void> {
  const { index } = target.page;
  await assertFlat(after, target);
  for (const { text, box } of (await after.words(index)).filter(word => TELLING.test(word.text))) {
    const centre: [number, number] = [(box[0] + box[2]) / 2, (box[1] + box[3]) / 2];
    const isInside = insideRect(centre, expand(target.area, -OVERHANG)) && box[0] > target.area[0] && box[2] < target.area[2];
    if (isInside && !spared.some(rect => insideRect(centre, rect)))
      throw new Error(`On page ${index + 1}, poppler still reads "${text}" in the area.`);
  }
}

export function annotationBoxes(file: JudgedFile, index: number, kind?: string): Promise<Rect[]> {
  return file.ask(async document => {
    const page = await document.getPage(index + 1);
    const viewport = page.getViewport({ scale: 1 });
    const annotations = (await page.getAnnotations()).filter(
      ({ subtype, fieldType, rect }) => rect && (!kind || [subtype, fieldType].includes(kind)),
    );
    return annotations.map(({ rect }) => transformRect(rect, viewport.transform as Matrix));
  });
}

/** Of the marked content that the structure tree reaches. */
function tagCount(file: JudgedFile, index: number): Promise<number> {
  return file.ask(async document => {
    const tree = await (await document.getPage(index + 1)).getStructTree();
    return JSON.stringify(tree).split('"type":"content"').length;
  });
}

/** Where pictures lay in the area, nothing of them shows. */
async function assertFlat(after: JudgedFile, { page, area, pictures }: Target): Promise<void> {
  if (!pictures.length) return;
  const { rgb, width, scale } = await after.picture(page.index, undefined, CONTENT_ONLY);
  const [left, top, right, bottom] = expand(area, -OVERHANG).map(edge => Math.round(edge * scale)) as Rect;
  let edges = 0;
  for (let y = top; y < bottom; y++) {
    for (let x = left; x < right; x++) {
      const at = 3 * (y * width + x) + 1;
      const differs = (other: number) => Math.abs(rgb[at]! - rgb[other]!) > REPACKING;
      // Lines and boxes that run through the area stay. They have few corners, and pictures many.
      const isEdge = differs(at + 3) && differs(at + 3 * width);
      if (isEdge && pictures.some(box => insideRect([x / scale, y / scale], box))) edges++;
    }
  }
  if (edges > (right - left + bottom - top) / 2)
    throw new Error(`Page ${page.index + 1} is not flat in the area: ${edges} corners.`);
}

export async function assertNotGrown(before: JudgedFile, after: JudgedFile, report: Report, name: string): Promise<void> {
  const [sizeBefore, sizeAfter] = [(await before.bytes()).length, (await after.bytes()).length];
  const hasNewPictures = /\/PellixRedacted\d+ \d+ 0 R/.test((await after.unpacked()).toString('latin1'));
  report.measure(`growth of files ${hasNewPictures ? 'with' : 'without'} changed pictures or forms`, sizeAfter / sizeBefore);
  if (hasNewPictures && sizeAfter > 1.5 * sizeBefore) console.log(`GREW    ${name}: from ${sizeBefore} to ${sizeAfter} bytes`);
  if (!hasNewPictures && sizeAfter > sizeBefore * MOST_GROWTH + SPARE_BYTES) {
    throw new Error(`The file has grown from ${sizeBefore} to ${sizeAfter} bytes.`);
  }
}

/** `isTold` answers whether the program says of a page that it shows words which no search finds. */
export async function assertGone(
  before: JudgedFile,
  after: JudgedFile,
  target: Target,
  report: Report,
  isTold: (index: number) => Promise<boolean>,
): Promise<void> {
  const { page, word, hits, isOnlyHere } = target;
  if (!word || !hits.length) return;
  if ((await after.text(page.index)).includes(word)) throw new Error(`pdf.js still reads "${word}" on page ${page.index + 1}.`);
  report.measure('words that stood on one page only, and are sought in the whole file', isOnlyHere);
  if (!isOnlyHere) return;
  const holding = (await after.texts()).findIndex(text => text.includes(word));
  if (holding >= 0 && (await isTold(holding))) return;
  if (holding >= 0) throw new Error(`Page ${holding + 1} still holds "${word}" of page ${page.index + 1}, out of sight.`);
  if (!(await after.holds(word))) return;
  // A word in a bookmark, a name, a field or a font is under no mark. That excuses no copy in a page or a description.
  const [had, has] = [await placesOf(before, word), await placesOf(after, word)];
  if (has.inContent || !had.elsewhere) throw new Error(`The saved file still holds "${word}" of page ${page.index + 1}.`);
}

/** Whether the word stands in content and its descriptions, and whether in anything else. */
async function placesOf(file: JudgedFile, word: string): Promise<{ inContent: boolean; elsewhere: boolean }> {
  const objects = (await file.unpacked()).toString('latin1').split('\nendobj\n');
  // Object streams hold once more what qpdf has unpacked from them.
  const holding = objects.filter(object => !object.includes('/Type /ObjStm') && holdsText(object, word));
  const isContent = (object: string) => SHOWS_TEXT.test(object) || holdsText(object.match(DESCRIPTIONS)?.join() ?? '', word);
  return { inContent: holding.some(isContent), elsewhere: !holding.every(isContent) };
}
