// Exports a page as a picture, which must look like poppler's, and two pages as a file that holds nothing of the others.
import { assertEqual } from '../frame/comparing';
import { Unjudged, type FileTrial } from '../frame/FileTrial';
import { runReader } from '../frame/JudgedFile';
import { looksAlike, meanDifference, pictureOfPpm, type Picture } from '../frame/Picture';
import { assertNothingLeft } from '../pages/absentPages';
import { assertSamePages } from '../pages/samePages';

/**
 * At this density one pixel is one point, so the picture's width and height can be held against
 * the page's own without converting.
 */
const DPI = 72;
/** Two programs smooth their edges differently, so the pictures are compared small, and small ones smaller still. */
const COMPARED_SIDE = 100;
const LEAST_SHRINKING = 3;
/** Of 255. */
const LOOKS_ALIKE = 12;
const AS_IN_THE_WINDOW = 0.1;

export async function checkExport(trial: FileTrial): Promise<void> {
  await trial.attempt('a page as a picture', () => checkPicture(trial));
  await trial.attempt('pages as a file', async () => {
    const { docId, info } = trial;
    // The set drops a repeated index: a file of one page gives only 0, one of five pages gives 0
    // and 2.
    const indexes = [...new Set([0, info.pageCount >> 1])];
    const { bytes } = await trial.act('export.extractPages', { docId, pageIds: indexes.map(index => info.pages[index]!.id) });
    const [made, file] = [await trial.judge(bytes), await trial.unchanged()];
    assertEqual(made.pages.length, indexes.length, 'The page count differs');
    await assertSamePages(made, { file, indexes });
    await assertNothingLeft(made, file, indexes);
  });
}

async function checkPicture(trial: FileTrial): Promise<void> {
  const { id: pageId, ...page } = trial.info.pages[0]!;
  const { bytes, width, height } = await trial.act('export.renderPage', { docId: trial.docId, pageId, dpi: DPI, format: 'png' });
  // One pixel either way is allowed, since a page's size may be a fraction and a picture's can't.
  if (Math.abs(width - page.width) > 1 || Math.abs(height - page.height) > 1)
    throw new Error(`The picture is ${width} × ${height}.`);
  // Without a name for its output, pdftoppm writes the picture to stdout. It fits the longer side
  // to ours and derives the other.
  const options = ['-f', '1', '-l', '1', '-cropbox', '-png', '-scale-to', String(Math.max(width, height))];
  const { output } = await runReader('pdftoppm', [...options, (await trial.unchanged()).path]);
  if (!output.length) throw new Unjudged('poppler cannot draw the page.');
  // A page of 90 × 120 is compared at 30 × 30; once the shorter side exceeds 297 pixels, the limit
  // of 100 holds.
  const side = Math.min(COMPARED_SIDE, Math.ceil(Math.min(width, height) / LEAST_SHRINKING));
  const [ours, theirs] = [await shrunk(trial, bytes, side), await shrunk(trial, output, side)];
  const difference = meanDifference(ours, theirs);
  trial.report.measure("difference from poppler's picture", difference);
  if (looksAlike(theirs, ours, LOOKS_ALIKE)) return;
  // Only a small mean difference gets this second chance, and only then is the page drawn again. A
  // larger one fails even if the window shows the same.
  if (difference <= LOOKS_ALIKE && meanDifference(ours, await asInTheWindow(trial, side)) <= AS_IN_THE_WINDOW)
    throw new Unjudged('The picture shows the page as our window does, which poppler draws otherwise.');
  throw new Error(`The picture differs from poppler's by ${difference.toFixed(1)} of 255.`);
}

async function asInTheWindow(trial: FileTrial, side: number): Promise<Picture> {
  const { docId, info } = trial;
  const { pixels, width, height } = await trial.engine.call('core.render', { docId, pageId: info.pages[0]!.id, scale: DPI / 72 });
  // Leaves out every fourth byte, because P6 takes exactly three for a pixel.
  const rgb = new Uint8Array(pixels!).filter((_, at) => at % 4 < 3);
  return shrunk(trial, Buffer.concat([Buffer.from(`P6 ${width} ${height} 255\n`), rgb]), side, 'ppm');
}

async function shrunk(trial: FileTrial, file: ArrayBuffer | Uint8Array, side: number, extension = 'png'): Promise<Picture> {
  // The exclamation mark gives up the page's proportions, so that both pictures become squares of
  // equal size and can be compared pixel by pixel.
  const options = ['-strip', '-scale', `${side}x${side}!`, '-depth', '8', 'ppm:-'];
  const { output } = await runReader('convert', [await trial.write(file, extension), ...options]);
  return pictureOfPpm(output, side);
}
