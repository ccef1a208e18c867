/*
 * Plays the viewer's life as a chain of scenes: `opened` makes the first, `then` derives the next
 * from changed inputs, and `scrolled`, `panned` and `rested` stand for what the user does in
 * between. The checks look at the page, the zoom and the view's corner, or ask with `under` which
 * spot of the document lies at a point of the view. Order matters, since each scene is decided by
 * comparing it with the one before.
 */
import { describe, expect, test } from 'vitest';
import { fakeTab } from '../../../../test/support/fakeEngineClient';
import type { PageInfo } from '../../../shared/documents';
import type { DocumentTab } from '../../state/types';
import { locate, rowOfPage } from './rows';
import { nextScene, panned, rested, scrolled, type Scene, type SceneInputs } from './scene';
import { areaHeight } from './scrollArea';

/**
 * The two heights agree, as without a horizontal scroll bar. Less the margins, 952 × 652 pixels
 * are left for a page.
 */
const SIZE = { width: 1000, height: 700, outerHeight: 700 };
const ids = (count: number) => Array.from({ length: count }, (_, index) => index + 1);

/** Pages of 600 × 800 pixels, 824 apart. */
const opened = (view: Partial<DocumentTab> = {}, count = 10) =>
  nextScene(undefined, { tab: { ...fakeTab('a', ids(count)), zoom: 0.75, ...view }, size: SIZE });

/** As in the window, the tab has taken over what the viewer decided. */
function then(scene: Scene, patch: Partial<DocumentTab>, inputs: Partial<SceneInputs> = {}): Scene {
  // The size object itself is handed on, because a scene compares sizes by identity and a copy
  // would count as a resize.
  return nextScene(scene, { size: scene.size, tab: { ...scene.tab, page: scene.page, zoom: scene.zoom, ...patch }, ...inputs });
}
const withPages = ({ tab }: Scene, pages: PageInfo[]) => ({ info: { ...tab.info, pages, pageCount: pages.length } });

/**
 * Rounding to four decimals lets `toEqual` compare positions that went through different zooms.
 */
function under(scene: Scene, x: number, y: number) {
  const { index, fx, fy } = locate(scene.rows, scene.content.width, scene.left + x, scene.top + y)!;
  return [index, fx.toFixed(4), fy.toFixed(4)];
}

describe('the current page', () => {
  test('is shown from its top when it is set from elsewhere, and in another tab', () => {
    // Row 3 starts at 24 + 3 * 824 and is shown 22 pixels above that, which keeps the outline of
    // the page before out of view.
    expect(then(opened(), { page: 3 }).top).toBe(3 * 824 + 2);
    expect(then(scrolled(opened(), 0, 300), { ...fakeTab('b'), zoom: 0.75 }).top).toBe(0);
  });

  test('follows the scrolling without moving the view', () => {
    // The page at a quarter of the view counts: 648 + 175 = 823 is still above the first row's
    // bottom at 824, 650 + 175 is past it.
    expect([648, 650].map(offset => scrolled(opened(), 0, offset).page)).toEqual([0, 1]);
    expect(then(scrolled(opened(), 0, 650), {})).toMatchObject({ page: 1, top: 650 });
  });

  test('stays the chosen one when its row cannot reach the top', () => {
    // All ten pages are about 1331 pixels tall here, so the view stops near 631, where the quarter
    // line lies on an earlier page. A resize must not choose the page anew.
    const scene = then(opened({ zoom: 0.1 }), { page: 9 });
    expect(then(scene, {}, { size: { ...SIZE, height: 650 } }).page).toBe(9);
  });

  test('comes along when a zoom into another page leaves it behind', () => {
    // This point lies on page index 4, while index 0 is current and leaves the view as the zoom
    // grows.
    const pointer = { x: 500, y: 600 };
    expect(then({ ...opened({ zoom: 0.1 }), anchor: { from: pointer, to: pointer } }, { zoom: 2 }).page).toBe(4);
  });
});

test.each([
  { why: 'leaps in quick succession are a rush', offset: 6000, time: 16, rushing: true },
  { why: 'a leap after a pause is none', offset: 6000, time: 500, rushing: false },
  { why: 'nor is a step of the wheel after a leap', offset: 3100, time: 16, rushing: false },
])('$why', ({ offset, time, rushing }) => {
  // A leap is more than two views, 1400 pixels. `then` has to carry its time over, or the second
  // leap could not be told from a first.
  const leapt = then(scrolled(opened(), 0, 3000, 0), {});
  expect([leapt.rushing, scrolled(leapt, 0, offset, time).rushing]).toEqual([false, rushing]);
});

describe('the spot that is read stays', () => {
  const reading = scrolled(opened(), 0, 2000);

  test('in the middle through a zoom', () => {
    expect(under(then(reading, { zoom: 3 }), 500, 350)).toEqual(under(reading, 500, 350));
  });

  test('where an anchor takes it, once', () => {
    const zoomed = then({ ...reading, anchor: { from: { x: 400, y: 100 }, to: { x: 500, y: 350 } } }, { zoom: 3 });
    expect(under(zoomed, 500, 350)).toEqual(under(reading, 400, 100));
    // The new scene does not take the anchor along, so the second zoom goes by the middle of the
    // view.
    expect(under(then(zoomed, { zoom: 4 }), 500, 350)).toEqual(under(zoomed, 500, 350));
  });

  test('as far from the corner of its page when pages are turned', () => {
    const turned = reading.tab.info.pages.map(page => ({ ...page, width: 800, height: 600 }));
    // Each of the two pages above loses 200 pixels of height, while the distance from the page's
    // own corner stays.
    expect(then(reading, withPages(reading, turned)).top).toBeCloseTo(2000 - 2 * 200);
  });

  test('unless its page is gone: then the current one is shown', () => {
    expect(then(reading, { ...withPages(reading, reading.tab.info.pages.slice(0, 2)), page: 1 }).top).toBe(826);
  });
});

describe('a fitted zoom', () => {
  test.each([
    { view: { fit: 'width' }, zoom: 952 / 800 },
    { view: { fit: 'width', rotation: 90 }, zoom: 952 / (3200 / 3) },
    { view: { fit: 'width', layout: 'cover' }, zoom: 932 / 1600 },
    { view: { fit: 'page' }, zoom: 652 / (3200 / 3) },
  ] as const)('of $view', ({ view, zoom }) => {
    // At zoom 1 the page measures 800 × 3200 / 3 pixels. A cover layout fits two widths and their
    // gap, hence 932 / 1600 even for the lone first page.
    expect(opened(view)).toMatchObject({ zoom: expect.closeTo(zoom, 6), top: 0, content: { width: 1000 } });
  });

  test('follows the window, with the top of the page kept in view, but not a page of another size', () => {
    const fitted = opened({ fit: 'width' });
    expect(then(fitted, {}, { size: { ...SIZE, width: 1648 } })).toMatchObject({ zoom: 2, top: 0 });
    const pages = fitted.tab.info.pages.map(page => (page.index ? { ...page, width: 1200 } : page));
    // The page list is new, but the page being read kept its size, so this alone does not fit
    // anew.
    const withWide = then(fitted, withPages(fitted, pages));
    expect(then(withWide, { page: 1 }).zoom).toBe(fitted.zoom);
    expect(then(withWide, { page: 1 }, { presenting: true }).zoom).toBeLessThan(fitted.zoom);
  });

  test('follows the page that is read when that is turned', () => {
    const fitted = opened({ fit: 'width' });
    const [first, ...others] = fitted.tab.info.pages;
    const turned = withPages(fitted, [{ ...first!, width: first!.height, height: first!.width }, ...others]);
    // The page is matched by its id and found to have other sides, which calls for a new fit.
    expect(then(fitted, turned).zoom).toBeCloseTo(952 / (3200 / 3));
  });

  test('shows its page whole beside a wider one', () => {
    const { info } = fakeTab('a');
    // The wide page stretches the content to about 1952 pixels, so the first page is centred in it
    // and the view has to start at 476, not at 0.
    const scene = opened({ fit: 'width', info: { ...info, pages: info.pages.with(2, { ...info.pages[2]!, width: 1200 }) } });
    expect([under(scene, 24, 24), under(scene, 976, 24)].map(([, fx]) => Number(fx))).toEqual([
      expect.closeTo(0),
      expect.closeTo(1),
    ]);
  });
});

test.each([
  { why: 'in view moves nothing', view: {}, rect: [100, 100, 140, 110], left: 0, top: 0 },
  { why: 'below the view comes to the middle', view: {}, rect: [100, 700, 140, 710], left: 0, top: 24 + 705 - 350 },
  {
    why: 'on a turned page is looked for where it is drawn',
    view: { rotation: 180, zoom: 3 },
    rect: [200, 100, 240, 110],
    left: 24 + 1520 - 500,
    top: 24 + 2780 - 350,
  },
] as const)('a hit $why', ({ view, rect, left, top }) => {
  // The reveal goes to a second scene because the first one ignores it. On the turned page, x from
  // 200 to 240 becomes 360 to 400, times 4 pixels a point, with its middle at 1520.
  expect(then(opened(view), {}, { reveal: { rect: [...rect] } })).toMatchObject({ left, top });
});

describe('content taller than any scrolling area', () => {
  // Each page is about 68,267 pixels tall, which makes some 136.6 million in all, against an area
  // of 4 million.
  const long = opened({ zoom: 64 }, 2000);
  const lastOffset = areaHeight(long.content.height) - SIZE.height;
  const offsetOf = (scene: Scene) => scene.top - scene.origin;

  test.each([0, 1, 700, 1999])('has page index %i within reach', page => {
    const scene = then(long, { page });
    expect(scene.top).toBe(rowOfPage(scene.rows, page)!.top - (page ? 22 : 24));
    expect(offsetOf(scene) >= 0 && offsetOf(scene) <= lastOffset).toBe(true);
  });

  test('moves with the wheel pixel for pixel, and does not move when the thumb is put right', () => {
    const middle = then(long, { page: 1000 });
    // A move under 4000 pixels leaves the origin alone, so offset and top change by the same 120.
    const moved = scrolled(middle, 0, offsetOf(middle) + 120);
    expect([moved.top, rested(moved).top]).toEqual([expect.closeTo(middle.top + 120), expect.closeTo(middle.top + 120)]);
    // Here 120 pixels of content are worth only about 3 of the thumb's way.
    expect(offsetOf(rested(moved)) - offsetOf(middle)).toBeLessThan(10);
  });

  test('is crossed from end to end by the thumb', () => {
    // The jump exceeds 4000 pixels, so the offset is converted to the whole content. Rounding the
    // origin may cost a fraction of a pixel.
    const end = scrolled(long, 0, lastOffset);
    expect(Math.abs(end.top - panned(long, 0, Infinity).top)).toBeLessThan(1);
    // The extra 100 is stretched to about 3590 pixels of content. Exactly halfway, the quarter
    // line would still fall on page index 999.
    expect([end.page, scrolled(end, 0, lastOffset / 2 + 100).page, scrolled(end, 0, 0).top]).toEqual([1999, 1000, 0]);
  });
});
