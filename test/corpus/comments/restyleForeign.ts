// Changes the text, the colour and the size of the file's own text boxes and drawings, and asks poppler and pdf.js whether
// everything else is as their makers had it.
import assert from 'node:assert/strict';
import type { AnnotationPatch, AnnotationSummary, RGB } from '../../../src/shared/operations/annots';
import { clamp } from '../../../src/shared/clamp';
import { BEYOND_STANDARD_FONTS } from '../../../src/shared/standardLetters';
import { fallbackFamily } from '../../../src/shared/text/fontNames';
import type { FileTrial } from '../frame/FileTrial';
import type { JudgedFile } from '../frame/JudgedFile';
import type { Picture } from '../frame/Picture';

const TRIED_OF_EACH = 4;
const DRAWINGS = ['Ink', 'Line', 'PolyLine', 'Polygon', 'Square', 'Circle'];
const BLUE: RGB = [0, 0, 1];
const LARGER = 1.25;
/** Of sizes. Readers tell them exactly, but some makers stretch their text a little. */
const TOLERANCE = 0.04;
/** The cosine between two colours' differences from the paper. */
const SAME_COLOUR = 0.97;
/** The share of a drawing's pixels that its smoothed edges may lose or win. */
const EDGES = 0.12;

interface Look {
  size: number;
  /** The family of ours that stands in for the font. */
  kind: string;
}

/** How much darker each pixel is than without the comment. */
type Ink = [red: number, green: number, blue: number][];

export async function restyleForeign(trial: FileTrial, items: AnnotationSummary[]): Promise<void> {
  const own = items.filter(({ locked, hidden, opacity }) => !locked && !hidden && opacity === 1);
  const written = own.filter(
    ({ type, contents }) => type === 'FreeText' && /\w/.test(contents) && !BEYOND_STANDARD_FONTS.test(contents),
  );
  for (const box of written.slice(0, TRIED_OF_EACH)) await restyleBox(trial, box);
  for (const type of DRAWINGS) {
    const drawings = own.filter(item => item.type === type && !item.intent?.endsWith('Dimension'));
    for (const drawing of drawings.slice(0, TRIED_OF_EACH)) await recolour(trial, drawing);
  }
}

async function restyleBox(trial: FileTrial, box: AnnotationSummary): Promise<void> {
  const before = await lookOf(await changed(trial, box, undefined, true), box);
  if (!before) return;
  const [bare, shown] = [await without(trial, box), await trial.unchanged()];
  const colour = colourOf(await inkOf(bare, shown, box));
  const changes: [string, AnnotationPatch, Look, Ink[number] | undefined][] = [
    ['text', { contents: `${box.contents} x` }, before, colour],
    ['colour', { textColor: BLUE }, before, [1, 1, 0]],
    ['size', { fontSize: LARGER * box.fontSize! }, { ...before, size: LARGER * before.size }, colour],
  ];
  for (const [what, patch, wanted, wantedColour] of changes) {
    await trial.attempt(`change the ${what} of its text boxes`, async () => {
      const now = await lookOf(await changed(trial, box, patch, true), box);
      assert(now, `"${box.contents}" is gone`);
      assert.equal(now.kind, wanted.kind, `"${box.contents}" has another kind of font`);
      const ratio = now.size / wanted.size;
      assert(Math.abs(ratio - 1) < TOLERANCE, `"${box.contents}" is ${now.size} points large, not ${wanted.size}`);
      await trial.engine.call('core.gotoHistory', { docId: trial.docId, position: 0 });
      const nowColour = colourOf(await inkOf(bare, await changed(trial, box, patch), box));
      const likeness = wantedColour && nowColour ? cosine(wantedColour, nowColour) : 1;
      assert(likeness > SAME_COLOUR, `"${box.contents}" has another colour: ${nowColour?.map(part => part.toFixed(2))}`);
    });
  }
}

async function recolour(trial: FileTrial, drawing: AnnotationSummary): Promise<void> {
  const [bare, shown] = [await without(trial, drawing), await trial.unchanged()];
  const before = shapeOf(await inkOf(bare, shown, drawing));
  const size = before.filter(Boolean).length;
  if (!size) return;
  await trial.attempt(`change the colour of its ${drawing.type} drawings`, async () => {
    const patch: AnnotationPatch = { color: BLUE, ...(drawing.interiorColor && { interiorColor: BLUE }) };
    const now = shapeOf(await inkOf(bare, await changed(trial, drawing, patch), drawing));
    const different = now.filter((isInked, at) => isInked !== before[at]).length;
    assert(different <= EDGES * size + 10, `Of ${size} pixels, ${different} have another shape`);
  });
}

/** Starts from the opened file. `isFlattened` makes the text part of the page, where pdf.js reads it. */
async function changed(
  trial: FileTrial,
  item: AnnotationSummary,
  patch?: AnnotationPatch,
  isFlattened = false,
): Promise<JudgedFile> {
  const { docId } = trial;
  const { id, pageId } = item;
  if (patch) await trial.act('annots.update', { docId, pageId, id, patch });
  if (isFlattened) await trial.act('annots.flatten', { docId, scope: 'selected', items: [{ pageId, id }] });
  return trial.save();
}

async function without(trial: FileTrial, item: AnnotationSummary): Promise<JudgedFile> {
  const { docId } = trial;
  await trial.engine.call('core.gotoHistory', { docId, position: 0 });
  await trial.engine.call('annots.delete', { docId, items: [item] });
  const saved = await trial.save();
  await trial.engine.call('core.gotoHistory', { docId, position: 0 });
  return saved;
}

/** Of the first word of the box. */
function lookOf(
  file: JudgedFile,
  { pageIndex, contents, bounds: [left, top, right, bottom] }: AnnotationSummary,
): Promise<Look | undefined> {
  const [word = ''] = contents.trim().split(/\s/);
  return file.ask(async document => {
    const page = await document.getPage(pageIndex + 1);
    const viewport = page.getViewport({ scale: 1 });
    await page.getOperatorList(); // loads the fonts
    const { items } = await page.getTextContent();
    for (const item of items) {
      if (!('str' in item) || !item.str.trim() || !word.startsWith(item.str.trim().slice(0, word.length))) continue;
      const [x, y] = viewport.convertToViewportPoint(item.transform[4], item.transform[5]) as [number, number];
      if (x < left - 1 || x > right || y < top || y > bottom + 12) continue;
      return {
        size: Math.hypot(item.transform[2], item.transform[3]),
        kind: fallbackFamily(page.commonObjs.get(item.fontName).name, ''),
      };
    }
    return undefined;
  });
}

async function inkOf(bare: JudgedFile, file: JudgedFile, { pageIndex, bounds }: AnnotationSummary): Promise<Ink> {
  const paper = pixelsIn(await bare.picture(pageIndex), bounds);
  const picture = pixelsIn(await file.picture(pageIndex), bounds);
  return paper.map((pixel, at) => pixel.map((level, part) => level - picture[at]![part]!) as Ink[number]);
}

function pixelsIn({ rgb, width, height, scale }: Picture, bounds: AnnotationSummary['bounds']): Ink {
  const [left, top, right, bottom] = bounds.map((edge, at) => clamp(Math.round(edge * scale), 0, at % 2 ? height : width));
  const pixels: Ink = [];
  for (let y = top!; y < bottom!; y++)
    for (let x = left!; x < right!; x++)
      pixels.push([...rgb.subarray(3 * (y * width + x), 3 * (y * width + x) + 3)] as Ink[number]);
  return pixels;
}

/** By what it takes from the paper, so that smoothed edges make no difference. */
function colourOf(ink: Ink): Ink[number] | undefined {
  const sum = ink.reduce<Ink[number]>((total, pixel) => total.map((part, at) => part + pixel[at]!) as Ink[number], [0, 0, 0]);
  const length = Math.hypot(...sum);
  return length > 0 ? (sum.map(part => part / length) as Ink[number]) : undefined;
}

function cosine(a: Ink[number], b: Ink[number]): number {
  return a.reduce((sum, part, at) => sum + part * b[at]!, 0) / Math.hypot(...a) / Math.hypot(...b);
}

/** Which pixels have at least half of the drawing's ink. */
function shapeOf(ink: Ink): boolean[] {
  const most = ink.reduce((found, pixel) => Math.max(found, Math.hypot(...pixel)), 0);
  return ink.map(pixel => most > 20 && Math.hypot(...pixel) > most / 2);
}
