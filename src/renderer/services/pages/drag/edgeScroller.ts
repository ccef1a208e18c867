// Scrolls a list while a drag stays near its top or bottom edge.

/** So that a drag which only passes an edge scrolls nothing. */
const EDGE_SCROLL_DELAY_MS = 180;
/** In pixels a frame. */
const SLOWEST = 4;
const FASTEST = 24;

export interface EdgeScroller {
  at(pointerY: number): void;
  stop(): void;
}

/** Negative upwards; the deeper in the band, the faster. */
export function edgeSpeed(y: number, { top, bottom }: { top: number; bottom: number }, band: number): number {
  const speedAt = (depth: number) => Math.round(SLOWEST + (FASTEST - SLOWEST) * Math.min(1, depth / band));
  if (y < top + band) return -speedAt(top + band - y);
  return y > bottom - band ? speedAt(y - (bottom - band)) : 0;
}

/** `onScroll` follows every step that has moved the list. */
export function edgeScroller(scroller: HTMLElement, onScroll: () => void, band = 56): EdgeScroller {
  let y = 0;
  let inBandSince = 0;
  let frame: number | undefined;
  const speedNow = () => edgeSpeed(y, scroller.getBoundingClientRect(), band);

  function step(): void {
    const speed = speedNow();
    frame = speed ? requestAnimationFrame(step) : undefined;
    if (!speed || performance.now() - inBandSince < EDGE_SCROLL_DELAY_MS) return;
    const before = scroller.scrollTop;
    scroller.scrollTop += speed;
    if (scroller.scrollTop !== before) onScroll();
  }

  return {
    at(pointerY) {
      y = pointerY;
      if (frame !== undefined || !speedNow()) return;
      inBandSince = performance.now();
      frame = requestAnimationFrame(step);
    },
    stop() {
      if (frame !== undefined) cancelAnimationFrame(frame);
      frame = undefined;
    },
  };
}
