// Clicks on, deletes, moves and restyles one object of each kind; crops, replaces, inserts and restacks a picture; hides layers.
import { transformRect, translate, type Rect } from '../../../src/engine/base/geometry';
import type { PageInfo } from '../../../src/shared/documents';
import type { InspectedObject, ObjectKind } from '../../../src/shared/operations/objects';
import { pngOf } from '../../support/fixtures/objectFixture';
import { Refusal, type FileTrial } from '../frame/FileTrial';
import type { Picture } from '../frame/Picture';
import { EditedPage, visibleBox } from './EditedPage';

/**
 * A page beyond these four is listed as well if it is turned; see the search for one below.
 */
const PAGES_SEARCHED = 4;
const KINDS: ObjectKind[] = ['path', 'image', 'form', 'inline-image', 'shading', 'text'];
/**
 * A small shift that leaves size and angle alone. Its opposite below cancels it exactly, so the
 * two together must leave the page as it was.
 */
const STEP = translate(6, -4);
const STEP_BACK = translate(-6, 4);
const NEW_PICTURE = pngOf(40, 20);

/**
 * Expects ordered corners: if one pair is reversed the area is negative, and the object fails the
 * test for more than one square unit.
 */
const areaOf = ([x0, y0, x1, y1]: Rect) => (x1 - x0) * (y1 - y0);

export async function editObjects(trial: FileTrial): Promise<void> {
  const pages: EditedPage[] = [];
  const list = async (page: PageInfo) => pages.push(await EditedPage.read(trial, page));
  // The first turned page after the searched ones joins them. With no such page the empty list
  // adds nothing to the concat.
  const turned = trial.info.pages.slice(PAGES_SEARCHED).find(page => page.rotation !== 0) ?? [];
  // A page enters the list once its read has succeeded, so a page whose read throws is absent from
  // the searches below.
  for (const page of trial.info.pages.slice(0, PAGES_SEARCHED).concat(turned))
    await trial.attempt('list the objects', () => list(page));

  for (const kind of KINDS) {
    const isOfKind = (object: InspectedObject) => object.kind === kind && areaOf(visibleBox(object)) > 1;
    const page = pages.find(({ objects }) => objects.some(isOfKind));
    const candidates = page?.objects.filter(isOfKind) ?? [];
    // A picture counts as cropped when less than nine tenths of its box is visible: of a 100 by
    // 100 box, 80 by 100 counts and 95 by 100 does not. Such pictures are preferred, since a clip
    // makes moving and cropping harder.
    const cropped = candidates.filter(object => areaOf(visibleBox(object)) < 0.9 * areaOf(object.bbox));
    const chosen = kind === 'image' && cropped.length > 0 ? cropped : candidates;
    // The middle candidate: index 2 of four or of five. An empty list gives undefined, and the
    // kind is passed over.
    const object = chosen[chosen.length >> 1];
    if (page && object) await editObject(trial, page, object);
    if (page && object && kind === 'image') await editPicture(trial, page, object);
  }
  const [first] = pages;
  if (first) await trial.attempt('insert a picture, and restack it', () => insertPicture(first));
  if (first) await trial.attempt('delete all that hidden layers leave', () => first.deleteUnderHiddenLayers());
  // Comes last, when the edits of the loop and of the first page are behind it, and leaves out
  // pages that nothing has edited.
  for (const page of pages) if (page.wasEdited) await trial.attempt('repeat in fresh workers', () => page.assertRepeatable());
}

/**
 * Deletion comes first because its picture of the page without the object is what the click and
 * the move are measured against. If that attempt throws before the picture is assigned, the click
 * is left out and the move ends after its general check.
 */
async function editObject(trial: FileTrial, page: EditedPage, object: InspectedObject): Promise<void> {
  const { id, kind, editability, editForm } = object;
  const ids = [id];
  const holdsText = kind === 'text' || kind === 'form';
  let without: Picture | undefined;

  await trial.attempt(`delete ${kind}`, async () => {
    await page.edit({ type: 'delete', ids });
    without = await page.judge([object], { text: holdsText ? 'fewer' : 'same' });
  });
  if (kind !== 'text' && without) await trial.attempt(`click on ${kind}`, () => page.click(object, without!));
  await trial.attempt(`move ${kind}`, async () => {
    const moved = await page.edit({ type: 'transform', ids, matrix: STEP });
    // Readers leave out the letters that lie off the page, and MuPDF also those behind a clip that stays.
    const isCut = [object, ...moved].some(shown => page.overhangs(shown)) || shareShown(object, moved) < 0.999;
    const movedText = isCut ? 'fewer' : 'reordered';
    const now = await page.judge([object, ...moved], { text: holdsText ? movedText : 'same' });
    // From here on it concerns pictures that stay wholly on the page and whose absence has been
    // drawn. Other objects have passed with the check above.
    if (kind !== 'image' || !without || moved.some(picture => page.overhangs(picture))) return;
    const share = await page.shareArriving(object, STEP, without, now);
    if (share !== undefined) trial.report.measure("share of a moved picture's leading edge that shows", share);
    // With less than half of the visible area left the move fails, whatever the edge shows.
    // Otherwise an edge that shows by more than a quarter passes. A fainter edge is an error if
    // the visible area is whole, and a refusal if it is between the two: 100 by 50 units that
    // become 94 by 50 give 0.94, so a clip explains the missing edge.
    if (shareShown(object, moved) < 0.5) throw new Error('The picture has moved behind a clip.');
    if (share === undefined || share > 0.25) return;
    if (shareShown(object, moved) > 0.999) throw new Error('The moved picture does not show whole.');
    throw new Refusal('The edge of the picture has moved behind a clip that stays.');
  });
  await trial.attempt(`move ${kind} there and back`, async () => {
    const moved = await page.edit({ type: 'transform', ids, matrix: STEP });
    // The way back uses the ids that the first move returned, not the id from the listing.
    await page.edit({ type: 'transform', ids: moved.map(now => now.id), matrix: STEP_BACK });
    await page.judge([object], { looks: 'same' });
  });
  if (kind !== 'inline-image')
    await trial.attempt(`recolour ${kind}`, async () => {
      // Only an explicit false for the fill selects the stroke. An object without paint details is
      // recoloured by its fill.
      await page.edit({ type: object.paint?.fill === false ? 'stroke' : 'fill', ids, color: [1, 0, 1] });
      await page.judge([object]);
    });
  if (editability.reorder)
    await trial.attempt(`bring ${kind} to the front`, async () => {
      await page.edit({ type: 'reorder', ids, direction: 'front' });
      await page.judge([object], { text: holdsText ? 'reordered' : 'same' });
    });
  if (editForm?.enabled)
    await trial.attempt('expand a form', async () => {
      await page.edit({ type: 'expandForm', id });
      await page.judge([object], { looks: 'same' });
    });
}

async function editPicture(trial: FileTrial, page: EditedPage, picture: InspectedObject): Promise<void> {
  const { id } = picture;
  await trial.attempt('crop and move a picture', async () => {
    // The crop keeps the middle half of each side, and the move must then address the object that
    // the crop returned.
    const [cropped] = await page.edit({ type: 'crop', id, clip: middleOf(visibleBox(picture)) });
    const moved = await page.edit({ type: 'transform', ids: [cropped!.id], matrix: STEP });
    // Without an earlier clip the new crop is the only one in play, so the visible area must
    // survive the move whole. A picture that was clipped before may lose some of it.
    if (!picture.clipBBox && shareShown(cropped!, moved) < 0.999) throw new Error('The picture has moved behind its crop.');
    await page.judge([picture, ...moved]);
  });
  for (const fit of ['cover', 'contain'] as const)
    await trial.attempt(`replace a picture with ${fit}`, async () => {
      await page.edit({ type: 'replace', id, bytes: NEW_PICTURE, fit });
      await page.judge([picture]);
    });
  await trial.attempt('replace what is left of a picture', async () => {
    const [x0, y0, x1, y1] = visibleBox(picture);
    // One quarter of each side, from the corner with the lowest coordinates: [0, 0, 100, 80]
    // becomes [0, 0, 25, 20], a sixteenth of the area.
    const clip: Rect = [x0, y0, (3 * x0 + x1) / 4, (3 * y0 + y1) / 4];
    const [cropped] = await page.edit({ type: 'crop', id, clip });
    const old = await page.judge([picture]);
    // The crop is made again from the original id, so this counts on the page being back in its
    // first state after judging. The first crop alone is the picture that the replacement is
    // compared with.
    const [again] = await page.edit({ type: 'crop', id, clip });
    await page.edit({ type: 'replace', id: again!.id, bytes: NEW_PICTURE, fit: 'contain' });
    page.assertShows(old, await page.judge([picture]), cropped!);
  });
}

async function insertPicture(page: EditedPage): Promise<void> {
  const action = { type: 'insert', bytes: NEW_PICTURE, rect: middleOf(page.userBox) } as const;
  const added = await page.edit(action);
  await page.judge(added, { looks: 'different' });
  let [picture] = await page.edit(action);
  if (!picture?.editability.reorder) throw new Refusal('The added picture cannot be restacked.');
  // Every restack passes on the id that the one before returned. The last step puts the picture at
  // the back.
  for (const direction of ['back', 'front', 'backward', 'forward', 'back'] as const)
    [picture] = await page.edit({ type: 'reorder', ids: [picture!.id], direction });
  await page.judge(added);
}

/**
 * Compares with the first returned object alone, and gives 0 when nothing was returned. The
 * earlier object needs a visible area above zero.
 */
function shareShown(before: InspectedObject, [after]: InspectedObject[]): number {
  return after ? areaOf(visibleBox(after)) / areaOf(visibleBox(before)) : 0;
}

function middleOf([x0, y0, x1, y1]: Rect): Rect {
  // The matrix stretches the unit square over the box, so the quarter marks land inside it: [10,
  // 20, 110, 60] gives [35, 30, 85, 50].
  return transformRect([0.25, 0.25, 0.75, 0.75], [x1 - x0, 0, 0, y1 - y0, x0, y0]);
}
