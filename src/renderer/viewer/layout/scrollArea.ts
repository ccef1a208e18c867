// Lets a scrolling area of limited height stand for content of any height.
//
// Chromium's scrolling area ends at 33,554,432 device pixels and loses precision well before. Taller content is therefore
// seen through a window of `TALLEST_AREA` pixels, whose top lies at `origin` in the content. Wheel and touchpad move the view
// within that window pixel for pixel; the scroll bar's thumb moves through the whole content.

const TALLEST_AREA = 4_000_000;
/** At both ends area and content move alike for this long, so that no turn of the wheel meets an end too early. */
const END_ZONE = 100_000;
/** No wheel goes this far in one frame; the thumb does with every pixel. */
const LEAP = 4000;

export interface Heights {
  content: number;
  view: number;
}
/** Both are places in the content: the area's scroll offset is `top - origin`. */
export interface ScrollPlace {
  top: number;
  origin: number;
}

export const areaHeight = (contentHeight: number) => Math.min(contentHeight, TALLEST_AREA);

/** Takes an offset from one range to another, stretching only what lies between the end zones. */
function convert(offset: number, from: number, to: number): number {
  if (from === to || offset <= END_ZONE) return offset;
  if (offset >= from - END_ZONE) return offset + to - from;
  return END_ZONE + ((offset - END_ZONE) * (to - 2 * END_ZONE)) / (from - 2 * END_ZONE);
}

/** The origin with which the thumb tells truly where `top` lies in the content. */
export function originFor(top: number, { content, view }: Heights): number {
  return Math.round(top - convert(top, content - view, areaHeight(content) - view));
}

/** The place after the user has scrolled the area to `offset`. */
export function followScroll({ top, origin }: ScrollPlace, offset: number, { content, view }: Heights): ScrollPlace {
  if (Math.abs(origin + offset - top) < LEAP) return { top: origin + offset, origin };
  const shift = Math.round(convert(offset, areaHeight(content) - view, content - view) - offset);
  return { top: shift + offset, origin: shift };
}
