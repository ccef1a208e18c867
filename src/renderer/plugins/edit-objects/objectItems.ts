// A page's objects as selection items, which of them lies under a point, and why an action is not open to them.
import type { Capability, ClipFrame, InspectedObject, InspectedPage } from '../../../shared/operations/objects';
import type { Matrix, Point, Rect } from '../../../shared/pageSpaces';
import { bounds, contains, multiply, pageSize, transformRect } from '../../geometry';
import type { PageGeometry, SelectionItem } from '../../host/types';
import { unitLength, userToHost } from './objectGeometry';

export const providerId = 'edit-objects';
/** Text is left to the text editor. */
export const kinds = ['image', 'inline-image', 'path', 'form', 'shading'];
const LABELS: Record<string, string> = {
  image: 'Image',
  'inline-image': 'Image',
  form: 'Form',
  path: 'Vector path',
  shading: 'Shading',
};
const HAIRLINE_PIXELS = 4;
/** Of the page's area, what a border surrounds at least. */
const BORDER_SHARE = 0.25;
/** The rise over the run up to which a side counts as level. */
const LEVEL_SLOPE = 0.002;

export interface ObjectItem extends SelectionItem {
  label: string;
  data: {
    object: InspectedObject;
    userToPage: Matrix<'user', 'shown'>;
    /** The part that its clip lets be seen. These are its `bounds` too, when the clip is its own and moves along. */
    hitBounds: Rect<'page'>;
    /** It can be selected only with Alt. */
    isBackground: boolean;
    /** It surrounds so much of the page that what lies within is the page's paper, and not its own. */
    isBorder: boolean;
  };
}

export type ObjectCapability = Capability | 'editForm' | 'strokeWidth' | 'extract';

export function isObjectItem(item: SelectionItem): item is ObjectItem {
  return item.providerId === providerId;
}

export function isPicture({ kind }: SelectionItem): boolean {
  return kind === 'image' || kind === 'inline-image';
}

/** In paint order. */
export function objectItems(page: PageGeometry, { objects, userToPage }: InspectedPage): ObjectItem[] {
  const toHost = userToHost(page, userToPage);
  const { docId, pageId } = page;
  return objects
    .filter(object => kinds.includes(object.kind))
    .map(object => {
      const hitBounds = transformRect(toHost, object.clipBBox ?? object.bbox);
      const hasOwnClip = object.frames?.some(frame => frame.members === 1);
      return {
        id: object.id,
        providerId,
        kind: object.kind,
        docId,
        pageId,
        label: LABELS[object.kind]!,
        bounds: hasOwnClip ? hitBounds : transformRect(toHost, object.bbox),
        isTurned: isTurned(multiply(toHost, object.ctm)),
        data: {
          object,
          userToPage,
          hitBounds,
          isBackground: isBackground(object, hitBounds, page, objects.length),
          isBorder: isBorder(object, hitBounds, page),
        },
      };
    });
}

function isTurned([a, b, c, d]: Matrix<'user', 'page'>): boolean {
  const runsAlong = (one: number, other: number) => Math.abs(one) <= LEVEL_SLOPE * Math.abs(other);
  return !(runsAlong(b, a) && runsAlong(c, d)) && !(runsAlong(a, b) && runsAlong(d, c));
}

/** Where alone the items will show once they have been moved: clips that they share with others stay. Nothing for everywhere. */
export function stayingClip(page: PageGeometry, items: ObjectItem[]): Rect<'page'> | undefined {
  const chosen = new Map<ClipFrame, number>();
  for (const frame of items.flatMap(item => item.data.object.frames ?? [])) chosen.set(frame, (chosen.get(frame) ?? 0) + 1);
  const clips = items.flatMap(({ data: { object, userToPage } }) => {
    const moving = object.frames?.find(frame => chosen.get(frame) === frame.members);
    const clip = moving ? moving.around : object.clip;
    return clip ? [transformRect(userToHost(page, userToPage), clip)] : [];
  });
  return clips.length === items.length && clips.length > 0 ? bounds(clips) : undefined;
}

/**
 * A path that fills the page would take every click that is meant for the empty paper. A stamp or a letterhead is a form of the
 * page's size, however little it draws, and would take those meant for the objects below it too.
 */
function isBackground({ kind, isStamp }: InspectedObject, box: Rect<'page'>, page: PageGeometry, objectsOnPage: number): boolean {
  const fillsPage = box[0] <= 1 && box[1] <= 1 && box[2] >= page.width - 1 && box[3] >= page.height - 1;
  if (kind === 'form') return isStamp || (fillsPage && objectsOnPage > 1);
  return kind === 'path' && fillsPage;
}

function isBorder({ isFrame }: InspectedObject, [x0, y0, x1, y1]: Rect<'page'>, page: PageGeometry): boolean {
  return isFrame === true && (x1 - x0) * (y1 - y0) > BORDER_SHARE * page.width * page.height;
}

export function hitObject(items: ObjectItem[], point: Point<'page'>, scale: number, alt: boolean) {
  const reach = HAIRLINE_PIXELS / scale;
  function isPaper(item: ObjectItem): boolean {
    const { object, isBackground, isBorder } = item.data;
    return isBackground || (isBorder && isWithin(item, point, reach + object.lineWidth! * unitLength(object.ctm)));
  }
  function isHit(item: ObjectItem): boolean {
    const [x0, y0, x1, y1] = item.data.hitBounds;
    // A line is drawn at least a pixel wide, so it may show beside its box.
    const room = (side: number) => (item.kind === 'path' ? (side < reach ? reach : 1 / scale) : 0);
    const [across, down] = [room(x1 - x0), room(y1 - y0)];
    return contains<'page'>([x0 - across, y0 - down, x1 + across, y1 + down], point) && (alt || !isPaper(item));
  }
  const hits = items.filter(isHit);
  const lines = hits.filter(item => isLine(item, reach));
  let hit = hits.pop();
  while (hit && hits.length > 0 && isSeenThrough(hit, hits.at(-1)!, point, reach)) hit = hits.pop();
  // Two lines of a double rule are in reach of each other.
  if (hit && lines.includes(hit))
    return lines.reduceRight((best, line) => (distanceTo(line, point) < distanceTo(best, point) ? line : best));
  return hit ?? null;
}

function isLine({ kind, data: { hitBounds } }: ObjectItem, thickest: number): boolean {
  const [x0, y0, x1, y1] = hitBounds;
  return kind === 'path' && Math.min(x1 - x0, y1 - y0) < thickest;
}

function distanceTo({ data: { hitBounds } }: ObjectItem, [x, y]: Point<'page'>): number {
  const [x0, y0, x1, y1] = hitBounds;
  return Math.max(x0 - x, x - x1, y0 - y, y - y1, 0);
}

/** A border is drawn after what it surrounds. A click that is not on its line means what lies within. */
function isSeenThrough(item: ObjectItem, below: ObjectItem, point: Point<'page'>, reach: number): boolean {
  const [x0, y0, x1, y1] = item.data.hitBounds;
  const outer: Rect<'page'> = [x0 - reach, y0 - reach, x1 + reach, y1 + reach];
  const [left, top, right, bottom] = below.data.hitBounds;
  const surrounds = contains(outer, [left, top]) && contains(outer, [right, bottom]);
  return item.data.object.paint?.fill === false && surrounds && isWithin(item, point, reach);
}

/** Of a thin bar the line gets no more than a quarter at each edge, or there would be nothing within. */
function isWithin({ data }: ObjectItem, point: Point<'page'>, line: number): boolean {
  const [x0, y0, x1, y1] = data.hitBounds;
  const [across, down] = [Math.min(line, (x1 - x0) / 4), Math.min(line, (y1 - y0) / 4)];
  return contains([x0 + across, y0 + down, x1 - across, y1 - down], point);
}

/** Nothing when the objects allow it. */
export function refusal(capability: ObjectCapability, items: ObjectItem[]): string | undefined {
  const objects = items.map(item => item.data.object);
  const only = objects.length === 1 ? objects[0] : undefined;
  switch (capability) {
    case 'editForm':
      if (only?.kind !== 'form') return 'Select one form.';
      if (only.editForm?.enabled && only.editability.move) return undefined;
      return only.editForm?.reason ?? only.editability.reason ?? 'This form cannot be expanded safely.';
    case 'strokeWidth':
      if (objects.some(object => object.kind !== 'path' || !object.paint?.stroke)) return 'Select a stroked vector path.';
      return refusal('recolor', items);
    case 'extract':
      return only?.kind === 'image' ? undefined : 'Select one image XObject to extract.';
    default: {
      const unable = objects.find(object => !object.editability[capability]);
      return unable && (unable.editability.reason ?? 'This operation is unsafe for this object.');
    }
  }
}

/** Whether a move has taken most of what showed of the object behind a clip that stayed. The page's own edge doesn't count. */
export function hasSlippedBehindClip(before: ObjectItem, after: ObjectItem, page: PageGeometry): boolean {
  const [width, height] = pageSize(page);
  const areaOnPage = ([x0, y0, x1, y1]: Rect<'shown'>) =>
    Math.max(0, Math.min(x1, width) - Math.max(x0, 0)) * Math.max(0, Math.min(y1, height) - Math.max(y0, 0));
  const shareShown = ({ data: { object, userToPage } }: ObjectItem) =>
    areaOnPage(transformRect(userToPage, object.clipBBox ?? object.bbox)) / areaOnPage(transformRect(userToPage, object.bbox));
  return shareShown(after) < shareShown(before) / 2;
}
