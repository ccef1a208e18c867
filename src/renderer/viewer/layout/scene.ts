// What the viewer shows, and how that follows from what it showed before. It is decided before anything is drawn, so the
// document never jumps, and no page is given up or asked for on account of a position that nobody sees.
import { clamp } from '../../../shared/clamp';
import type { Rect } from '../../../shared/pageSpaces';
import { transformRect, viewMatrix } from '../../geometry';
import type { DocumentTab } from '../../state/types';
import { fitZoom } from './fitZoom';
import {
  areaOfPage,
  bottomOf,
  contentSize,
  CSS_DPI,
  layOutRows,
  leftOf,
  locate,
  MARGIN,
  place,
  rowAt,
  rowOfPage,
  type Position,
  type Row,
  type Size,
} from './rows';
import { followScroll, originFor, type Heights } from './scrollArea';

/** What a page draws beyond its edge, rounding included. */
const PAGE_OUTLINE = 2;

/** The room inside the scroll bars. */
export interface ViewerSize extends Size {
  /** With the horizontal scroll bar. Pages are fitted to this, since a fit that depended on the bar could flicker for good. */
  outerHeight: number;
}
/** What lay under `from` before a zoom lies under `to` after it. Both count from the viewer's corner. */
export interface ZoomAnchor {
  from: Position;
  to: Position;
}
/** A request to show the top of the current page, or a rectangle on it. Each object is heeded once. */
export interface Reveal {
  rect?: Rect<'shown'>;
}

export interface SceneInputs {
  tab: DocumentTab;
  size: ViewerSize;
  reveal?: Reveal;
  presenting?: boolean;
}
export interface Scene extends SceneInputs {
  /** The viewer decides these two itself, by scrolling and by fitting, and the tab follows. */
  page: number;
  zoom: number;
  rows: Row[];
  content: Size;
  /** The view's corner in the content. */
  left: number;
  top: number;
  /** See `scrollArea.ts`. */
  origin: number;
  anchor?: ZoomAnchor;
  /** When the user last scrolled by more than two views at once. */
  leaptAt?: number;
  /** One leap follows another, as under a fast thumb: a page would be gone before it was drawn. */
  rushing?: boolean;
}

/** A rush is over when no leap has come for this long. */
export const RUSH_MS = 80;

const heightsOf = ({ content, size }: Scene): Heights => ({ content: content.height, view: size.height });
export const centreOf = ({ width, height }: Size): Position => ({ x: width / 2, y: height / 2 });

function movedTo(scene: Scene, left: number, wantedTop: number): Scene {
  const top = clamp(wantedTop, 0, scene.content.height - scene.size.height);
  return {
    ...scene,
    left: clamp(left, 0, scene.content.width - scene.size.width),
    top,
    origin: originFor(top, heightsOf(scene)),
  };
}

/** The page a quarter down the view becomes the current one. */
function withPageInView(scene: Scene): Scene {
  const row = rowAt(scene.rows, scene.top + scene.size.height / 4);
  return { ...scene, page: row?.pages[0]!.index ?? scene.page };
}

/** After the user has scrolled the area to these offsets. */
export function scrolled(scene: Scene, left: number, offset: number, time = 0): Scene {
  const next = followScroll(scene, offset, heightsOf(scene));
  const leaptAt = Math.abs(next.top - scene.top) > 2 * scene.size.height ? time : undefined;
  const rushing = leaptAt !== undefined && scene.leaptAt !== undefined && leaptAt - scene.leaptAt < RUSH_MS;
  return withPageInView({ ...scene, left, ...next, leaptAt, rushing });
}

/** After the user has moved the view to this corner by other means than scrolling. */
export function panned(scene: Scene, left: number, top: number): Scene {
  return withPageInView(movedTo(scene, left, top));
}

/** The same view, with the thumb put back where it belongs. */
export function rested(scene: Scene): Scene {
  const origin = originFor(scene.top, heightsOf(scene));
  return origin === scene.origin ? scene : { ...scene, origin };
}

function atCurrentRow(scene: Scene, { centred = false } = {}): Scene {
  const row = rowOfPage(scene.rows, scene.page);
  if (!row) return movedTo(scene, scene.left, scene.top);
  // A row wider than the view is shown from its left edge.
  const centredLeft = leftOf(row, scene.content.width) - Math.max(MARGIN, (scene.size.width - row.width) / 2);
  // The whole margin would bring the outline of the page before into view.
  const top = row === scene.rows[0] ? 0 : row.top - MARGIN + PAGE_OUTLINE;
  return movedTo(scene, centred ? centredLeft : scene.left, top);
}

function standsAtCurrentRow(scene: Scene): boolean {
  return Math.abs(atCurrentRow(scene).top - scene.top) < 1;
}

/** Moves only along the axes on which the rectangle is not in view, and then brings it to the middle. */
function withRectInView(scene: Scene, rect: Rect<'shown'>): Scene {
  const page = scene.tab.info.pages[scene.page];
  const area = areaOfPage(scene.rows, scene.content.width, scene.page);
  if (!page || !area) return scene;
  const turned = transformRect(viewMatrix(page.width, page.height, scene.tab.rotation), rect);
  const [x0, y0, x1, y1] = turned.map(points => points * scene.zoom * CSS_DPI) as Rect<'view'>;
  const bring = (from: number, to: number, start: number, length: number) =>
    from >= start && to <= start + length ? start : from - Math.max(0, length - (to - from)) / 2;
  return movedTo(
    scene,
    bring(area.x + x0, area.x + x1, scene.left, scene.size.width),
    bring(area.y + y0, area.y + y1, scene.top, scene.size.height),
  );
}

/** Keeps a spot of the document where it was on screen, through a zoom or a change of the pages. */
function anchored(before: Scene, scene: Scene): Scene {
  const zoomed = scene.zoom !== before.zoom;
  const { from, to } = (zoomed && before.anchor) || { from: centreOf(before.size), to: centreOf(scene.size) };
  const spot = locate(before.rows, before.content.width, before.left + from.x, before.top + from.y);
  const point = spot && place(scene.rows, scene.content.width, spot, zoomed ? 'fractions' : 'distance');
  if (!point) return atCurrentRow(scene);
  const moved = movedTo(scene, point.x - to.x, point.y - to.y);
  // Commands act on the current page, so a zoom into another page must not leave it behind.
  const row = rowOfPage(moved.rows, moved.page);
  const isInView = row && bottomOf(row) > moved.top && row.top < moved.top + moved.size.height;
  return isInView || !zoomed ? moved : withPageInView(moved);
}

function isSameArrangement(a: DocumentTab, b: DocumentTab): boolean {
  return a.info.docId === b.info.docId && a.layout === b.layout && a.rotation === b.rotation;
}

/** The page that is read was turned, cropped or resized. */
function wasReshaped(before: DocumentTab, { info, page }: DocumentTab): boolean {
  if (before.info.pages === info.pages) return false;
  const now = info.pages[page];
  const earlier = before.info.pages.find(({ id }) => id === now?.id);
  return earlier !== undefined && (earlier.width !== now!.width || earlier.height !== now!.height);
}

function zoomFor(before: Scene | undefined, { tab, size, presenting }: SceneInputs): number {
  if (!tab.fit) return tab.zoom;
  // Turning to a page of another size does not fit anew, but an audience has to see all of it.
  const stillFits =
    before?.tab.fit === tab.fit &&
    isSameArrangement(before.tab, tab) &&
    !wasReshaped(before.tab, tab) &&
    before.size.width === size.width &&
    before.size.outerHeight === size.outerHeight &&
    (tab.zoom === before.zoom || tab.zoom === before.tab.zoom) &&
    !(presenting && before.page !== tab.page);
  return stillFits ? before.zoom : fitZoom(tab, tab.fit, { width: size.width, height: size.outerHeight });
}

/** The new rows, seen from the old position. */
function laidOut(before: Scene | undefined, inputs: SceneInputs): Scene {
  const { tab, size } = inputs;
  const zoom = zoomFor(before, inputs);
  const keepsRows =
    before?.zoom === zoom &&
    before.tab.info.pages === tab.info.pages &&
    isSameArrangement(before.tab, tab) &&
    (tab.layout !== 'single' || before.page === tab.page);
  const rows = keepsRows ? before.rows : layOutRows(tab.info.pages, { ...tab, zoom });
  const { left = 0, top = 0, origin = 0 } = before ?? {};
  return { ...inputs, page: tab.page, zoom, rows, content: contentSize(rows, size.width), left, top, origin };
}

function positioned(before: Scene | undefined, scene: Scene): Scene {
  if (!before || !isSameArrangement(before.tab, scene.tab)) return atCurrentRow(scene, { centred: true });
  const { fit } = scene.tab;
  if (fit && scene.zoom !== before.zoom) {
    // A page that was fitted whole, or stood at its top, still does. One that was read further down stays at its line.
    const fromTop = fit === 'page' || scene.page !== before.page || standsAtCurrentRow(before);
    const atRow = atCurrentRow(scene, { centred: true });
    return fromTop ? atRow : { ...anchored(before, scene), left: atRow.left };
  }
  if (scene.page !== before.page) return atCurrentRow(scene);
  if (scene.rows !== before.rows) return anchored(before, scene);
  return scene.size === before.size
    ? { ...scene, leaptAt: before.leaptAt, rushing: before.rushing }
    : movedTo(scene, scene.left, scene.top);
}

export function nextScene(before: Scene | undefined, inputs: SceneInputs): Scene {
  const scene = positioned(before, laidOut(before, inputs));
  if (!before || !inputs.reveal || inputs.reveal === before.reveal) return scene;
  return inputs.reveal.rect ? withRectInView(scene, inputs.reveal.rect) : atCurrentRow(scene);
}
