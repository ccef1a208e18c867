// How long a worker may stay silent in a call. All times are in milliseconds, before the client's scale.
import type { PageInfo } from '../../shared/documents';
import { DRAWS, LISTS, READS_TEXT, SAVES, WALKS, type Args } from './operationClasses';

const SECOND = 1000;
export const MiB = 1024 * 1024;

const DRAW_LIMIT = 180 * SECOND;
const DRAW_LIMIT_PER_MEGAPIXEL = 24 * SECOND;
const TEXT_LIMIT = 30 * SECOND;
const LIST_LIMIT = 120 * SECOND;
const OPEN_LIMIT = 90 * SECOND;
const SAVE_LIMIT = 120 * SECOND;
const SIZE_LIMIT_PER_MB = SECOND;
export const OTHER_LIMIT = 480 * SECOND;
export const START_LIMIT = 60 * SECOND;
const HANDOVER_AFTER = 4 * SECOND;
const HANDOVER_AT_LATEST = 30 * SECOND;
export const CLOSE_GRACE = 1500;
export const SCOUT_IDLE = 30 * SECOND;
/** How long one page may keep others from a scout before they get another. */
export const SCOUT_PATIENCE = SECOND;

/** A drawing's limit stays at least this many times above what the page is expected to take. */
const MARGIN = 4;
const LETTER = { width: 612, height: 792 };

/** The largest drawing of a page that came to an end. */
export interface DrawEvidence {
  megapixels: number;
  ms: number;
}

export interface LimitContext {
  page?: Pick<PageInfo, 'width' | 'height'>;
  /** The size of the file as opened. */
  bytes?: number;
  patience?: number;
  evidence?: DrawEvidence;
}

interface DrawingArgs {
  dpi?: number;
  scale?: number;
  dpr?: number;
  rect?: [number, number, number, number];
}

export function megapixels(args: Args, page: LimitContext['page'] = LETTER): number {
  const { dpi, scale = 1, dpr, rect } = args as DrawingArgs;
  const factor = dpi ? dpi / 72 : scale * (dpr || 1);
  const width = rect ? rect[2] - rect[0] : page.width;
  const height = rect ? rect[3] - rect[1] : page.height;
  const pixels = Math.abs(width * factor * height * factor);
  return Number.isFinite(pixels) ? pixels / 1e6 : 0;
}

/** Cautiously, the time is taken to grow with the square of the size. */
function predicted(evidence: DrawEvidence, size: number): number {
  const ratio = Math.max(1, size / Math.max(evidence.megapixels, 0.001));
  return evidence.ms * ratio * ratio;
}

function drawLimit(size: number): number {
  return DRAW_LIMIT + size * DRAW_LIMIT_PER_MEGAPIXEL;
}

/** Whether a drawing of `size` megapixels is expected to end well within its limit. */
export function drawsInTime(evidence: DrawEvidence, size: number, scale: number): boolean {
  return predicted(evidence, size) <= (drawLimit(size) * scale) / MARGIN;
}

export function stuckLimit(method: string, args: Args, context: LimitContext = {}): number {
  const forSize = Math.ceil((context.bytes ?? 0) / MiB) * SIZE_LIMIT_PER_MB;
  if (method === 'core.open') return OPEN_LIMIT + forSize;
  if (SAVES.has(method)) return SAVE_LIMIT + forSize;
  return limitOfWork(method, args, context) * Math.max(1, context.patience ?? 1);
}

function limitOfWork(method: string, args: Args, { page, evidence }: LimitContext): number {
  if (DRAWS.has(method)) {
    const size = megapixels(args, page);
    return Math.round(Math.max(drawLimit(size), evidence ? MARGIN * predicted(evidence, size) : 0));
  }
  if (WALKS.has(method)) return drawLimit(1);
  if (READS_TEXT.has(method)) return TEXT_LIMIT;
  if (LISTS.has(method)) return LIST_LIMIT;
  return OTHER_LIMIT;
}

/** How long a save may. Nothing speeds it up, and other pages are none the slower for it. */
export const HANDOVER_FROM_SAVE = SECOND;

/** How long a read may hold up other calls. A document whose reads are all slow gains nothing by moving early. */
export function handoverAfter(slowest: number, scale: number): number {
  return Math.min(Math.max(HANDOVER_AFTER * scale, 2 * slowest), HANDOVER_AT_LATEST * Math.max(scale, 1));
}
