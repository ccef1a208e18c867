// Makes one comment of every kind on a real page at each of the four turns, and asks poppler where and how they are drawn.
import assert from 'node:assert/strict';
import type { AnnotationSpec } from '../../../src/shared/operations/annots';
import type { Rect } from '../../../src/shared/pageSpaces';
import { annotationSpecs } from '../../support/fixtures/annotationSpecs';
import type { PDFDocumentProxy } from '../../support/secondReader';
import { measureOf } from '../frame/comparing';
import type { FileTrial } from '../frame/FileTrial';
import { assertSamePixels, changedPixels, type Picture } from '../frame/Picture';

/** The comments stand in a grid of such cells, which the page must hold at every turn. */
const CELL = 100;
const COLUMNS = 4;
const LONGEST_PAGE = 1300;
/** Further than `OVERHANG`, so that a comment which has not moved lies outside its place. */
const MOVE = 12;
/** For a line's width, an arrow's head and the round ends of a highlight. */
const OVERHANG = 5;
const LOOKS_ALIKE = { tolerance: 80 };
/** poppler rounds the edges of an upright note otherwise than those of page content. */
const STRAY_PIXELS = 120;

function boxAt(index: number, shift = 0): Rect<'shown'> {
  const [left, top] = [(index % COLUMNS) * CELL + 8 + shift, Math.floor(index / COLUMNS) * CELL + 8 + shift];
  return [left, top, left + 80, top + 60];
}

function everyKind(): [kind: string, spec: AnnotationSpec][] {
  const kindsAt = (index: number) => {
    const specs = annotationSpecs(boxAt(index));
    return Object.entries<AnnotationSpec>({ ...specs, polish: { ...specs.textBox, contents: 'Zażółć' } });
  };
  return kindsAt(0).map((_, index) => kindsAt(index)[index]!);
}

export async function makeEveryKind(trial: FileTrial): Promise<void> {
  const { docId, engine } = trial;
  const { id: pageId, width, height } = trial.info.pages[0]!;
  if (Math.min(width, height) < COLUMNS * CELL || Math.max(width, height) > LONGEST_PAGE) return;
  const kinds = everyKind();
  // One turn a file: the corpus as a whole has all four.
  const turns = trial.file.name.length % 4;

  await trial.attempt(`make every kind, turned by ${90 * turns}`, async () => {
    for (let turn = 0; turn < turns; turn++) await trial.act('example.rotate', { docId, pageId });
    const turned = await trial.save();
    const before = await measureOf(turned.picture(0));
    const items = [];
    for (const [, spec] of kinds) {
      await trial.act('annots.create', { docId, pageId, spec });
      await engine.call('core.undo', { docId });
      const { annotId: id } = await engine.call('annots.create', { docId, pageId, spec });
      await engine.call('annots.transform', { docId, pageId, ids: [id], matrix: [1, 0, 0, 1, MOVE, MOVE] });
      await engine.call('annots.update', { docId, pageId, id, patch: { color: [0.8, 0, 0.8], opacity: 0.95 } });
      items.push({ pageId, id });
    }
    const commented = await trial.save();
    const made = await commented.picture(0);
    const places = kinds.map((_, index) => widened(boxAt(index, MOVE)));
    assertSamePixels(before, made, 'The page has changed beside the comments', { ...LOOKS_ALIKE, outside: places });
    for (const [index, [kind]] of kinds.entries()) {
      assert(changedPixels(before, made, { inside: places[index] }).count > 0, `The ${kind} is not drawn`);
      if (kind === 'picture') assertUpright(made, boxAt(index, MOVE));
    }

    // A film or a coloured field would hide those.
    const { kept } = await engine.call('annots.flatten', { docId, scope: 'selected', items });
    const flattened = await trial.save();
    const staying = await flattened.ask(annotationBoxes);
    const others = (await commented.ask(annotationBoxes)).length - kinds.length;
    assert.equal(staying.length, others + kept.length, 'Not all of them were flattened');
    // What is flattened lies below the annotations that stay.
    const comparison = { ...LOOKS_ALIKE, outside: staying };
    assertSamePixels(made, await flattened.picture(0), 'Flattened, they look different', comparison, STRAY_PIXELS);
  });
}

async function annotationBoxes(document: PDFDocumentProxy): Promise<Rect<'shown'>[]> {
  const page = await document.getPage(1);
  const viewport = page.getViewport({ scale: 1 });
  const annotations = (await page.getAnnotations({ intent: 'any' })).filter(({ subtype }) => subtype !== 'Popup');
  return annotations.map(({ rect }) => {
    const [x0, y0] = viewport.convertToViewportPoint(rect[0], rect[1]);
    const [x1, y1] = viewport.convertToViewportPoint(rect[2], rect[3]);
    return widened([Math.min(x0, x1), Math.min(y0, y1), Math.max(x0, x1), Math.max(y0, y1)]);
  });
}

function widened([left, top, right, bottom]: Rect<'shown'>): Rect<'shown'> {
  return [left - OVERHANG, top - OVERHANG, right + OVERHANG, bottom + OVERHANG];
}

/** Only the picture's top left quarter is red. */
function assertUpright({ rgb, width, scale }: Picture, [left, top]: Rect<'shown'>): void {
  const at = 3 * (Math.round((top + 10) * scale) * width + Math.round((left + 10) * scale));
  assert(rgb[at]! > 200 && rgb[at + 2]! < 60, 'The picture is not upright');
}
