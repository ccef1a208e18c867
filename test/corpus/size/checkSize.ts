// Makes a file smaller with "Balanced": it has the promised size, reads the same, and looks the same or nearly so.
import { strictEqual } from 'node:assert';
import { BALANCED } from '../../support/fixtures/sizeFixture';
import { Refusal, type FileTrial } from '../frame/FileTrial';
import { assertSamePixels, meanDifference } from '../frame/Picture';

const PAGES_COMPARED = 6;
const LONGEST_SIDE = 700;
/** Of 255. */
const NEARLY_THE_SAME = 4;

/** Within 1 %. A document's first change lengthens its table of objects, by more than that in a tiny file. */
const isNear = (length: number, expected: number) => Math.abs(length - expected) <= Math.max(expected / 100, 100);

export async function checkSize(trial: FileTrial): Promise<void> {
  const { docId, engine, info, report } = trial;
  await trial.attempt('reduce the size', async () => {
    const before = await trial.unchanged();
    const baselineSize = (await before.bytes()).length;
    const { kept, afterSize, replacements } = await trial.act('optimize.reduce', { docId, settings: BALANCED, baselineSize });
    report.measure('share saved', 1 - afterSize / baselineSize);
    if (kept) throw new Refusal('It is as small as it gets.');
    await engine.call('optimize.apply', { docId, settings: BALANCED, replacements });
    const after = await trial.save();
    const { length } = await after.bytes();
    if (!isNear(length, afterSize)) throw new Error(`${afterSize} bytes were promised, and ${length} saved.`);

    const replacedOn = new Set(replacements.flatMap(({ paths }) => paths.map(path => path.pageIndex)));
    const step = Math.ceil(info.pageCount / PAGES_COMPARED);
    for (let index = 0; index < info.pageCount; index += step) {
      strictEqual(await after.text(index), await before.text(index), `Page ${index + 1} reads otherwise.`);
      const [old, now] = await Promise.all([before.picture(index, LONGEST_SIDE), after.picture(index, LONGEST_SIDE)]);
      if (!replacedOn.has(index)) assertSamePixels(old, now, `Page ${index + 1} looks different`);
      else if (meanDifference(old, now) > NEARLY_THE_SAME) throw new Error(`The pictures of page ${index + 1} look different.`);
    }

    await engine.call('core.undo', { docId });
    const undone = await trial.save();
    assertSamePixels(await before.picture(0, LONGEST_SIDE), await undone.picture(0, LONGEST_SIDE), 'Undo left a difference');
    if (!isNear((await undone.bytes()).length, baselineSize)) throw new Error('Undo did not bring the size back.');
  });
}
