// The font, size, colour and alignment in which a text box is written.
import type { PDFAnnotation, PDFObject } from 'mupdf';
import { attempt } from '../../mupdf/attempt';
import type { RGB } from '../../shared/operations/annots';
import { get, isPresent, textOf } from '../base/pdfObjects';
import { nums } from '../edit/contentText';
import { nearestStandard, standardFor } from '../resources/standardFonts';
import { putText, toRGB } from './annotations';
import { appearanceOf } from './appearance';
import { drawnText } from './drawnText';
import { styledLook } from './styleString';

export interface TextLook {
  /** A resource name such as "Helv". */
  font: string;
  /** In the page's own unit. */
  size: number;
  color: RGB;
  /** 0 left, 1 centre, 2 right. */
  align: number;
}

export const DEFAULT_TEXT: TextLook = { font: 'Helv', size: 12, color: [0, 0, 0], align: 0 };

/**
 * Readers go by the box's own style where it has one. Without one, what the box shows tells more than its default appearance:
 * some programs write the same into every box. `unit` is how many points make one of the page's own.
 */
export function textLookOf(annot: PDFAnnotation, unit: number): TextLook {
  const dictionary = annot.getObject();
  const { size, color } = attempt(() => annot.getDefaultAppearance()) ?? DEFAULT_TEXT;
  const named = fontIn(textOf(get(dictionary, 'DA'))) ?? DEFAULT_TEXT.font; // MuPDF knows no bold ones
  const font = standardFor(named) ? named : nearestStandard(named).resource;
  const align = attempt(() => annot.getQuadding()) ?? 0;
  const written: TextLook = { font, size, color: toRGB(color) ?? DEFAULT_TEXT.color, align };
  if (isPresent(get(dictionary, 'DS'))) return { ...written, ...styledLook(dictionary) };
  const drawn = appearanceOf(dictionary) && attempt(() => drawnText(annot));
  if (!drawn) return written;
  const shown = nearestStandard(drawn.font).resource;
  return {
    font: standardFor(font)?.font === standardFor(shown)?.font ? font : shown,
    size: Number((drawn.size / unit).toFixed(2)) || size,
    color: drawn.color ?? written.color,
    align,
  };
}

/** The resource name of the font that a default appearance names. */
export function fontIn(appearance: string): string | undefined {
  return /\/([^\s/]+)\s+[-\d.]+\s+Tf/.exec(appearance)?.[1];
}

/** For before a box is drawn anew, which takes away what it shows. */
export function keepTextLook(annot: PDFAnnotation, unit: number): void {
  if (annot.getType() === 'FreeText') putTextLook(annot.getObject(), textLookOf(annot, unit));
}

/** MuPDF's own call would delete the box's style. */
export function putTextLook(box: PDFObject, { font, size, color }: Omit<TextLook, 'align'>): void {
  putText(box, 'DA', `/${font} ${nums([size])} Tf ${nums(color)} rg`);
}
