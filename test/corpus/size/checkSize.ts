// Makes a file smaller with "Balanced": it has the promised size, reads the same, and looks the same or nearly so.
import { BALANCED } from '../../support/fixtures/sizeFixture';
import { assertEqual, measureOf } from '../frame/comparing';
import { Refusal, type FileTrial } from '../frame/FileTrial';
import { assertSamePixels, looksAlike } from '../frame/Picture';
import { saveAndUndo } from '../frame/saveAndUndo';

/**
 * Has the engine work out replacements and a promised size, applies them, and holds the result
 * against an unchanged save. That save gives both the baseline size and the pictures to compare
 * with. Pages on which something was replaced need only look alike, while the others are compared
 * pixel by pixel with a tolerance.
 */
const PAGES_COMPARED = 6;
const LONGEST_SIDE = 700;
/** Of 255. */
const NEARLY_THE_SAME = 4;
/** Of 255: a letter whose place is rounded is smoothed otherwise at its edges. */
const EDGES = 80;

export async function checkSize(trial: FileTrial): Promise<void> {
  const { docId, engine, info, report } = trial;
  await trial.attempt('reduce the size', async () => {
    const before = await trial.unchanged();
    const baselineSize = (await before.bytes()).length;
    const { kept, afterSize, replacements } = await trial.act('optimize.reduce', { docId, settings: BALANCED, baselineSize });
    // Measured before the refusal below, so it is recorded for those files too. From 1000 bytes to
    // 600 the share is 0.4.
    report.measure('share saved', 1 - afterSize / baselineSize);
    if (kept) throw new Refusal('It is as small as it gets.');
    const after = await saveAndUndo(trial, () => engine.call('optimize.apply', { docId, settings: BALANCED, replacements }));
    const { length } = await after.bytes();
    report.measure('bytes beside the promised size', Math.abs(length - afterSize));
    // Allows one percent of the promise either way: 2,000 bytes for a promise of 200,000.
    if (Math.abs(length - afterSize) > afterSize / 100) throw new Error(`${afterSize} bytes were promised, and ${length} saved.`);

    assertEqual(await after.facts(), await before.facts(), 'pdf.js reads another document');
    const replacedOn = new Set(replacements.flatMap(({ paths }) => paths.map(path => path.pageIndex)));
    // Spreads at most six pages over the document. Twenty pages give a step of 4 and the indexes
    // 0, 4, 8, 12 and 16; up to six pages give a step of 1.
    const step = Math.ceil(info.pageCount / PAGES_COMPARED);
    for (let index = 0; index < info.pageCount; index += step) {
      const [old, now] = await Promise.all([measureOf(before.picture(index, LONGEST_SIDE)), after.picture(index, LONGEST_SIDE)]);
      if (!replacedOn.has(index)) assertSamePixels(old, now, `Page ${index + 1} looks different`, { tolerance: EDGES });
      else if (!looksAlike(old, now, NEARLY_THE_SAME)) throw new Error(`The pictures of page ${index + 1} look different.`);
    }
  });
}
