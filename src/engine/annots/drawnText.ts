// What the appearance of a text box shows: its text's look, and how far down it reaches.
import type { PDFAnnotation, Text } from 'mupdf';
import { mupdf } from '../../mupdf/library';
import { listen } from '../../mupdf/drawing/listen';
import { DESCENT } from '../../shared/boxText';
import type { RGB } from '../../shared/operations/annots';
import { concat, type Matrix } from '../base/geometry';
import { toRGB } from './annotations';

/** In font sizes. */
const ASCENT = 0.75;

export interface DrawnText {
  /** Of the first letter; `font` is the name that the font gives itself. */
  font: string;
  /** In points as shown. */
  size: number;
  color: RGB | null;
  top: number;
  /** Where the tails of the lowest line end, on the page as shown. That may be out of the box, which cuts it off. */
  bottom: number;
}

export function drawnText(annot: PDFAnnotation): DrawnText | undefined {
  let drawn: DrawnText | undefined;
  const { device, finish } = listen({
    fillText(text: Text, toPage: Matrix, _space, colour) {
      text.walk({
        showGlyph(font, matrix, _glyph, character) {
          if (character <= 32) return;
          const [, , c, d, , y] = concat(matrix, toPage);
          const size = Math.hypot(c, d);
          drawn ??= { font: font.getName(), size, color: toRGB(colour), top: Infinity, bottom: -Infinity };
          drawn.top = Math.min(drawn.top, y - ASCENT * size);
          drawn.bottom = Math.max(drawn.bottom, y + DESCENT * size);
        },
      });
    },
  });
  try {
    annot.run(device, mupdf.Matrix.identity);
  } finally {
    finish();
  }
  return drawn;
}
