// Writes the lines of a box or a stamp as content, and their fonts into the resources of its drawing.
import type { PDFDocument, PDFObject } from 'mupdf';
import { WITH_SIGNS_AROUND } from '../../../shared/text/indic';
import { entries } from '../../base/pdfObjects';
import { nameGlyphs } from '../../resources/nameGlyphs';
import { drawLine } from '../../text/shaping/drawLine';
import type { FontUse, LineLayout, PlacedGlyph } from '../../text/shaping/layoutLine';

interface FontObjects {
  ref(pdf: PDFDocument, use: FontUse): PDFObject;
}

const FONT_NAME = 'PellixFont';

/** Whether a line of the drawing was written here. */
export function hasOurLines(drawing: PDFObject): boolean {
  return entries(drawing.get('Resources', 'Font')).some(([name]) => name.startsWith(FONT_NAME));
}

export class LineWriter {
  private readonly fonts: FontUse[] = [];
  private readonly lines: LineLayout[] = [];

  /** (x, y) is where the baseline begins. */
  write(line: LineLayout, x: number, y: number): string {
    this.lines.push(line);
    return drawLine(line, x, y, font => this.nameOf(font));
  }

  /** Call it last. */
  enterFonts(list: PDFObject, fonts: FontObjects): void {
    for (const font of this.fonts) {
      const object = fonts.ref(list._doc, font);
      nameGlyphs(object, this.lettersOf(font));
      list.put(this.nameOf(font), object);
    }
  }

  private nameOf(font: FontUse): string {
    if (!this.fonts.includes(font)) this.fonts.push(font);
    return `${FONT_NAME}${this.fonts.indexOf(font)}`;
  }

  private lettersOf(font: FontUse): Map<number, string> {
    const runs = this.lines.flatMap(line => line.runs).filter(run => run.font === font);
    const letterOf = ({ text = '', reads }: PlacedGlyph) => (WITH_SIGNS_AROUND.test(text || reads!) ? reads : text);
    return new Map(runs.flatMap(run => run.glyphs).flatMap(glyph => (letterOf(glyph) ? [[glyph.code, letterOf(glyph)!]] : [])));
  }
}
