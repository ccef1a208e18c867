// One page of a real file on which objects are edited, and what must hold after every such edit.
import { deepStrictEqual, ok, strictEqual } from 'node:assert';
import { createHash } from 'node:crypto';
import { readFile } from 'node:fs/promises';
import { invert, transformRect, type Matrix, type Rect } from '../../../src/engine/base/geometry';
import { RIGHT_TO_LEFT } from '../../../src/engine/text/scripts';
import type { PageInfo } from '../../../src/shared/documents';
import type { InspectedObject, InspectedPage, ObjectAction } from '../../../src/shared/operations/objects';
import { startEngineThread } from '../../support/engineThread';
import { Unjudged, type FileTrial } from '../frame/FileTrial';
import { assertSamePixels, changedPixels, type Picture } from '../frame/Picture';

const SAME_CHANCE = { chance: { seed: 1, time: Date.UTC(2030, 0, 1) } };
/** Letters reach beyond the box that their font states, by up to this share of its height. */
const LETTER_OVERHANG = 0.5;
/** An edge that lies on the border of two pixels falls to either side when its numbers are rounded anew. */
const ROUNDED_SHARE = 0.004;
const FEW_PIXELS = 50;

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

function sortedLetters(text: string): string {
  return [...text.replace(/\s/g, '')].sort().join('');
}

/** Readers guess spaces and the order of right-to-left text from where text objects end, and an edit ends some. */
function lettersInOrder(text: string): string {
  return RIGHT_TO_LEFT.test(text) ? sortedLetters(text) : text.replace(/\s/g, '');
}
