// Exports a page as a picture, which must look like poppler's, and two pages as a file that holds nothing of the others.
import { assertNothingLeft } from '../pages/absentPages';
import { assertSamePages } from '../pages/samePages';
import { Refusal, type FileTrial } from '../frame/FileTrial';
import { runReader } from '../frame/JudgedFile';
import { meanDifference, pictureOfPpm } from '../frame/Picture';

const DPI = 72;
/** Two programs smooth their edges differently, so the pictures are compared small, and small ones smaller still. */
const COMPARED_SIDE = 100;
const LEAST_SHRINKING = 3;
/** Of 255. */
const LOOKS_ALIKE = 12;

export async function checkExport(trial: FileTrial): Promise<void> {
  await trial.attempt('a page as a picture', () => checkPicture(trial));
  await trial.attempt('pages as a file', async () => {
    const { docId, info } = trial;
    const indexes = [...new Set([0, info.pageCount >> 1])];
    const { bytes } = await trial.act('export.extractPages', { docId, pageIds: indexes.map(index => info.pages[index]!.id) });
    const [made, file] = [await trial.judge(bytes), await trial.unchanged()];
    await assertSamePages(made, { file, indexes });
    await assertNothingLeft(made, file, indexes);
  });
}

async function checkPicture(trial: FileTrial): Promise<void> {
  const { id: pageId, ...page } = trial.info.pages[0]!;
  const { bytes, width, height } = await trial.act('export.renderPage', { docId: trial.docId, pageId, dpi: DPI, format: 'png' });
  if (Math.abs(width - page.width) > 1 || Math.abs(height - page.height) > 1)
    throw new Error(`The picture is ${width} × ${height}.`);
  const options = ['-f', '1', '-l', '1', '-cropbox', '-png', '-scale-to', String(Math.max(width, height))];
  const { output } = await runReader('pdftoppm', [...options, (await trial.unchanged()).path]);
  if (!output.length) throw new Refusal('poppler cannot draw the page.');
  const side = Math.min(COMPARED_SIDE, Math.ceil(Math.min(width, height) / LEAST_SHRINKING));
  const difference = meanDifference(await shrunk(trial, bytes, side), await shrunk(trial, output, side));
  trial.report.measure("difference from poppler's picture", difference);
  if (difference > LOOKS_ALIKE) throw new Error(`The picture differs from poppler's by ${difference.toFixed(1)} of 255.`);
}

async function shrunk(trial: FileTrial, png: ArrayBuffer | Uint8Array, side: number) {
  const size = `${side}x${side}!`;
  const { output } = await runReader('convert', [
    await trial.write(png, 'png'),
    '-strip',
    '-scale',
    size,
    '-depth',
    '8',
    'ppm:-',
  ]);
  return pictureOfPpm(output, side);
}
