// Sizes text boxes, in the fonts in which the engine draws them.
import { BOX_PADDING, LINE_HEIGHT, linesOf, wrapLine } from '../../../../shared/boxText';
import type { RGB } from '../../../../shared/operations/annots';
import type { Point, Rect } from '../../../../shared/pageSpaces';
import { ARABIC_FAMILY } from '../../../../shared/text/fontNames';
import { bundledName, declareBundledFaces } from '../../fonts/bundledFaces';
import { PICTURE_LINE_HEIGHT, PICTURE_PADDING } from '../pictures/renderPictures';
import type { Annotation, AnnotRef } from '../store/annotationStore';
import { isTextPicture, isTypewriter } from '../store/descriptions';

/** Liberation Sans has the widths of Helvetica, in which Latin text is written. */
export const TEXT_FONT = `${['Liberation Sans', ARABIC_FAMILY].map(family => `"${bundledName(family)}"`).join(', ')}, sans-serif`;
const KNEE_LENGTH = 12;
/** What a box is higher than its lines need. */
const SPARE_HEIGHT = 4;
const DEFAULT_SIZE = 12;
const RULER_SIZE = 1000;

/** What has to be known of an annotation to give it another text. */
export type TextHolder = AnnotRef & Partial<Annotation> & Pick<Annotation, 'type' | 'contents'>;
type Lettering = { fontSize?: number; textColor?: RGB | null };

let ruler: OffscreenCanvasRenderingContext2D | null | undefined;

/** Before its fonts are loaded, a text would be measured in others. */
export async function textFontsLoaded(text: string): Promise<void> {
  declareBundledFaces();
  await document.fonts?.load(`${DEFAULT_SIZE}px ${TEXT_FONT}`, text || 'a').catch(() => []);
}

export function letteringOf({ fontSize, textColor }: Lettering): { fontSize: number; color: RGB } {
  return { fontSize: fontSize || DEFAULT_SIZE, color: textColor ?? [0, 0, 0] };
}

/** Of a text box, or of a picture of text. */
export function letteringOfItem(item: TextHolder): { fontSize: number; color: RGB } {
  if (!isTextPicture(item)) return letteringOf(item);
  const [, y0, , y1] = rectOf(item);
  const fontSize = Math.round((y1 - y0) / (PICTURE_LINE_HEIGHT * linesOf(item.contents).length + 2 * PICTURE_PADDING));
  return letteringOf({ fontSize, textColor: item.color });
}

export const rectOf = ({ rect, bounds }: TextHolder): Rect<'shown'> => rect ?? bounds ?? [0, 0, 0, 0];

/** What a box is wider than its longest line. */
export function sideRoom(fontSize: number): number {
  return 0.6 * fontSize + 2 * BOX_PADDING.side;
}

/** What a thick border takes from the text, beyond the room that every box has. */
export function borderRoom(borderWidth = 0): number {
  return Math.max(0, 2 * borderWidth - 2);
}

export function lineWidth(line: string, fontSize: number): number {
  ruler ??= globalThis.OffscreenCanvas && new OffscreenCanvas(1, 1).getContext('2d');
  if (!ruler) return line.length * fontSize * 0.55;
  // At the size itself, the window would round the width of every letter to whole pixels.
  ruler.font = `${RULER_SIZE}px ${TEXT_FONT}`;
  ruler.fontKerning = 'none'; // as on the page
  return (ruler.measureText(line).width * fontSize) / RULER_SIZE;
}

/** `minWidth` is that of the text, `most` that of the box: it becomes that wide when a line would be longer, which then wraps. */
export function fitText(text: string, fontSize: number, minWidth = 0, most = Infinity): [width: number, height: number] {
  const fits = (part: string) => lineWidth(part, fontSize) <= most - 2 * BOX_PADDING.side;
  const lines = linesOf(text);
  const rows = lines.flatMap(line => (fits(line) ? line : wrapLine(line, fits)));
  const width = Math.max(minWidth, ...rows.map(row => lineWidth(row || ' ', fontSize)));
  return [
    rows.length > lines.length ? most : Math.min(most, Math.ceil(width + sideRoom(fontSize))),
    Math.ceil(rows.length * fontSize * LINE_HEIGHT + 0.5 * fontSize + SPARE_HEIGHT),
  ];
}

/** Moves what reaches over the page's edge back onto the page. What is larger than the page begins at its top left corner. */
export function ontoPage([x0, y0, x1, y1]: Rect<'shown'>, [width, height]: [width: number, height: number]): Rect<'shown'> {
  const across = Math.max(-x0, Math.min(0, width - x1));
  const down = Math.max(-y0, Math.min(0, height - y1));
  return [x0 + across, y0 + down, x1 + across, y1 + down];
}

/** From the tip over a knee to the middle of the box's nearest side. */
export function calloutLine(tip: Point<'shown'>, [x0, y0, x1, y1]: Rect<'shown'>): Point<'shown'>[] {
  const sides = [
    { x: x0, y: (y0 + y1) / 2, outX: -1, outY: 0 },
    { x: x1, y: (y0 + y1) / 2, outX: 1, outY: 0 },
    { x: (x0 + x1) / 2, y: y0, outX: 0, outY: -1 },
    { x: (x0 + x1) / 2, y: y1, outX: 0, outY: 1 },
  ];
  const distance = (side: { x: number; y: number }) => Math.hypot(side.x - tip[0], side.y - tip[1]);
  const { x, y, outX, outY } = sides.reduce((nearest, side) => (distance(side) < distance(nearest) ? side : nearest));
  return [tip, [x + KNEE_LENGTH * outX, y + KNEE_LENGTH * outY], [x, y]];
}

/** In any other box the lines wrap. Many programs write no intent, and are known by a box that fits its text. */
export function widensWithText(box: TextHolder): boolean {
  if (isTypewriter(box) || box.callout) return isTypewriter(box);
  const [x0, y0, x1, y1] = rectOf(box);
  const { fontSize } = letteringOf(box);
  const lines = linesOf(box.contents);
  const spare = x1 - x0 - Math.max(...lines.map(line => lineWidth(line, fontSize)));
  return Math.abs(spare) < sideRoom(fontSize) && y1 - y0 < (lines.length + 1) * fontSize * LINE_HEIGHT;
}

/** The rectangle in which none of the changed box's text is cut off. It widens up to `most`. */
export function grownRect(before: TextHolder, changes: Partial<TextHolder>, most = Infinity): Rect<'shown'> {
  const box = { ...before, ...changes };
  const [x0, y0, x1, y1] = rectOf(box);
  const { fontSize } = letteringOf(box);
  if (widensWithText(before)) {
    const border = isTypewriter(box) ? 0 : borderRoom(box.borderWidth);
    const [width, height] = fitText(box.contents, fontSize, x1 - x0 - sideRoom(fontSize), Math.max(most, x1 - x0));
    return [x0, y0, x0 + width + border, Math.max(y1, y0 + height + border)];
  }
  const room = x1 - x0 - 2 * (BOX_PADDING.side + (box.borderWidth ?? 0));
  const rows = linesOf(box.contents).flatMap(line => wrapLine(line, part => lineWidth(part, fontSize) <= room));
  const [, height] = fitText(rows.join('\n'), fontSize);
  return [x0, y0, x1, Math.max(y1, y0 + height + borderRoom(box.borderWidth))];
}
