// Stamps every page of a file, and takes the stamps off again.
import type { StampSpec } from '../../../src/shared/operations/pageStamps';
import type { Rect } from '../../../src/shared/pageSpaces';
import { indexesBetween } from '../../../src/shared/pages/pageRange';
import type { FileTrial } from '../frame/FileTrial';
import { assertSamePixels } from '../frame/Picture';
import { saveAndUndo } from '../frame/saveAndUndo';
import { assertSamePages, LONGEST_SIDE, pictureBefore } from './samePages';

/**
 * Puts a header on the pages and looks at the first and last of them, for its text, its place and
 * an unchanged picture around it. Then it lays a header, a watermark and a background over each
 * other, removes them all, and compares every page with the unchanged file.
 */
const margins = { left: 10, right: 10, top: 10, bottom: 10 };
const HEADER: StampSpec = { kind: 'header-footer', texts: { topLeft: 'Stamped{page}' }, font: 'Helvetica', size: 8, margins };
const WATERMARK: StampSpec = { kind: 'watermark', text: 'Draft مسودة', opacity: 0.3, rotation: 45 };
const BACKGROUND: StampSpec = { kind: 'background', color: [1, 1, 0.8] };

/** Where the header lies, with room for its number. */
const HEADER_BOX: Rect<'shown'> = [8, 8, 70, 20];

async function addHeader(trial: FileTrial): Promise<void> {
  const saved = await saveAndUndo(trial, () => trial.act('pages.stamp', { docId: trial.docId, spec: HEADER }));
  // A set, so that a file of one page is looked at once.
  for (const index of new Set([0, trial.info.pageCount - 1])) {
    const { width, height } = saved.pages[index]!;
    // On a page that is smaller than its margins, a header lies beside it.
    if (width < HEADER_BOX[2] || height < HEADER_BOX[3]) continue;
    const piece = (await saved.pieces(index)).find(({ text }) => text.includes(`Stamped${index + 1}`));
    // The text must begin at the left margin of 10 and 6 below the top margin, to within 0.5. An
    // origin of 10.3, 16.3 is about 0.42 away and passes; 10.4, 16.4 is about 0.57 away and fails.
    if (!piece || Math.hypot(piece.origin[0] - 10, piece.origin[1] - 16) > 0.5)
      throw new Error(`The header of page ${index + 1} is ${piece ? `at ${piece.origin.map(Math.round)}` : 'missing'}.`);
    const before = await pictureBefore(await trial.unchanged(), index);
    assertSamePixels(before, await saved.picture(index, LONGEST_SIDE), `Page ${index + 1} has changed`, {
      outside: [HEADER_BOX],
    });
  }
}

async function stampAndUnstamp(trial: FileTrial): Promise<void> {
  const { docId, info } = trial;
  for (const spec of [HEADER, WATERMARK, BACKGROUND]) await trial.act('pages.stamp', { docId, spec });
  // The result isn't needed, but the stamps then have to come off a document that has been saved
  // with them.
  await trial.save();
  await trial.engine.call('pages.removeStamps', { docId });
  const saved = await trial.save();
  await assertSamePages(saved, { file: await trial.unchanged(), indexes: indexesBetween(0, info.pageCount) });
  // Remains that draw nothing would pass the comparison of pages, so the name is looked for in the
  // file as well.
  if (await saved.holds('PellixStamp')) throw new Error('Something of a stamp is still in the file.');
}

export async function checkStamps(trial: FileTrial): Promise<void> {
  await trial.attempt('add a header', () => addHeader(trial));
  await trial.attempt('stamp and unstamp', () => stampAndUnstamp(trial));
}
