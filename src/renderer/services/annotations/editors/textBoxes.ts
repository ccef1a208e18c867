// Sizes text boxes and writes their text: as text where the standard font has the letters, else as a picture.
import type { AnnotationSpec, RGB } from '../../../../shared/operations/annots';
import type { Point, Rect } from '../../../../shared/pageSpaces';
import { OUTSIDE_STANDARD_FONTS } from '../../../../shared/standardLetters';
import { toast } from '../../../state/ui';
import { browserRaster } from '../pictures/raster';
import { renderTextBlock } from '../pictures/renderPictures';
import type { Annotation, AnnotationDraft, PageRef } from '../store/annotationStore';
import { createAnnotation, report, updateAnnotation } from '../store/changes';
import { isTypewriter } from '../store/descriptions';

export const TEXT_FONT = 'Helvetica, Arial, "Liberation Sans", sans-serif';
export const LINE_HEIGHT = 1.18;
const PICTURE_FONT = 'Arial, Tahoma, "Segoe UI", "Noto Sans Arabic", "Noto Naskh Arabic", sans-serif';
const PICTURE_NOTICE =
  'This text uses letters the standard PDF fonts cannot show, so it was added as a picture of the text. It looks the same in every PDF reader.';
const KNEE_LENGTH = 12;
/** MuPDF sets the text so many border widths in from the box's edge. */
const PADDING_BY_BORDER = 2;
/** What a box is higher than its lines need. */
const SPARE_HEIGHT = 4;
/** MuPDF's font has Greek and Cyrillic too, but doesn't embed it for them, and other readers then drop letters. */
const OUTSIDE_LATIN = /[^\t\n\r\u0020-\u024f\u02b0-\u036f\u1e00-\u1eff\u2000-\u206f\u20a0-\u20bf\u2100-\u214f]/;
/** Other programs end their lines with a carriage return. */
const LINE_END = /\r\n?|\n/;

type Lettering = { fontSize?: number; textColor?: RGB | null };

let ruler: OffscreenCanvasRenderingContext2D | null | undefined;
let hasToldOfPictures = false;

export function needsPicture(text: string): boolean {
  return OUTSIDE_LATIN.test(text) || OUTSIDE_STANDARD_FONTS.test(text);
}

export function letteringOf({ fontSize, textColor }: Lettering): { fontSize: number; color: RGB } {
  return { fontSize: fontSize || 12, color: textColor ?? [0, 0, 0] };
}

/** What a box is wider than its longest line. */
export function sideRoom(fontSize: number): number {
  return 0.6 * fontSize + 6;
}

/** What a thick border takes from the text, beyond the room that every box has. */
function borderRoom(borderWidth = 0): number {
  return Math.max(0, 2 * PADDING_BY_BORDER * borderWidth - SPARE_HEIGHT);
}

function lineWidth(line: string, fontSize: number): number {
  ruler ??= globalThis.OffscreenCanvas && new OffscreenCanvas(1, 1).getContext('2d');
  if (!ruler) return line.length * fontSize * 0.55;
  ruler.font = `${fontSize}px ${TEXT_FONT}`;
  return ruler.measureText(line).width;
}

export function fitText(text: string, fontSize: number, minWidth = 0): [width: number, height: number] {
  const lines = text.split(LINE_END);
  const width = Math.max(minWidth, ...lines.map(line => lineWidth(line || ' ', fontSize)));
  return [
    Math.ceil(width + sideRoom(fontSize)),
    Math.ceil(lines.length * fontSize * LINE_HEIGHT + 0.5 * fontSize + SPARE_HEIGHT),
  ];
}

/** From the tip over a knee to the middle of the box's nearest side. */
function calloutLine(tip: Point<'shown'>, [x0, y0, x1, y1]: Rect<'shown'>): Point<'shown'>[] {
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

export async function createTextBox(draft: AnnotationDraft, text: string): Promise<boolean> {
  if (needsPicture(text)) return addTextPicture(draft, draft.point, text, draft.spec);
  const [x, y] = draft.point;
  const [width, height] = fitText(text, letteringOf(draft.spec).fontSize);
  const border = borderRoom(draft.spec.borderWidth);
  const rect: Rect<'shown'> = [x, y, x + width + border, y + height + border];
  const spec: AnnotationSpec = {
    type: 'FreeText',
    intent: 'FreeTextTypeWriter',
    borderWidth: 0,
    ...draft.spec,
    contents: text,
    rect,
  };
  if (spec.callout?.length === 1) spec.callout = calloutLine(spec.callout[0]!, rect);
  return (await createAnnotation(draft, spec)) !== null;
}

/** Gives any annotation a new text, wherever it was typed. A text box grows with it, or becomes a picture. */
export function changeText(item: Annotation, text: string, label: string): Promise<boolean> {
  if (item.type !== 'FreeText') return updateAnnotation(item, { contents: text }, label);
  const [x, y] = item.rect ?? item.bounds;
  if (needsPicture(text)) return addTextPicture(item, [x, y], text, item, item);
  return updateAnnotation(item, { contents: text, rect: grownRect({ ...item, contents: text }) }, label);
}

/** The rectangle in which none of the box's text is cut off. A typewriter box widens; in any other the lines wrap. */
export function grownRect(box: Annotation): Rect<'shown'> {
  const [x0, y0, x1, y1] = box.rect ?? box.bounds;
  const { fontSize } = letteringOf(box);
  if (isTypewriter(box)) {
    const [width, height] = fitText(box.contents, fontSize, x1 - x0 - sideRoom(fontSize));
    return [x0, y0, x0 + width, Math.max(y1, y0 + height)];
  }
  const inset = PADDING_BY_BORDER * (box.borderWidth ?? 0);
  const lines = box.contents.split(LINE_END).flatMap(line => wrap(line, fontSize, x1 - x0 - 2 * inset));
  const [, height] = fitText(lines.join('\n'), fontSize);
  return [x0, y0, x1, Math.max(y1, y0 + height + borderRoom(box.borderWidth))];
}

function wrap(line: string, fontSize: number, room: number): string[] {
  const [first = '', ...words] = line.split(' ');
  const lines = [first];
  for (const word of words) {
    const longer = `${lines.at(-1)} ${word}`;
    if (lineWidth(longer, fontSize) <= room) lines[lines.length - 1] = longer;
    else lines.push(word);
  }
  return lines;
}

async function addTextPicture(
  page: PageRef,
  [x, y]: Point<'shown'>,
  text: string,
  look: Lettering & Pick<AnnotationSpec, 'fillSign'>,
  replaced?: Annotation,
): Promise<boolean> {
  const picture = await renderTextBlock(browserRaster, text, { ...letteringOf(look), family: PICTURE_FONT, scale: 4 }).catch(
    report,
  );
  if (!picture) return false;
  const spec: AnnotationSpec = {
    type: 'Stamp',
    rect: [x, y, x + picture.pointWidth, y + picture.pointHeight],
    image: picture.png,
    contents: text,
    subject: 'Text',
    author: replaced?.author,
    fillSign: look.fillSign,
  };
  if (!(await createAnnotation(page, spec, replaced && { replaces: replaced.id, label: 'Edit text box' }))) return false;
  if (!hasToldOfPictures) toast(PICTURE_NOTICE);
  hasToldOfPictures = true;
  return true;
}
