// The font objects of new runs of text, and their codes: a font of the page, a font program, or a built-in font.
import type { Font, PDFDocument, PDFObject } from 'mupdf';
import { destroyAfter } from '../../../mupdf/destroyAfter';
import { mupdf } from '../../../mupdf/library';
import { get, n, textOf } from '../../base/pdfObjects';
import type { PageModel } from '../../content/model';
import { getPageDetails } from '../../content/pageDetails';
import { cidWidths } from '../../fonts/cidMetrics';
import { getFontProgram } from '../../fonts/describeFont';
import type { FontInfo } from '../../fonts/types';
import { encodeText } from '../../fonts/encodeText';
import { addFontSafe, RESOURCE_KEY, resourceFingerprint } from '../../resources/undoSafe';
import { nameGlyphs } from '../../resources/nameGlyphs';
import { ContentEditError } from '../errors';

/** Without a program, `name` is that of a built-in font. */
type NewFont = { program?: Uint8Array; name?: string };
export type RunFont = { existingKey: string } | NewFont;

interface EncodedRun {
  font: PDFObject;
  bytes: Uint8Array;
}

export class RunFonts {
  /** Opening and hashing a program again for every line of a paragraph would take longer than all the rest. */
  private readonly added = new Map<Uint8Array, PDFObject>();

  /** By font, what its glyphs were asked to read as, and those of them that don't. */
  private readonly named = new Map<number, { letters: Map<number, string>; others: Set<number> }>();

  private readonly widths = new Map<number, (gid: number) => number>();

  constructor(
    private readonly doc: PDFDocument,
    private readonly model: PageModel,
  ) {}

  /** With `gids` those are the codes, and the text is not looked at. */
  encode(choice: RunFont, text: string, gids?: number[]): EncodedRun {
    return 'existingKey' in choice ? this.inFontOfPage(choice.existingKey, text, gids) : this.inNewFont(choice, text, gids);
  }

  /** The font object of a program, whose codes are its glyph ids. */
  forProgram(program: Uint8Array, name: string): PDFObject {
    return this.inNewFont({ program, name }, '', []).font;
  }

  /** Has the fonts of programs tell the letters of their glyphs, so that no text need be written beside them. */
  nameGlyphs(glyphs: Iterable<{ font: PDFObject; gid: number; reads: string }>): void {
    const fonts = new Map<number, Map<number, string>>();
    for (const { font, gid, reads } of glyphs) {
      const letters = fonts.get(font.asIndirect()) ?? new Map<number, string>();
      fonts.set(font.asIndirect(), letters);
      if (!letters.has(gid)) letters.set(gid, reads);
    }
    for (const [font, letters] of fonts)
      this.named.set(font, { letters, others: nameGlyphs(this.doc.newIndirect(font), letters) });
  }

  /** For a glyph that has been named. */
  readsAs(font: PDFObject, gid: number, text: string): boolean {
    const { letters, others } = this.named.get(font.asIndirect())!;
    return letters.get(gid) === text && !others.has(gid);
  }

  /** In thousandths of the text size, by glyph id, for a font that was made of a program. */
  widthsOf(font: PDFObject): (gid: number) => number {
    const number = font.asIndirect();
    const known = this.widths.get(number);
    if (known) return known;
    const descendant = get(font, 'DescendantFonts').get(0);
    const [widths, usual] = [cidWidths(descendant), n(get(descendant, 'DW'), 1000)];
    const widthOf = (gid: number) => widths.get(gid) ?? usual;
    this.widths.set(number, widthOf);
    return widthOf;
  }

  private inFontOfPage(key: string, text: string, gids?: number[]): EncodedRun {
    const info = this.model.fonts.get(key);
    if (!info) throw new ContentEditError('Unknown existing font key');
    if (gids) throw new ContentEditError('Pre-shaped GIDs require a supplied font program');
    const { bytes, missing } = encodeText(this.doc, info, text);
    if (missing.length > 0) throw new ContentEditError(`Missing glyphs: ${missing.join(', ')}`);
    return { font: this.ofPage(info), bytes };
  }

  /** The font object as the page names it: a reference of another generation leads most readers nowhere. */
  ofPage({ key, objNum }: FontInfo): PDFObject {
    for (const { source, object } of getPageDetails(this.model).objects.values()) {
      if (object.kind !== 'text' || object.fontKey !== key) continue;
      const font = get(get(source.resources, 'Font'), object.fontResName);
      if (font.isDictionary()) return font;
    }
    if (objNum) return this.doc.newIndirect(objNum);
    throw new ContentEditError('Cannot locate direct font resource');
  }

  /** A font of the page that we made of this program, and that nobody has cut down since. */
  private addedBeforeSaving(program: Uint8Array): PDFObject | undefined {
    const fingerprint = resourceFingerprint(program);
    for (const info of this.model.fonts.values()) {
      const font = info.objNum ? this.doc.newIndirect(info.objNum) : undefined;
      if (!font || textOf(get(font, RESOURCE_KEY)) !== `font:${fingerprint}`) continue;
      if (resourceFingerprint(getFontProgram(this.doc, info) ?? new Uint8Array()) === fingerprint) return font;
    }
    return undefined;
  }

  private inNewFont(choice: NewFont, text: string, gids?: number[]): EncodedRun {
    const { program, name = program ? 'Pellix' : 'Helvetica' } = choice;
    const earlier = program && (this.added.get(program) ?? this.addedBeforeSaving(program));
    if (earlier) this.added.set(program, earlier);
    if (earlier && gids) return { font: earlier, bytes: glyphCodes(gids) };
    return destroyAfter(openFont(name, program), opened => {
      const bytes = glyphCodes(gids ?? Array.from(text, character => opened.encodeCharacter(character.codePointAt(0)!)));
      const font = earlier ?? addFontSafe(this.doc, opened, program ? resourceFingerprint(program) : `name:${name}`);
      if (program) this.added.set(program, font);
      return { font, bytes };
    });
  }
}

function openFont(name: string, program?: Uint8Array): Font {
  return program ? destroyAfter(new mupdf.Buffer(program), buffer => new mupdf.Font(name, buffer)) : new mupdf.Font(name);
}

function glyphCodes(gids: number[]): Uint8Array {
  if (gids.includes(0)) throw new ContentEditError('New font is missing a requested glyph');
  return twoByteCodes(gids);
}

export function twoByteCodes(codes: number[]): Uint8Array {
  return Uint8Array.from(codes.flatMap(code => [code >> 8, code & 0xff]));
}
