// Writes the lines of a box as content, and their fonts into the resources of its appearance.
import type { PDFObject } from 'mupdf';
import { latin } from '../../base/pdfObjects';
import { drawLine, isIndic } from '../../text/shaping/drawLine';
import type { FontUse, LineLayout } from '../../text/shaping/layoutLine';
import type { BoxFonts } from './BoxFonts';

/** As many as a section may have. */
const ENTRIES_IN_SECTION = 100;

export class LineWriter {
  private readonly fonts: FontUse[] = [];
  private readonly lines: LineLayout[] = [];

  /** (x, y) is where the baseline begins. */
  write(line: LineLayout, x: number, y: number): string {
    this.lines.push(line);
    return drawLine(line, x, y, font => this.nameOf(font));
  }

  /** Call it last. */
  enterFonts(list: PDFObject, fonts: BoxFonts): void {
    for (const font of this.fonts) {
      const object = fonts.ref(list._doc, font);
      nameGlyphs(object, this.lettersOf(font));
      list.put(this.nameOf(font), object);
    }
  }

  private nameOf(font: FontUse): string {
    if (!this.fonts.includes(font)) this.fonts.push(font);
    return `PellixFont${this.fonts.indexOf(font)}`;
  }

  private lettersOf(font: FontUse): Map<number, string> {
    const runs = this.lines.flatMap(line => line.runs).filter(run => run.font === font);
    return new Map(
      runs.flatMap(run => run.glyphs).flatMap(glyph => (glyph.text && !isIndic(glyph) ? [[glyph.code, glyph.text]] : [])),
    );
  }
}

/** A font knows the letters of the glyphs that characters have by themselves, and not of those that they take beside others. */
function nameGlyphs(font: PDFObject, letters: Map<number, string>): void {
  const map = font.get('ToUnicode');
  if (letters.size === 0 || !map.isStream()) return;
  const known = latin(map);
  const entries = Array.from(letters, ([glyph, text]) => `<${fourDigits(glyph)}> <${text.replace(/[^]/g, unitOf)}>`);
  const added = entries.filter(entry => !known.includes(entry));
  const sections: string[] = [];
  for (let at = 0; at < added.length; at += ENTRIES_IN_SECTION) {
    const section = added.slice(at, at + ENTRIES_IN_SECTION);
    sections.push(`${section.length} beginbfchar\n${section.join('\n')}\nendbfchar\n`);
  }
  // Of two entries for one glyph, readers take the last.
  if (sections.length) map.writeStream(known.replace('endcmap', end => sections.join('') + end));
}

const fourDigits = (value: number) => value.toString(16).padStart(4, '0');
const unitOf = (unit: string) => fourDigits(unit.charCodeAt(0));
