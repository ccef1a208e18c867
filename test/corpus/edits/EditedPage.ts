// One page of a real file on which objects are edited, and what must hold after every such edit.
import { deepStrictEqual, ok, strictEqual } from 'node:assert';
import { createHash } from 'node:crypto';
import { readFile } from 'node:fs/promises';
import { invert, transformRect, type Matrix, type Rect } from '../../../src/engine/base/geometry';
import { RIGHT_TO_LEFT } from '../../../src/engine/base/scripts';
import { pageModel, transformPoint } from '../../../src/renderer/geometry';
import { hitObject, objectItems } from '../../../src/renderer/plugins/edit-objects/objectItems';
import type { PageInfo } from '../../../src/shared/documents';
import type { InspectedObject, InspectedPage, ObjectAction } from '../../../src/shared/operations/objects';
import type { Point } from '../../../src/shared/pageSpaces';
import { startEngineThread } from '../../support/engineThread';
import { Unjudged, type FileTrial } from '../frame/FileTrial';
import { assertSamePixels, changedPixels, type Picture } from '../frame/Picture';

const SAME_CHANCE = { chance: { seed: 1, time: Date.UTC(2030, 0, 1) } };
/** Letters reach beyond the box that their font states, by up to this share of its height. */
const LETTER_OVERHANG = 0.5;
/** An edge that lies on the border of two pixels falls to either side when its numbers are rounded anew. */
const ROUNDED_SHARE = 0.004;
const FEW_PIXELS = 50;
/** In points: a finger's tremble. */
const CLICK_REACH = 2;
/** Of a colour's byte: a pixel that a person would click on. */
const CLEAR_DIFFERENCE = 40;

export interface Expectation {
  /** What becomes of the page's letters. They are the same, in the same order, unless this says otherwise. */
  text?: 'same' | 'reordered' | 'fewer';
  /** How the touched objects look afterwards, where that is sure. */
  looks?: 'same' | 'different';
}

export const visibleBox = ({ bbox, clipBBox }: InspectedObject): Rect => clipBBox ?? bbox;

export class EditedPage {
  /** The actions since the last undo, and all such series that were judged. */
  private actions: ObjectAction[] = [];
  private readonly judged: ObjectAction[][] = [];

  private constructor(
    private readonly trial: FileTrial,
    private readonly page: PageInfo,
    private readonly listed: InspectedPage,
  ) {}

  static async read(trial: FileTrial, page: PageInfo): Promise<EditedPage> {
    return new EditedPage(trial, page, await trial.act('objects.inspect', { docId: trial.docId, pageId: page.id }));
  }

  /** As the file was opened. */
  get objects(): InspectedObject[] {
    return this.listed.objects;
  }

  get userBox(): Rect {
    return transformRect([0, 0, this.page.width, this.page.height], invert(this.listed.userToPage));
  }

  /** Whether a move has taken a part of the object off the page. */
  overhangs(object: InspectedObject): boolean {
    const [x0, y0, x1, y1] = transformRect(object.bbox, this.listed.userToPage);
    return x0 < 0 || y0 < 0 || x1 > this.page.width || y1 > this.page.height;
  }

  get wasEdited(): boolean {
    return this.judged.length > 0;
  }

  private get onPage() {
    return { docId: this.trial.docId, pageId: this.page.id };
  }

  /** Answers the objects that are selected afterwards. */
  async edit(action: ObjectAction): Promise<InspectedObject[]> {
    const { engine } = this.trial;
    const { position } = (await engine.call('core.history', this.onPage)).journal;
    const { journal, historyDropped, selectedIds } = await this.trial.act('objects.edit', { ...this.onPage, action });
    this.actions = position === 0 ? [action] : [...this.actions, action];
    if (action.type !== 'reorder' && !historyDropped)
      strictEqual(journal.position, position + 1, 'The edit was not one undo step.');
    if (historyDropped) throw new Unjudged('The history was dropped for want of memory, so undo cannot be judged.');
    if (action.type !== 'delete') ok(selectedIds.length > 0, 'The edited object was not found again.');
    const { objects } = await engine.call('objects.inspect', this.onPage);
    return objects.filter(({ id }) => selectedIds.includes(id));
  }

  /**
   * Saves, compares with the unchanged file, and undoes. Only where the `touched` objects lie may the page look different.
   * Answers how the page looked.
   */
  async judge(touched: InspectedObject[], { text = 'same', looks }: Expectation = {}): Promise<Picture> {
    this.judged.push(this.actions);
    const { index } = this.page;
    const { engine } = this.trial;
    const [before, after] = [await this.trial.unchanged(), await this.trial.save()];
    const [[old, oldNext], [now, next]] = await Promise.all([before.pictureAndNext(index), after.pictureAndNext(index)]);
    const outside = touched.map(object => this.roomOf(object));
    assertSamePixels(old, now, `Page ${index + 1} has changed elsewhere`, { outside });
    if (looks === 'same') assertSamePixels(old, now, 'The object looks different', {}, ROUNDED_SHARE * old.width * old.height);
    if (looks === 'different') ok(changedPixels(old, now).count > 0, 'The edit does not show.');
    if (oldNext && next) assertSamePixels(oldNext, next, 'The next page has changed');

    const inEngine = await this.textInEngine();
    await engine.call('core.gotoHistory', { ...this.onPage, position: 0 });
    const { contentRevision } = await engine.call('objects.inspect', this.onPage);
    strictEqual(contentRevision, this.listed.contentRevision, 'Undo did not give the content back.');
    if (text === 'fewer') return now;
    const lettersOf = text === 'same' ? lettersInOrder : sortedLetters;
    const [letters, oldLetters] = [lettersOf(inEngine), lettersOf(await this.textInEngine())];
    // MuPDF reads a letter that is printed over itself once, and twice when one of the two has moved.
    if (text === 'reordered') ok(letters.length >= oldLetters.length, 'MuPDF reads fewer letters.');
    // It also reads what marked content says of a picture, for as long as that is drawn.
    else if (this.actions[0]?.type !== 'delete') strictEqual(letters, oldLetters, 'MuPDF reads another text.');
    strictEqual(lettersOf(await after.text(index)), lettersOf(await before.text(index)), 'pdf.js reads another text.');
    deepStrictEqual(await after.fontNames(index), await before.fontNames(index), 'The page has other fonts.');
    return now;
  }

  /**
   * Of the pixels that a move takes out of the object's old box, the share that shows. A clip that stayed behind hides them all.
   * Nothing when too few of them showed before.
   */
  async shareArriving(object: InspectedObject, step: Matrix, without: Picture, moved: Picture): Promise<number | undefined> {
    const [old] = await (await this.trial.unchanged()).pictureAndNext(this.page.index);
    const showingOutside = (picture: Picture, box: Rect) =>
      changedPixels(without, picture, { outside: [transformRect(box, this.listed.userToPage)] }).count;
    const leaving = showingOutside(old, transformRect(visibleBox(object), invert(step)));
    return leaving < FEW_PIXELS ? undefined : showingOutside(moved, visibleBox(object)) / leaving;
  }

  /** A click on one of the object's pixels must select it, or something else that is drawn there. */
  async click(object: InspectedObject, without: Picture): Promise<void> {
    const { index } = this.page;
    const [old] = await (await this.trial.unchanged()).pictureAndNext(index);
    const point = changedPoint(old, without);
    if (!point) return;
    const geometry = pageModel(this.trial.docId, this.page);
    const items = objectItems(geometry, this.listed);
    const onPage = transformPoint(geometry.viewToPage, point);
    const hit = hitObject(items, onPage, 1, false) ?? hitObject(items, onPage, 1, true);
    if (!hit) throw new Error(`A click at ${point.map(Math.round).join(', ')} selects nothing.`);
    if (hit.id === object.id || !hit.data.object.editability.delete) return;
    const box = visibleBox(object);
    if (visibleBox(hit.data.object).every((edge, index) => Math.abs(edge - box[index]!) < 1))
      throw new Unjudged('The sides of one frame are shapes of their own, and have the same box.');
    const { image } = hit.data.object;
    if (image?.hasSMask || image?.hasMask) throw new Unjudged('A picture that is clear in places lies above.');
    await this.edit({ type: 'delete', ids: [hit.id] });
    const [now] = await (await this.trial.save()).pictureAndNext(index);
    const [x, y] = point;
    const isThere =
      changedPixels(old, now, { inside: [x - CLICK_REACH, y - CLICK_REACH, x + CLICK_REACH, y + CLICK_REACH] }).count > 0;
    if (!isThere) throw new Error(`A click at ${point.map(Math.round).join(', ')} selects ${hit.kind} that is not drawn there.`);
  }

  /** Whether a new picture can be seen in the place of the old. */
  assertShows(old: Picture, now: Picture, place: InspectedObject): void {
    const inside = transformRect(visibleBox(place), this.listed.userToPage);
    if (changedPixels(old, now, { inside }).count === 0) throw new Error('The new picture does not show.');
  }

  /** What the hidden layers hold must still be there afterwards. */
  async deleteUnderHiddenLayers(): Promise<void> {
    const { engine } = this.trial;
    const layers = await engine.call('layers.list', this.onPage);
    const look = async () => Buffer.from((await engine.call('core.render', { ...this.onPage, scale: 1 })).pixels!);
    const show = async (all: boolean) => {
      for (const { index, visible } of layers)
        await engine.call('layers.setVisible', { ...this.onPage, index, visible: all && visible });
    };
    const before = await look();
    await show(false);
    try {
      if (before.equals(await look())) return;
      const { objects } = await engine.call('objects.inspect', this.onPage);
      const ids = objects.flatMap(({ id, editability }) => (editability.delete ? id : []));
      if (ids.length > 0) await engine.call('objects.edit', { ...this.onPage, action: { type: 'delete', ids } });
      const emptied = await look();
      await show(true);
      if (emptied.equals(await look())) throw new Error('What the hidden layers held is gone.');
    } finally {
      await show(true);
    }
  }

  /** Two fresh workers must save the same bytes after each of the edits that were judged. */
  async assertRepeatable(): Promise<void> {
    const [first, second] = [await this.savesOfFreshWorker(), await this.savesOfFreshWorker()];
    const differing = this.judged.filter((_, index) => first[index] !== second[index]);
    ok(
      differing.length === 0,
      `A fresh worker writes other bytes after: ${differing.map(([action]) => action?.type).join(', ')}`,
    );
  }

  /** Their hashes. */
  private async savesOfFreshWorker(): Promise<string[]> {
    const { file, info } = this.trial;
    const encryption = info.encrypted ? ({ mode: 'remove' } as const) : undefined;
    const engine = await startEngineThread();
    try {
      const { docId } = await engine.open(await readFile(file.path), { password: file.password || undefined, readWhole: true });
      const hashes: string[] = [];
      for (const actions of this.judged) {
        for (const action of actions) await engine.call('objects.edit', { docId, pageId: this.page.id, action }, SAME_CHANCE);
        const { bytes } = await engine.call('core.save', { docId, encryption }, SAME_CHANCE);
        hashes.push(createHash('sha256').update(new Uint8Array(bytes)).digest('hex'));
        await engine.call('core.gotoHistory', { docId, position: 0 });
      }
      return hashes;
    } finally {
      await engine.stop();
    }
  }

  /** The object's own box: `renderBBox` takes in the whole clip around it, and would hide most harm. */
  private roomOf({ kind, bbox, renderBBox, clipBBox, paint }: InspectedObject): Rect {
    const [x0, y0, x1, y1] = transformRect(paint?.stroke && !clipBBox ? renderBBox : bbox, this.listed.userToPage);
    const margin = kind === 'text' ? LETTER_OVERHANG * Math.min(x1 - x0, y1 - y0) + 2 : 0;
    return [x0 - margin, y0 - margin, x1 + margin, y1 + margin];
  }

  private async textInEngine(): Promise<string> {
    return (await this.trial.engine.call('core.text', this.onPage)).text;
  }
}

/** In points, the one of the changed pixels that lies in the middle of their list. */
function changedPoint(a: Picture, b: Picture): Point<'shown'> | undefined {
  const changed: Point<'shown'>[] = [];
  for (let pixel = 0; pixel < a.width * a.height; pixel++) {
    const isChanged = [0, 1, 2].some(
      channel => Math.abs(a.rgb[3 * pixel + channel]! - b.rgb[3 * pixel + channel]!) > CLEAR_DIFFERENCE,
    );
    if (isChanged) changed.push([((pixel % a.width) + 0.5) / a.scale, (Math.floor(pixel / a.width) + 0.5) / a.scale]);
  }
  return changed[changed.length >> 1];
}

function sortedLetters(text: string): string {
  return [...text.replace(/\s/g, '')].sort().join('');
}

/** Readers guess spaces and the order of right-to-left text from where text objects end, and an edit ends some. */
function lettersInOrder(text: string): string {
  return RIGHT_TO_LEFT.test(text) ? sortedLetters(text) : text.replace(/\s/g, '');
}
