// Where an editor's bar goes, so that it covers no text and can be reached. All boxes are in the screen's directions.
import { clamp } from '../../../../shared/clamp';
import { areaOf, boxAt, grown, hits, shared, within, type Box, type Size } from './boxes';

export interface BarScene {
  frame: Box;
  row: Size;
  /** The upright strip; not offered to a bar with a notice. */
  column?: Size;
  visible: Box;
  /** Other pages and other paragraphs. */
  blocked: Box[];
  ownText: Box[];
  rtl: boolean;
  /** The context toolbar is shown. */
  dock: boolean;
}

export interface BarPlace {
  x: number;
  y: number;
  slot: 'outside' | 'inside' | 'docked' | 'forced';
  column: boolean;
  /** Of a forced place: how much text it hid when it was chosen. */
  covered?: number;
}

const BAR_GAP = 6;
/** At the right, for the width grip. */
const HANDLE_ROOM = 22;
const FAR_AWAY = 40;
const FURTHEST = 480;
const STEP = 12;
const ROW_STEP = 16;
const INSIDE_ROW_STEP = 10;
const TEXT_GAP = 3;

/** `from`, then ever further to both sides of it, between `low` and `high`. */
function* slide(from: number, low: number, high: number, step: number): Generator<number> {
  for (let distance = 0; from + distance <= high || from - distance >= low; distance += step) {
    for (const position of distance ? [from + distance, from - distance] : [from])
      if (low <= position && position <= high) yield position;
  }
}

export function placeBar(scene: BarScene): BarPlace {
  const { frame, visible, row } = scene;
  const under = frame.bottom + BAR_GAP;
  if (!hits(grown(frame, FAR_AWAY), visible)) return { x: startOf(scene), y: under, slot: 'outside', column: false };
  for (const place of outsidePlaces(scene)) if (isFree(scene, place)) return place;
  for (const place of gridPlaces(scene, grown(shared(frame, visible), -TEXT_GAP), 'inside'))
    if (isFree(scene, place)) return place;
  if (scene.dock) return { x: 0, y: 0, slot: 'docked', column: false };

  let best: BarPlace | undefined;
  for (const place of gridPlaces(scene, visible, 'forced')) {
    const area = covered(scene, place);
    if (!best || area < best.covered!) best = { ...place, covered: area };
  }
  const last: BarPlace = {
    x: visibleStart(scene),
    y: clamp(under, visible.top, visible.bottom - row.height),
    slot: 'forced',
    column: false,
  };
  return best ?? { ...last, covered: covered(scene, last) };
}

export function barStillFits(scene: BarScene, place: BarPlace): boolean {
  if (place.slot === 'docked') return scene.dock;
  if (place.column && !scene.column) return false;
  if (place.slot !== 'forced') return isFree(scene, place);
  return within(boxOf(scene, place), scene.visible) && covered(scene, place) <= (place.covered ?? 0) + 1;
}

function boxOf({ row, column }: BarScene, place: BarPlace): Box {
  return boxAt(place.x, place.y, place.column ? column! : row);
}

function isFree(scene: BarScene, place: BarPlace): boolean {
  const bar = boxOf(scene, place);
  const own = place.slot === 'outside' ? [grown(scene.frame, BAR_GAP - 1)] : scene.ownText.map(line => grown(line, TEXT_GAP));
  const isHit = (box: Box) => hits(bar, box);
  return within(bar, scene.visible) && !own.some(isHit) && !scene.blocked.some(isHit);
}

function covered(scene: BarScene, place: BarPlace): number {
  const bar = boxOf(scene, place);
  return [...scene.blocked, ...scene.ownText].reduce((sum, box) => sum + areaOf(shared(bar, box)), 0);
}

function startOf({ frame, row, rtl }: BarScene): number {
  return rtl ? frame.right - row.width : frame.left;
}

function visibleStart(scene: BarScene): number {
  return clamp(startOf(scene), scene.visible.left, scene.visible.right - scene.row.width);
}

/** The x of a bar on either side of the frame, the nearer side first. */
function sides({ frame, rtl }: BarScene, { width }: Size, distance: number): number[] {
  const both = [frame.right + HANDLE_ROOM + distance, frame.left - BAR_GAP - width - distance];
  return rtl ? both.reverse() : both;
}

function* outsidePlaces(scene: BarScene): Generator<BarPlace> {
  const { frame, visible, row, column } = scene;
  const outside = (x: number, y: number): BarPlace => ({ x, y, slot: 'outside', column: false });
  const start = visibleStart(scene);
  const [under, above] = [frame.bottom + BAR_GAP, frame.top - BAR_GAP - row.height];
  yield outside(start, under);
  yield outside(start, above);
  for (const x of sides(scene, row, 0)) yield outside(x, clamp(frame.top, visible.top, visible.bottom - row.height));
  if (column) yield* alongSides(scene, column, 0);
  for (let distance = 0; distance <= FURTHEST; distance += STEP) {
    const low = Math.max(visible.left, frame.left - row.width - distance);
    const high = Math.min(visible.right - row.width, frame.right + distance);
    for (const y of [under + distance, above - distance]) for (const x of slide(start, low, high, ROW_STEP)) yield outside(x, y);
    yield* alongSides(scene, row, distance);
    if (column && distance > 0) yield* alongSides(scene, column, distance);
  }
}

function* alongSides(scene: BarScene, shape: Size, distance: number): Generator<BarPlace> {
  const { frame, visible } = scene;
  const from = clamp(frame.top, visible.top, visible.bottom - shape.height);
  const low = Math.max(visible.top, frame.top - shape.height - distance);
  const high = Math.min(visible.bottom - shape.height, frame.bottom + distance);
  for (const x of sides(scene, shape, distance)) {
    for (const y of slide(from, low, high, STEP)) yield { x, y, slot: 'outside', column: shape === scene.column };
  }
}

/** From the bottom upward. Inside the frame the search begins where lines end, elsewhere where they start. */
function* gridPlaces({ row, column, rtl }: BarScene, area: Box, slot: 'inside' | 'forced'): Generator<BarPlace> {
  for (const shape of column ? [row, column] : [row]) {
    const lastX = area.right - shape.width;
    const from = rtl === (slot === 'inside') ? area.left : lastX;
    for (let y = area.bottom - shape.height; y >= area.top; y -= slot === 'inside' ? INSIDE_ROW_STEP : STEP) {
      for (const x of slide(from, area.left, lastX, STEP)) yield { x, y, slot, column: shape === column };
    }
  }
}
