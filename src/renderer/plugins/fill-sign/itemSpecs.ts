// What each Fill & Sign item is as an annotation, and how large.
import type { AnnotationSpec, RGB } from '../../../shared/operations/annots';
import type { Point, Rect } from '../../../shared/pageSpaces';
import type { SignItem } from '../../../shared/requests';
import { readPreference } from '../../kit/preferences';
import { fitText } from '../../services/annotations/editors/textBoxes';
import { base64ToBytes } from '../../services/annotations/pictures/signStore';
import type { Placement, SignKind } from './placing';

type Size = [width: number, height: number];
type Picture = Pick<SignItem, 'width' | 'height'>;

export const TEXT_SIZE = 12;
const BLACK: RGB = [0, 0, 0];
const DATE_KEY = 'pellix.fillsign.dateFormat';
const PICTURE_ROOM: Record<SignKind, Size> = { signature: [160, 54], initials: [64, 34] };
const FIELD_INSET = 2;
const MARK_SIZE: Size = [12, 12];
const PEN = { type: 'Ink', color: BLACK, borderWidth: 1.6 } as const;

export const TYPED = { intent: 'FreeTextTypeWriter', fontSize: TEXT_SIZE, textColor: BLACK, borderWidth: 0 } as const;

function largestWithin({ width, height }: Picture, [roomAcross, roomDown]: Size): Size {
  const factor = Math.min(roomAcross / width, roomDown / height);
  return [width * factor, height * factor];
}

function around([x, y]: Point<'shown'>, [width, height]: Size): Rect<'shown'> {
  return [x - width / 2, y - height / 2, x + width / 2, y + height / 2];
}

/** The picture in the middle of a signature field, as large as it fits. */
export function fitInside(picture: Picture, [x0, y0, x1, y1]: Rect<'shown'>): Rect<'shown'> {
  const room: Size = [Math.max(1, x1 - x0 - 2 * FIELD_INSET), Math.max(1, y1 - y0 - 2 * FIELD_INSET)];
  return around([(x0 + x1) / 2, (y0 + y1) / 2], largestWithin(picture, room));
}

export function formatToday(now = new Date()): string {
  const twoDigits = (value: number) => String(value).padStart(2, '0');
  return (readPreference(DATE_KEY) || 'DD/MM/YYYY')
    .replace('DD', twoDigits(now.getDate()))
    .replace('MM', twoDigits(now.getMonth() + 1))
    .replace('YYYY', String(now.getFullYear()));
}

/** What a text or a date shows under the pointer. */
export function wordsOf(kind: 'text' | 'date'): string {
  return kind === 'date' ? formatToday() : 'Text';
}

/** Words begin at the point; everything else has its middle there. */
export function placedRect(placement: Placement, [x, y]: Point<'shown'>): Rect<'shown'> {
  if ('item' in placement) return around([x, y], largestWithin(placement.item, PICTURE_ROOM[placement.kind]));
  if (placement.kind !== 'text' && placement.kind !== 'date') return around([x, y], MARK_SIZE);
  const [width, height] = fitText(wordsOf(placement.kind), TEXT_SIZE);
  return [x, y - height / 2, x + width, y + height / 2];
}

/** Of an item whose words, if it has any, nobody has typed. */
export const untypedName = (way: 'Drawn' | 'Picture', kind: SignKind) => `${way} ${kind}`;

/** By its subject searches find a typed name, which is a picture as well. */
export function pictureSpec(kind: SignKind, item: SignItem, rect: Rect<'shown'>): AnnotationSpec {
  const isTyped = item.name !== untypedName('Drawn', kind) && item.name !== untypedName('Picture', kind);
  return {
    type: 'Stamp',
    rect,
    image: base64ToBytes(item.png),
    contents: kind === 'initials' ? 'Initials' : 'Signature',
    ...(isTyped && { subject: item.name }),
    fillSign: kind,
  };
}

/** A text has none: it is still to be typed. */
export function itemSpec(placement: Exclude<Placement, { kind: 'text' }>, point: Point<'shown'>): AnnotationSpec {
  const stroke = (...offsets: Size[]) => offsets.map(([dx, dy]): Point<'shown'> => [point[0] + dx, point[1] + dy]);
  switch (placement.kind) {
    case 'signature':
    case 'initials':
      return pictureSpec(placement.kind, placement.item, placedRect(placement, point));
    case 'date':
      return { type: 'FreeText', ...TYPED, rect: placedRect(placement, point), contents: formatToday(), fillSign: 'date' };
    case 'tick':
      return { ...PEN, ink: [stroke([-5, 0], [-1.5, 4], [5.5, -5])], fillSign: 'tick' };
    case 'cross':
      return { ...PEN, ink: [stroke([-4.5, -4.5], [4.5, 4.5]), stroke([4.5, -4.5], [-4.5, 4.5])], fillSign: 'cross' };
    case 'dot':
      return {
        type: 'Circle',
        rect: around(point, [6, 6]),
        color: BLACK,
        interiorColor: BLACK,
        borderWidth: 0.5,
        fillSign: 'dot',
      };
  }
}
