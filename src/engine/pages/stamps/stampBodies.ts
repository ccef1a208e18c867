// What each kind of stamp draws, in points of the page as shown from its lower left corner.
import type { PDFObject } from 'mupdf';
import type { PageSize } from '../../../shared/operations/pages';
import type { BackgroundSpec, HeaderFooterSpec, StampColor, WatermarkSpec } from '../../../shared/operations/pageStamps';
import { concat, type Matrix } from '../../base/geometry';
import { matrixString, numbersString } from '../../content/syntax/numberText';
import { layoutLine } from '../../text/shaping/layoutLine';
import type { LineWriter } from '../../annots/drawing/LineWriter';
import type { FontBook } from './FontBook';
import { expandTokens, settable, usedSlots, type PlaceInRun } from './stampSpec';

const BLACK: StampColor = [0, 0, 0];
const GREY: StampColor = [0.5, 0.5, 0.5];

export interface StampedPage {
  size: PageSize;
  fonts: FontBook;
  writer: LineWriter;
}

export interface StampImage {
  object: PDFObject;
  /** Turns a photo upright within its unit square. */
  upright: Matrix;
  /** Height over width, when upright. */
  aspect: number;
}

export interface StampBody {
  content: string;
  /** Without the fonts. */
  resources?: object;
  /** The properties of the artifact as which it is marked. */
  artifact: string;
}

const fill = (color: StampColor) => `${numbersString(color)} rg`;

export function headerFooterBody(spec: HeaderFooterSpec, page: StampedPage, place: PlaceInRun): StampBody {
  const { margins, texts, font: family, color = BLACK } = spec;
  const [width, height] = page.size;
  const slots = usedSlots(spec);
  const lines = slots.map(slot => {
    const text = settable(expandTokens(texts[slot]!, spec, place));
    const line = layoutLine(page.fonts.forLine(text, { ...spec, family }), text, spec);
    const room = width - line.width;
    const x = slot.endsWith('Left') ? margins.left : slot.endsWith('Right') ? room - margins.right : room / 2;
    const y = slot.startsWith('top') ? height - margins.top - line.ascent : margins.bottom + line.descent;
    return page.writer.write(line, x, y);
  });
  const [subtype, other] = new Set(slots.map(slot => (slot.startsWith('top') ? 'Header' : 'Footer')));
  const artifact = other ? '<</Type /Pagination>>' : `<</Type /Pagination /Subtype /${subtype}>>`;
  return { content: `${fill(color)}\n${lines.join('')}`, artifact };
}

export function watermarkBody(spec: WatermarkSpec, page: StampedPage, image?: StampImage): StampBody {
  const { text, font: family = 'Helvetica', bold, size = 72, color = GREY, opacity, position, scale = 0.5 } = spec;
  const angle = (spec.rotation * Math.PI) / 180;
  const [cos, sin] = [Math.cos(angle), Math.sin(angle)];
  const toCentre = matrixString([cos, sin, -sin, cos, (position?.x ?? 0.5) * page.size[0], (position?.y ?? 0.5) * page.size[1]]);
  let content = '/GS0 gs\n';
  if (image) {
    const width = scale * page.size[0];
    const height = width * image.aspect;
    content += `q ${toCentre} cm ${matrixString(concat(image.upright, [width, 0, 0, height, -width / 2, -height / 2]))} cm /Im0 Do Q\n`;
  }
  if (text?.trim()) {
    const shown = settable(text);
    const line = layoutLine(page.fonts.forLine(shown, { family, bold }), shown, { size });
    content += `q ${toCentre} cm ${fill(color)}\n${page.writer.write(line, -line.width / 2, (line.descent - line.ascent) / 2)}Q\n`;
  }
  const resources = {
    // Really behind, it would be lost on scans and printed web pages, which paint their whole sheet white.
    ExtGState: { GS0: { Type: 'ExtGState', ca: opacity, CA: opacity, ...(spec.behind && { BM: 'Multiply' }) } },
    ...(image && { XObject: { Im0: image.object } }),
  };
  return { content, resources, artifact: '<</Type /Pagination /Subtype /Watermark>>' };
}

export function backgroundBody({ color = BLACK, opacity = 1 }: BackgroundSpec, { size }: StampedPage): StampBody {
  const body = { content: `${fill(color)} 0 0 ${numbersString(size)} re f\n`, artifact: '<</Type /Background>>' };
  if (opacity === 1) return body;
  return { ...body, content: `/GS0 gs\n${body.content}`, resources: { ExtGState: { GS0: { Type: 'ExtGState', ca: opacity } } } };
}
