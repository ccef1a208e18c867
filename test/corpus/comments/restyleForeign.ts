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
/** A share of a drawing's pixels: corners and arrows are drawn in many ways. */
const STRAY = 0.1;

interface Look {
  size: number;
  /** The family of ours that stands in for the font. */
  kind: string;
}

type Pixel = [red: number, green: number, blue: number];

/** How much darker each pixel is than without the comment, row by row. */
interface Ink {
  width: number;
  pixels: Pixel[];
}

interface Shape {
  width: number;
  inked: boolean[];
}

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
  const ink = await inkOf(bare, shown, box);
  // On a ground of its own, a text's colour cannot be told from that.
  const isFilled = shapeOf(ink).inked.filter(Boolean).length > ink.pixels.length / 2;
  const colour = isFilled ? undefined : colourOf(ink);
  const changes: [string, AnnotationPatch, Look, Pixel | undefined][] = [
    ['text', { contents: `${box.contents} x` }, before, colour],
    ['colour', { textColor: BLUE }, before, colour && [1, 1, 0]],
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
  // What is as white as paper shows only by the words that it covers.
  if (drawing.interiorColor?.every(part => part > 0.99)) return;
  const [bare, shown] = [await without(trial, drawing), await trial.unchanged()];
  const before = shapeOf(await inkOf(bare, shown, drawing));
  const size = before.inked.filter(Boolean).length;
  if (!size) return;
  await trial.attempt(`change the colour of its ${drawing.type} drawings`, async () => {
    const patch: AnnotationPatch = { color: BLUE, ...(drawing.interiorColor && { interiorColor: BLUE }) };
    const now = shapeOf(await inkOf(bare, await changed(trial, drawing, patch), drawing));
    const different = strayCount(before, now) + strayCount(now, before);
    assert(different <= STRAY * size, `Of ${size} pixels, ${different} have another shape`);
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
  const pixels = paper.pixels.map((pixel, at) => pixel.map((level, part) => level - picture.pixels[at]![part]!) as Pixel);
  return { width: paper.width, pixels };
}

function pixelsIn({ rgb, width, height, scale }: Picture, bounds: AnnotationSummary['bounds']): Ink {
  const [left, top, right, bottom] = bounds.map((edge, at) => clamp(Math.round(edge * scale), 0, at % 2 ? height : width));
  const pixels: Pixel[] = [];
  for (let y = top!; y < bottom!; y++)
    for (let x = left!; x < right!; x++) pixels.push([...rgb.subarray(3 * (y * width + x), 3 * (y * width + x) + 3)] as Pixel);
  return { width: right! - left!, pixels };
}

/** By what it takes from the paper, so that smoothed edges make no difference. */
function colourOf({ pixels }: Ink): Pixel | undefined {
  const sum = pixels.reduce<Pixel>((total, pixel) => total.map((part, at) => part + pixel[at]!) as Pixel, [0, 0, 0]);
  const length = Math.hypot(...sum);
  return length > 0 ? (sum.map(part => part / length) as Pixel) : undefined;
}

function cosine(a: Pixel, b: Pixel): number {
  return a.reduce((sum, part, at) => sum + part * b[at]!, 0) / Math.hypot(...a) / Math.hypot(...b);
}

/** How many pixels of one shape lie more than a pixel away from the other: readers and makers round edges in their own ways. */
function strayCount(shape: Shape, other: Shape): number {
  const near = [-1, 0, 1].flatMap(row => [-1, 0, 1].map(column => row * shape.width + column));
  return shape.inked.filter((isInked, at) => isInked && !near.some(step => other.inked[at + step])).length;
}

/** Which pixels have at least half of the drawing's ink. */
function shapeOf({ pixels, width }: Ink): Shape {
  const most = pixels.reduce((found, pixel) => Math.max(found, Math.hypot(...pixel)), 0);
  return { width, inked: pixels.map(pixel => most > 20 && Math.hypot(...pixel) > most / 2) };
}
