import { expect, test } from 'vitest';
import type { InspectedObject, InspectedPage } from '../../../shared/operations/objects';
import { identity } from '../../geometry';
import type { PageGeometry } from '../../host/types';
import { hasSlippedBehindClip, hitObject, objectItems, stayingClip } from './objectItems';

const page = { width: 600, height: 800, viewToPage: identity, pageToView: identity } as PageGeometry;
const ctm = identity as number[];
const logo = { id: 'logo', kind: 'image', bbox: [0, 0, 100, 100], ctm };
const sheet = { id: 'sheet', kind: 'form', bbox: [0, 0, 600, 800], ctm };
const smaller = { ...sheet, bbox: [0, 0, 300, 400] };
const outline = (...bbox: number[]) => ({ id: 'outline', kind: 'path', bbox, ctm, paint: { fill: false } });
const frame = (...bbox: number[]) => ({ ...outline(...bbox), isFrame: true, lineWidth: 2 });

test.each([
  { why: 'a letterhead lets the click through', objects: [logo, sheet], alt: false, hit: 'logo' },
  { why: 'Alt reaches it', objects: [logo, sheet], alt: true, hit: 'sheet' },
  { why: 'a form that is all of its page needs no Alt', objects: [sheet], alt: false, hit: 'sheet' },
  { why: 'a smaller form is on top', objects: [logo, smaller], alt: false, hit: 'sheet' },
  { why: 'a stamp on a page that was enlarged is not', objects: [logo, { ...smaller, isStamp: true }], alt: false, hit: 'logo' },
  { why: 'a border lets the click through', objects: [logo, outline(0, 0, 500, 500)], alt: false, hit: 'logo' },
  {
    why: 'also around a thin bar',
    objects: [{ ...logo, bbox: [0, 47, 100, 56] }, outline(0, 47, 100, 56)],
    alt: false,
    hit: 'logo',
  },
  { why: 'but not where it is empty', objects: [outline(0, 0, 500, 500)], alt: false, hit: 'outline' },
  { why: 'unless it is a frame around much of the page', objects: [frame(0, 0, 500, 500)], alt: false, hit: undefined },
  { why: 'which is hit on its line', objects: [frame(44.5, 0, 500, 500)], alt: false, hit: 'outline' },
  { why: 'and a smaller one anywhere', objects: [frame(0, 0, 300, 300)], alt: false, hit: 'outline' },
  { why: 'nor on its line', objects: [{ ...logo, bbox: [49, 0, 99, 99] }, outline(49, 0, 500, 500)], alt: false, hit: 'outline' },
  { why: 'nor on the pixel beside its box', objects: [logo, outline(50.8, 0, 500, 500)], alt: false, hit: 'outline' },
  { why: 'a curve over a larger picture is hit', objects: [logo, outline(20, 20, 80, 80)], alt: false, hit: 'outline' },
  {
    why: 'of a double rule the nearer line is hit',
    objects: [{ ...outline(0, 49, 99, 50), id: 'upper' }, outline(0, 52, 99, 52.2)],
    alt: false,
    hit: 'upper',
  },
])('$why', ({ objects, alt, hit }) => {
  const items = objectItems(page, { objects: objects as InspectedObject[], userToPage: identity as number[] } as InspectedPage);
  expect(hitObject(items, [50, 50], 1, alt)?.id).toBe(hit);
});

test.each([
  { why: 'a picture that has left its clip is missed', bbox: [300, 0, 400, 100], clipBBox: [300, 0, 300, 100], slipped: true },
  { why: 'not one that only touches its edge', bbox: [110, 0, 210, 100], clipBBox: [110, 0, 200, 100], slipped: false },
  { why: 'nor one that hangs over the page', bbox: [590, 0, 690, 100], clipBBox: [590, 0, 600, 100], slipped: false },
])('$why', ({ bbox, clipBBox, slipped }) => {
  const objects = [logo, { ...logo, bbox, clipBBox }] as InspectedObject[];
  const [before, after] = objectItems(page, { objects, userToPage: identity as number[] } as InspectedPage);
  expect(hasSlippedBehindClip(before!, after!, page)).toBe(slipped);
});

test('a cropped picture is as large as it is seen, and what shares a clip is held back by it until all of it moves', () => {
  const clip = [0, 0, 60, 100];
  const own = { ...logo, clipBBox: clip, clip, frames: [{ members: 1, around: [0, 0, 90, 90] }] };
  const frame = { members: 2 };
  const sharing = ['a', 'b'].map(id => ({ ...logo, id, clipBBox: clip, clip, frames: [frame] }));
  const objects = [own, ...sharing, logo] as InspectedObject[];
  const items = objectItems(page, { objects, userToPage: identity as number[] } as InspectedPage);
  expect(items.map(item => item.bounds[2])).toEqual([60, 100, 100, 100]);
  const heldBackBy = (...places: number[]) =>
    stayingClip(
      page,
      places.map(place => items[place]!),
    );
  expect([heldBackBy(0), heldBackBy(1), heldBackBy(1, 2), heldBackBy(1, 3)]).toEqual([
    [0, 0, 90, 90],
    clip,
    undefined,
    undefined,
  ]);
});
