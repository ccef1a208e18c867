// Redacts a word and an area on some pages of a file, sanitises it, and lets other readers say what is gone and what has stayed.
import type { PageInfo } from '../../../src/shared/documents';
import type { RedactionOptions } from '../../../src/shared/operations/redact';
import { SANITIZE_KEYS, type SanitizeOptions } from '../../../src/shared/sanitizeKinds';
import { measureOf } from '../frame/comparing';
import type { FileTrial } from '../frame/FileTrial';
import type { JudgedFile } from '../frame/JudgedFile';
import { assertSamePixels } from '../frame/Picture';
import { blackOut } from './blackOut';
import { chooseTargets, type Target } from './chooseTargets';
import {
  annotationBoxes,
  assertAreaEmpty,
  assertGone,
  assertLinksAndTagsStay,
  assertNotGrown,
  assertSameOutside,
} from './judgeRedaction';

/** Without black boxes, which would hide from the judges what is left under them. */
const OPTIONS: RedactionOptions = { blackBoxes: false, images: 'pixels', lineArt: 'covered', removeAnnotations: true };
/**
 * Built from the list of keys, so a kind added there is switched on here too.
 */
const EVERYTHING: SanitizeOptions = Object.fromEntries(SANITIZE_KEYS.map(key => [key, true]));
/** Those that change nothing that a page shows. */
const UNSEEN: SanitizeOptions = { ...EVERYTHING, annotations: false, links: false };
/**
 * Small, since the picture drawn at this size is compared with nothing.
 */
const THUMBNAIL_SIDE = 100;

/**
 * Four trials of one file, whose judges all set what was saved against `trial.unchanged()`.
 * Erasing takes the first page only.
 */
export async function checkRedaction(trial: FileTrial): Promise<void> {
  const {
    original,
    info: { pages },
  } = trial;
  // The first, middle and last page; the set drops repeats. Of ten pages these are indexes 0, 5
  // and 9, of two pages 0 and 1, of a single page just 0. At least one page must exist.
  const chosen = [...new Set([pages[0]!, pages[pages.length >> 1]!, pages.at(-1)!])];
  await trial.attempt('redact, undo, redact and sanitise', () => redact(trial, original, chosen));
  await trial.attempt('black boxes over ink', () => blackOut(trial, chosen));
  await trial.attempt('erase', () => erase(trial, original, pages[0]!));
  await trial.attempt('sanitise', () => sanitise(trial, original, chosen));
}

/** Asked last, so that qpdf and pdf.js have had their say. */
async function assertDrawable(original: JudgedFile, { index }: PageInfo): Promise<void> {
  // The result is dropped: all that counts is whether drawing the page as it was opened fails.
  await measureOf(original.picture(index, THUMBNAIL_SIDE));
}

/**
 * Marks all pages first and applies once. Two savings are then judged: the redacted one for what
 * must stay, the sanitised one for what must be gone.
 */
async function redact(trial: FileTrial, original: JudgedFile, pages: PageInfo[]): Promise<void> {
  const { docId, report, file } = trial;
  const targets: Target[] = [];
  for (const page of pages) targets.push(await chooseTargets(trial, page));
  for (const { page, area, hits } of targets) {
    await trial.act('redact.markAreas', { docId, pageId: page.id, rects: [area] });
    if (hits.length) await trial.act('redact.markHits', { docId, hits });
  }
  // Marks lie on the ink of recognised words, not where their unseen letters were found.
  const marks = await trial.act('redact.marks', { docId });
  // This lengthens the array that the target itself holds, so the judges below also excuse what
  // lies under the real marks.
  for (const { page, boxes } of targets) boxes.push(...marks.filter(mark => mark.pageId === page.id).map(mark => mark.rect));
  await trial.act('redact.apply', { docId, options: OPTIONS });
  // Nothing is marked again between the two runs, so the second relies on the undo to bring the
  // marks back. Only its warnings are used.
  await trial.engine.call('core.undo', { docId });
  const { residuals, unseenCopies } = await trial.engine.call('redact.apply', { docId, options: OPTIONS });
  for (const { pageIndex, source, text } of residuals)
    console.log(`WARNS   ${file.name}, page ${pageIndex + 1}, ${source}: ${text}`);
  for (const index of unseenCopies) console.log(`WARNS   ${file.name}, page ${index + 1}, out of sight`);

  // Saved before sanitising, which with every kind switched on takes links and annotations too,
  // and these are compared below.
  const [before, after] = [await trial.unchanged(), await trial.save()];
  await assertNotGrown(before, after, report, file.name);
  await trial.act('security.sanitize', { docId, options: EVERYTHING });
  const sanitised = await trial.save();
  // Asked of the open document, which has been sanitised by then. The judges count pages from
  // zero, the engine wants an id.
  const isTold = async (index: number) =>
    Boolean(await trial.act('core.hiddenWords', { docId, pageId: trial.info.pages[index]!.id }));
  for (const target of targets) {
    // An unseen copy on any page excuses all targets from the search for their word, a residual
    // only the target on its own page.
    const warns = unseenCopies.length > 0 || residuals.some(({ pageIndex }) => pageIndex === target.page.index);
    report.measure('pages that warn', warns);
    await assertLinksAndTagsStay(before, after, target);
    if (!warns) await assertGone(before, sanitised, target, report, isTold);
  }
  // A loop of its own, so that a page that cannot be drawn doesn't keep the other targets from the
  // checks above.
  for (const target of targets) {
    await assertDrawable(original, target.page);
    await assertSameOutside(before, after, target);
    await assertAreaEmpty(after, target);
  }
}

async function erase(trial: FileTrial, original: JudgedFile, page: PageInfo): Promise<void> {
  const target = await chooseTargets(trial, page);
  await trial.act('erase.area', { docId: trial.docId, pageId: page.id, rect: target.area, scope: 'page' });
  const after = await trial.save();
  await assertDrawable(original, page);
  // The word is chosen but not erased here, so its boxes are left out and its letters must stay,
  // unless the area touches them.
  await assertSameOutside(await trial.unchanged(), after, { ...target, boxes: [target.area] });
  await assertAreaEmpty(after, target, await annotationBoxes(after, page.index, 'Widget')); // fields are never erased
}

async function sanitise(trial: FileTrial, original: JudgedFile, pages: PageInfo[]): Promise<void> {
  const { docId } = trial;
  const found = await trial.act('security.sanitizeScan', { docId, options: UNSEEN });
  const { counts } = await trial.act('security.sanitize', { docId, options: UNSEEN });
  const left = await trial.act('security.sanitizeScan', { docId, options: UNSEEN });
  // What was found must equal what was removed, and a second scan must find nothing: 3 found and 2
  // removed fails even if none are left. Kinds that are switched off are compared too.
  const wrong = SANITIZE_KEYS.find(key => found[key] !== counts[key] || left[key] > 0);
  if (wrong) throw new Error(`Of ${wrong}, ${found[wrong]} were found, ${counts[wrong]} removed, and ${left[wrong]} are left.`);
  const [before, after] = [await trial.unchanged(), await trial.save()];
  // The icon of an attached file goes with it.
  const look = counts.embeddedFiles ? ['-hide-annotations'] : [];
  for (const page of pages) {
    const { index } = page;
    await assertDrawable(original, page);
    // Both are drawn with the same options, and no boxes or tolerance are handed on, unlike after
    // a redaction: nothing on the page was meant to change.
    const pictures = [await before.picture(index, undefined, look), await after.picture(index, undefined, look)] as const;
    assertSamePixels(...pictures, `Page ${index + 1} has changed`);
  }
}
