// Crops a file both ways, resizes it and puts it on sheets. The first page is judged.
import { transformRect, translate } from '../../../src/engine/base/geometry';
import { assertEqual, atSomeSize, measureOf } from '../frame/comparing';
import type { Rect } from '../../../src/shared/pageSpaces';
import type { FileTrial } from '../frame/FileTrial';
import type { JudgedFile, Word } from '../frame/JudgedFile';
import { assertSamePixels, blanked, looksAlike, meanDifference, type Picture } from '../frame/Picture';
import { saveAndUndo } from '../frame/saveAndUndo';
import { annotationBoxes, TELLING } from '../redaction/judgeRedaction';
import { assertSameLayers, LONGEST_SIDE, pictureBefore } from './samePages';

/** Of each side, what a crop takes off. */
const CUT = 0.2;
/** In points: readers differ on a word's box. */
const SLACK = 6;
/** Of 255, for a page that is drawn at another scale. */
const MOST_DIFFERENCE = 3;
const MOST_PAGES = 12;
/** In pixels, so that a form's many hairlines, which readers draw a pixel wide, make no difference. */
const SHARP = 1600;
/** Pictures that reach into the margins are packed again, and change a little everywhere. */
const REPACKING = 48;
const STRAY_PIXELS = 4;

function firstPages({ docId, info }: FileTrial) {
  return { docId, pageIds: info.pages.slice(0, MOST_PAGES).map(page => page.id) };
}

/** Icons and borders of annotations are drawn as each reader likes, and may be all the ink that a page has. */
async function assertAlike(a: Picture, b: Picture, complaint: string, withAnnotationsOf?: JudgedFile): Promise<void> {
  if (looksAlike(a, b, MOST_DIFFERENCE)) return;
  const difference = meanDifference(a, b);
  const annotations = await withAnnotationsOf?.ask(async document => (await document.getPage(1)).getAnnotations());
  if (difference > MOST_DIFFERENCE || !annotations?.length) throw new Error(`${complaint}: by ${difference.toFixed(1)} of 255`);
}

function cropFirstPage(trial: FileTrial, removeContent: boolean) {
  const { id, width, height } = trial.info.pages[0]!;
  const margins = { left: CUT * width, right: CUT * width, top: CUT * height, bottom: CUT * height };
  return trial.act('pages.crop', { docId: trial.docId, pageIds: [id], margins, removeContent });
}

async function keepsTheMiddle(trial: FileTrial, removeContent: boolean): Promise<JudgedFile> {
  const { width, height } = trial.info.pages[0]!;
  const [left, top] = [CUT * width, CUT * height];
  const saved = await saveAndUndo(trial, () => cropFirstPage(trial, removeContent));
  await assertSize(saved, [width - 2 * left, height - 2 * top]);
  const isWellInside = ({ box }: Word) =>
    box[0] > left + SLACK && box[1] > top + SLACK && box[2] < width - left - SLACK && box[3] < height - top - SLACK;
  const kept = await saved.words(0);
  for (const { text, box } of (await (await trial.unchanged()).words(0)).filter(isWellInside)) {
    const [x, y] = [(box[0] + box[2]) / 2 - left, (box[1] + box[3]) / 2 - top];
    const isThere = kept.some(
      word => word.box[0] <= x + 1 && word.box[2] >= x - 1 && word.box[1] <= y + 1 && word.box[3] >= y - 1,
    );
    if (!isThere) throw new Error(`"${text}" has gone or moved.`);
  }
  return saved;
}

/** Pictures and drawings in the middle stay as well. `hidden` is the file whose margins are only hidden. */
async function cropForGood(trial: FileTrial, hidden?: JudgedFile): Promise<void> {
  const saved = await keepsTheMiddle(trial, true);
  if (!hidden) return;
  // A letter on the edge goes whole.
  const { width, height } = trial.info.pages[0]!;
  const [left, top] = [CUT * width, CUT * height];
  const onEdge = (await (await trial.unchanged()).words(0))
    .map(({ box }) => transformRect(box, translate(-left, -top)))
    .filter(box => box[0] < 0 || box[1] < 0 || box[2] > width - 2 * left || box[3] > height - 2 * top);
  const middleOf = async (file: JudgedFile) => blanked(await file.picture(0, LONGEST_SIDE, ['-hide-annotations']), onEdge);
  await assertAlike(await measureOf(middleOf(hidden)), await middleOf(saved), 'The middle looks different');
}

/** Whatever shows inside the margins that a page doesn't need looks and reads afterwards as if they were only hidden. */
export async function removeWhiteMargins(trial: FileTrial): Promise<void> {
  const { docId, pageIds } = firstPages(trial);
  const found = await trial.act('pages.detectMargins', { docId, pageIds });
  const marginsByPage = Object.fromEntries(Object.entries(found).filter(([, margins]) => margins));
  const cropped = pageIds.filter(id => marginsByPage[id]);
  if (!cropped.length) return;
  const crop = (removeContent: boolean) =>
    saveAndUndo(trial, () => trial.act('pages.crop', { docId, pageIds: cropped, marginsByPage, removeContent }));
  const [hidden, removed] = [await crop(false), await crop(true)];
  for (const { id, index } of trial.info.pages.filter(page => cropped.includes(page.id))) {
    const { width, height } = hidden.pages[index]!;
    const isInside = ({ box: [x0, y0, x1, y1] }: Word) => x0 > 0 && x1 < width && y0 + y1 > 0 && y0 + y1 < 2 * height;
    const left = await removed.words(index);
    const lost = (await hidden.words(index)).filter(isInside).find(word => !left.some(other => isSameWord(word, other)));
    if (lost) throw new Error(`Page ${index + 1} has lost "${lost.text}" with its margins ${JSON.stringify(marginsByPage[id])}.`);
    // Headers that lie over the page as a watermark become part of it.
    const shown = (await annotationBoxes(hidden, index, 'Watermark')).length ? [] : ['-hide-annotations'];
    await atSomeSize(async (size, maySlip) => {
      const [a, b] = [await measureOf(hidden.picture(index, size, shown)), await removed.picture(index, size, shown)];
      // The last pixels across and down show what lies beyond the page's edge too.
      const inside: Rect<'shown'> = [0, 0, (a.width - 1) / a.scale, (a.height - 1) / a.scale];
      const complaint = `Page ${index + 1} looks different without its margins`;
      assertSamePixels(a, b, complaint, { inside, tolerance: REPACKING, maySlip }, STRAY_PIXELS);
    });
  }
}

const isSameWord = (a: Word, b: Word) => a.text === b.text && a.box.every((edge, at) => Math.abs(edge - b.box[at]!) < 1);

/** Of the first page, as pdf.js reads it. */
async function assertSize(file: JudgedFile, expected: [width: number, height: number]): Promise<void> {
  const { width, height } = await file.ask(async document => (await document.getPage(1)).getViewport({ scale: 1 }));
  if (Math.hypot(width - expected[0], height - expected[1]) > 1) throw new Error(`The page is ${width} × ${height}.`);
}

/** On a page of the old size again, pdf.js would read whatever is left in the margins. */
async function emptiesTheMargins(trial: FileTrial): Promise<void> {
  const { id, width, height } = trial.info.pages[0]!;
  await cropFirstPage(trial, true);
  await trial.act('pages.resize', { docId: trial.docId, pageIds: [id], size: [width, height], mode: 'centre' });
  // A letter that reaches into the middle stays whole.
  const inMargin = (at: number, side: number, size: number) => Math.min(at, side - at) < CUT * side - Math.max(SLACK, size);
  const isLeft = (x: number, y: number, size: number) => inMargin(x, width, size) || inMargin(y, height, size);
  const saved = await trial.save();
  const left = (await saved.pieces(0)).find(({ text, size, origin: [x, y] }) => TELLING.test(text.trim()) && isLeft(x, y, size));
  if (!left) return;
  // pdf.js misplaces what is drawn from the right, behind a gap.
  const words = await saved.words(0);
  const isReadTwice = words.some(({ box: [x0, y0, x1, y1] }) => isLeft((x0 + x1) / 2, (y0 + y1) / 2, Math.max(x1 - x0, y1 - y0)));
  if (isReadTwice) throw new Error(`"${left.text}" is still in the margin.`);
}

async function doubleTheSize(trial: FileTrial): Promise<void> {
  const { width, height } = trial.info.pages[0]!;
  const saved = await saveAndUndo(trial, () =>
    trial.act('pages.resize', { ...firstPages(trial), size: [2 * width, 2 * height] }),
  );
  await assertSize(saved, [2 * width, 2 * height]);
  const file = await trial.unchanged();
  await assertAlike(await pictureBefore(file, 0), await saved.picture(0, LONGEST_SIDE), 'The resized page looks different', file);
}

/** On sheets of twice its size without margins, the first page fills the upper left quarter. */
async function fourOnASheet(trial: FileTrial): Promise<void> {
  const { width, height } = trial.info.pages[0]!;
  const args = { ...firstPages(trial), perSheet: 4, margin: 0, gap: 0 };
  const sheets = await trial.judge((await trial.act('pages.nup', { ...args, sheet: [2 * width, 2 * height] })).bytes);
  assertEqual(sheets.pages.length, Math.ceil(args.pageIds.length / 4), 'The number of sheets differs');
  const file = await trial.unchanged();
  const page = await measureOf(file.picture(0, SHARP));
  const quarter = await sheets.picture(0, 2 * SHARP, ['-W', String(page.width), '-H', String(page.height)]);
  await assertAlike(page, quarter, 'The page looks different on its sheet', file);
  await assertSameLayers(sheets, file);
}

export async function checkGeometry(trial: FileTrial): Promise<void> {
  let hidden: JudgedFile | undefined;
  await trial.attempt('crop', async () => (hidden = await keepsTheMiddle(trial, false)));
  await trial.attempt('crop for good: the middle', () => cropForGood(trial, hidden));
  await trial.attempt('crop for good: the margins', () => emptiesTheMargins(trial));
  await trial.attempt('white margins, for good', () => removeWhiteMargins(trial));
  await trial.attempt('resize', () => doubleTheSize(trial));
  await trial.attempt('four on a sheet', () => fourOnASheet(trial));
}
