// One page of a real file on which objects are edited, and what must hold after every such edit.
import { deepStrictEqual, ok, strictEqual } from 'node:assert';
import { readFile } from 'node:fs/promises';
import { invert, transformRect, type Matrix, type Rect } from '../../../src/engine/base/geometry';
import type { PageInfo } from '../../../src/shared/documents';
import type { InspectedObject, InspectedPage, ObjectAction } from '../../../src/shared/operations/objects';
import { startEngineThread } from '../../support/engineThread';
import { Refusal, type FileTrial } from '../frame/FileTrial';
import { assertSamePixels, changedPixels, type Picture } from '../frame/Picture';

const SAME_CHANCE = { chance: { seed: 1, time: Date.UTC(2030, 0, 1) } };
/** Letters reach beyond the box that their font states, by up to this share of its height. */
const LETTER_OVERHANG = 0.5;
/** An edge that lies on the border of two pixels falls to either side when its numbers are rounded anew. */
const ROUNDED_SHARE = 0.004;
const FEW_PIXELS = 50;

export const visibleBox = ({ bbox, clipBBox }: InspectedObject): Rect => clipBBox ?? bbox;

export class EditedPage {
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

  private get onPage() {
    return { docId: this.trial.docId, pageId: this.page.id };
  }

  /** Answers the objects that are selected afterwards. */
  async edit(action: ObjectAction): Promise<InspectedObject[]> {
    const { engine } = this.trial;
    const { position } = (await engine.call('core.history', this.onPage)).journal;
    const { journal, historyDropped, selectedIds } = await this.trial.act('objects.edit', { ...this.onPage, action });
    if (action.type !== 'reorder' && !historyDropped)
      strictEqual(journal.position, position + 1, 'The edit was not one undo step.');
    if (historyDropped) throw new Refusal('The history was dropped for want of memory, so undo cannot be judged.');
    if (action.type !== 'delete') ok(selectedIds.length > 0, 'The edited object was not found again.');
    const { objects } = await engine.call('objects.inspect', this.onPage);
    return objects.filter(({ id }) => selectedIds.includes(id));
  }

  /**
   * Saves, compares with the unchanged file, and undoes. Only where the `touched` objects lie may the page look different.
   * Answers how the page looked.
   */
  async judge(touched: InspectedObject[], { keepsText = true, mustShow = false, deletes = false } = {}): Promise<Picture> {
    const { index } = this.page;
    const { engine } = this.trial;
    const [before, after] = [await this.trial.unchanged(), await this.trial.save()];
    const [[old, oldNext], [now, next]] = await Promise.all([before.pictureAndNext(index), after.pictureAndNext(index)]);
    const outside = touched.map(object => this.roomOf(object));
    const allowed = touched.length === 0 ? ROUNDED_SHARE * old.width * old.height : 0;
    assertSamePixels(old, now, `Page ${index + 1} has changed elsewhere`, { outside }, allowed);
    if (mustShow && changedPixels(old, now).count === 0) {
      ok(this.listed.warnings.length > 0, 'The edit does not show.');
      throw new Refusal('poppler stops reading the damaged page before the new content.');
    }
    if (oldNext && next) assertSamePixels(oldNext, next, 'The next page has changed');

    const letters = await this.lettersInEngine();
    await engine.call('core.gotoHistory', { ...this.onPage, position: 0 });
    const { contentRevision } = await engine.call('objects.inspect', this.onPage);
    strictEqual(contentRevision, this.listed.contentRevision, 'Undo did not give the content back.');
    if (!keepsText) return now;
    // MuPDF also reads what marked content says of a picture, for as long as that is drawn.
    if (!deletes) strictEqual(letters, await this.lettersInEngine(), 'MuPDF reads another text.');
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

  /** Two fresh workers must save the same bytes after the action. */
  async assertRepeatable(action: ObjectAction): Promise<void> {
    const { file, info } = this.trial;
    const saveInFreshWorker = async () => {
      const engine = await startEngineThread();
      try {
        const { docId } = await engine.open(await readFile(file.path), { password: file.password || undefined, readWhole: true });
        await engine.call('objects.edit', { docId, pageId: this.page.id, action }, SAME_CHANCE);
        const encryption = info.encrypted ? ({ mode: 'remove' } as const) : undefined;
        return Buffer.from((await engine.call('core.save', { docId, encryption }, SAME_CHANCE)).bytes);
      } finally {
        await engine.stop();
      }
    };
    ok((await saveInFreshWorker()).equals(await saveInFreshWorker()), 'A fresh worker writes other bytes.');
  }

  /** The object's own box: `renderBBox` takes in the whole clip around it, and would hide most harm. */
  private roomOf({ kind, bbox, renderBBox, clipBBox, paint }: InspectedObject): Rect {
    const [x0, y0, x1, y1] = transformRect(paint?.stroke && !clipBBox ? renderBBox : bbox, this.listed.userToPage);
    const margin = kind === 'text' ? LETTER_OVERHANG * Math.min(x1 - x0, y1 - y0) + 2 : 0;
    return [x0 - margin, y0 - margin, x1 + margin, y1 + margin];
  }

  private async lettersInEngine(): Promise<string> {
    return lettersOf((await this.trial.engine.call('core.text', this.onPage)).text);
  }
}

/** Readers guess spaces and the order of right-to-left text from where text objects end, and an edit ends some. */
function lettersOf(text: string): string {
  return [...text.replace(/\s/g, '')].sort().join('');
}
