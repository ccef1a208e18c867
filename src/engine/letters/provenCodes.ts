// Proves what a document's fonts say of their joined letters: the "ti" of Word on a Mac is told as "A", and the "fi" of Ghostscript as "i".
// What is seen is written into the font's own map, which everybody reads: searches, redaction, the editor, Word files, and whoever
// opens the file once it is saved.
import type { PDFDocument, PDFObject } from 'mupdf';
import { attempt } from '../../mupdf/attempt';
import { groupBy } from '../base/groups';
import { entries, get, n, numbers, objectId, s } from '../base/pdfObjects';
import { passPageGate } from '../content/pageGate';
import { cidWidths } from '../fonts/cidMetrics';
import { toUnicodeMap } from '../fonts/cmaps';
import { fontDictionaries, SUBSET_PREFIX } from '../fonts/describeFont';
import { doubtfulCodes } from '../fonts/doubtfulCodes';
import { misnamedFigures } from '../fonts/misnamedFigures';
import { misnamedLetters } from '../fonts/misnamedLetters';
import { readFont } from '../fonts/resolveFont';
import { xbLetters } from '../fonts/xbLetters';
import { THAI_RING } from '../paragraphs/lineText';
import { LIGATURES, writeNames } from '../resources/nameGlyphs';
import { drawnCodes, keepFonts, tryCodes } from './drawnGlyphs';
import {
  alphabetOf,
  familyOf,
  hasUsualLetters,
  JOINED_LETTERS,
  joinedLettersByWidth,
  JoinedShapes,
  type Alphabet,
  type FontGlyph,
} from './joinedShapes';

const MOST_FORM_LEVELS = 4;
/** Files put together from many others have thousands of parts of one font. */
const MOST_KIN = 50;
const FIRST_SIGN = 0x21;
/** In thousandths of the text size. */
const WIDEST_BLANK = 400;

/** How a font writes a letter that it tells beyond doubt. */
interface ToldLetter {
  /** The font's object number. */
  font: number;
  code: Uint8Array;
  /** In text sizes. */
  width: number;
}
type ToldLetters = ReadonlyMap<string, ToldLetter>;

const proofs = new WeakMap<PDFDocument, Proof>();

function proofOf(pdf: PDFDocument): Proof {
  const known = proofs.get(pdf);
  if (known?.wasRepaired === pdf.wasRepaired()) return known;
  const proof = new Proof(pdf.wasRepaired());
  proofs.set(pdf, proof);
  return proof;
}

/** Comes before a page is drawn or read for the first time. What is found doesn't depend on which page comes first. */
export function proveCodes(pdf: PDFDocument, pageIndex: number): void {
  proofOf(pdf).provePage(pdf, pageIndex);
}

/**
 * Comes before the document is changed for the first time, so that no step of its history holds what is written here, and before its
 * pages are copied. What it gets later has been proven where it came from.
 */
export function proveAllCodes(pdf: PDFDocument): void {
  proofOf(pdf).proveAll(pdf);
}

/** What has been proven of a document. */
class Proof {
  private isWhole = false;
  /** The numbers of the pages, forms and fonts that have been looked through. */
  private readonly seen = new Set<number>();
  /** The numbers of the fonts on its pages, by family, once letters have been sought in them. */
  private families?: Map<string, number[]>;
  private readonly told = new Map<number, ToldLetters>();
  /** By the names of fonts that lack letters of their own. */
  private readonly alphabets = new Map<string, Alphabet<ToldLetter>>();

  /** A repair takes back what was written before it. */
  constructor(readonly wasRepaired: boolean) {}

  provePage(pdf: PDFDocument, index: number): void {
    if (this.isWhole) return;
    for (const font of fontsOnPage(pdf, index, this.seen)) attempt(() => this.proveFont(pdf, font));
  }

  proveAll(pdf: PDFDocument): void {
    if (this.isWhole) return;
    for (let index = 0, count = pdf.countPages(); index < count; index++) attempt(() => this.provePage(pdf, index));
    this.isWhole = true;
  }

  private proveFont(pdf: PDFDocument, source: PDFObject): void {
    attempt(() => tellArabic(pdf, source));
    attempt(() => tellBlank(pdf, source));
    attempt(() => tellThaiRing(source));
    const doubtful = doubtfulCodes(source);
    if (!doubtful.size) return;
    const { letters, isOfOtherWeight } = this.alphabetFor(pdf, source);
    const font = readFont(source);
    const asWideAs = joinedLettersByWidth(letter => letters.get(letter)?.width);
    const endsWithTold = (code: number) => (text: string) => text.endsWith(doubtful.get(code) ?? '');
    const likely = [...doubtful.keys()].filter(code => asWideAs(font.width(code) / 1000).some(endsWithTold(code)));
    if (!likely.length) return;

    const tries = [
      ...Array.from(letters, ([letter, told]) => ({ ...told, name: letter })),
      ...likely.map(code => ({ font: source.asIndirect(), code: font.codeBytes(code), name: code })),
    ];
    withGlyphs(pdf, tries, glyphs => {
      const shapes = new JoinedShapes(glyphs, isOfOtherWeight);
      const proven = likely.flatMap(code => {
        const text = glyphs.has(code) && shapes.read(glyphs.get(code)!, endsWithTold(code));
        return text ? [[code, text] as const] : [];
      });
      const map = get(source, 'ToUnicode');
      if (proven.length) writeNames(map, new Map([...toUnicodeMap(map), ...proven]), font.codeBytes(0).length);
    });
  }

  /** The font's own letters, else also those of its other parts, else those of another weight. */
  private alphabetFor(pdf: PDFDocument, font: PDFObject): Alphabet<ToldLetter> {
    const own = this.lettersOf(font);
    if (hasUsualLetters(own)) return { letters: own, isOfOtherWeight: false };
    const name = nameOf(font).replace(SUBSET_PREFIX, '');
    const known = this.alphabets.get(name) ?? this.alphabetOfKin(pdf, name);
    this.alphabets.set(name, known);
    return known.isOfOtherWeight ? known : { ...known, letters: new Map([...known.letters, ...own]) };
  }

  private alphabetOfKin(pdf: PDFDocument, name: string): Alphabet<ToldLetter> {
    this.families ??= fontFamilies(pdf);
    const kin = (this.families.get(familyOf(name)) ?? []).map(number => pdf.newIndirect(number));
    const letters = kin.map(font => ({ name: nameOf(font), letters: this.lettersOf(font) }));
    return alphabetOf([{ name, letters: new Map<string, ToldLetter>() }, ...letters]);
  }

  private lettersOf(font: PDFObject): ToldLetters {
    const number = font.asIndirect();
    const letters = this.told.get(number) ?? attempt(() => toldLetters(font)) ?? new Map<string, ToldLetter>();
    this.told.set(number, letters);
    return letters;
  }
}

function tellArabic(pdf: PDFDocument, source: PDFObject): void {
  const told = get(source, 'ToUnicode');
  const read = xbLetters(source, codes => {
    const areDrawn = drawnCodes(
      pdf,
      source,
      codes.map(code => Uint8Array.of(code >> 8, code)),
    );
    return codes.filter((_, at) => areDrawn[at]);
  });
  if (read.size) writeNames(told, read);
  for (const misnamed of [misnamedLetters, misnamedFigures]) {
    const letters = misnamed(source);
    const names = Array.from(letters, ([code, text]) => [code, LIGATURES.get(text) ?? text] as const);
    if (letters.size) writeNames(told, new Map([...toUnicodeMap(told), ...names]));
  }
}

/** Excel on a Mac tells its blank as another sign: "6 pk" was read as "62pk". Such fonts have no other, and their codes begin behind it. */
function tellBlank(pdf: PDFDocument, source: PDFObject): void {
  if (s(get(source, 'Subtype')) !== 'TrueType' || n(get(source, 'FirstChar')) !== FIRST_SIGN) return;
  const told = get(source, 'ToUnicode');
  const letters = toUnicodeMap(told);
  if (!letters.size || [...letters.values()].some(letter => !letter.trim())) return;
  const widths = numbers(get(source, 'Widths'));
  const narrow = [...letters.keys()].filter(code => widths[code - FIRST_SIGN]! > 0 && widths[code - FIRST_SIGN]! < WIDEST_BLANK);
  if (!narrow.length) return;
  const drawn = drawnCodes(
    pdf,
    source,
    narrow.map(code => Uint8Array.of(code)),
  );
  const blanks = narrow.filter((_, at) => !drawn[at]);
  if (blanks.length === 1) writeNames(told, new Map([...letters, [blanks[0]!, ' ']]), 1);
}

/** Word draws the Thai ำ in two parts, and tells the ring as a blank. Other than a blank, it has no width. */
function tellThaiRing(source: PDFObject): void {
  const told = get(source, 'ToUnicode');
  const letters = toUnicodeMap(told);
  if (![...letters.values()].includes('\u0e32')) return;
  const widths = cidWidths(fontDictionaries(source).descendant);
  const rings = [...letters].filter(([code, text]) => text === ' ' && widths.get(code) === 0);
  if (rings.length) writeNames(told, new Map([...letters, ...rings.map(([code]) => [code, THAI_RING] as const)]));
}

function toldLetters(source: PDFObject): ToldLetters {
  const font = readFont(source);
  const doubtful = doubtfulCodes(source);
  const map = toUnicodeMap(get(source, 'ToUnicode'));
  const told = map.size ? [...map] : Array.from(font.reverse(), ([text, code]) => [code, text] as const);
  const letters = new Map<string, ToldLetter>();
  for (const [code, text] of told) {
    if (!JOINED_LETTERS.has(text) || doubtful.has(code) || letters.has(text)) continue;
    letters.set(text, { font: source.asIndirect(), code: font.codeBytes(code), width: font.width(code) / 1000 });
  }
  return letters;
}

const nameOf = (font: PDFObject) => s(get(font, 'BaseFont'));

/** Of each, the first fonts of the document. */
function fontFamilies(pdf: PDFDocument): Map<string, number[]> {
  const families = new Map<string, number[]>();
  const seen = new Set<number>();
  for (let index = 0, count = pdf.countPages(); index < count; index++) {
    for (const font of attempt(() => fontsOnPage(pdf, index, seen)) ?? []) {
      const name = familyOf(nameOf(font));
      const family = families.get(name) ?? [];
      families.set(name, family);
      if (family.length < MOST_KIN) family.push(font.asIndirect());
    }
  }
  return families;
}

/** Those that aren't among the `seen` ones, which they join. */
function fontsOnPage(pdf: PDFDocument, index: number, seen: Set<number>): PDFObject[] {
  passPageGate(pdf, index); // a font may be what makes a page hang
  const isNew = (object: PDFObject) => {
    const number = objectId(object);
    if (number === null || seen.has(number)) return false;
    seen.add(number);
    return true;
  };
  const fontsIn = (resources: PDFObject, levels: number): PDFObject[] => [
    ...entries(get(resources, 'Font')).flatMap(([, font]) => (isNew(font) ? font : [])),
    ...(levels ? entries(get(resources, 'XObject')) : []).flatMap(([, form]) =>
      isNew(form) && s(get(form, 'Subtype')) === 'Form' ? fontsIn(get(form, 'Resources'), levels - 1) : [],
    ),
  ];
  const page = pdf.findPage(index);
  return isNew(page) ? fontsIn(page.getInheritable('Resources'), MOST_FORM_LEVELS) : [];
}

/** A code of a font, and the letter that it writes, or else itself. */
interface Try {
  font: number;
  code: Uint8Array;
  name: string | number;
}

/** Hands `use` the glyph that is drawn for each, by its name. They are good during the call. */
function withGlyphs(pdf: PDFDocument, tries: Try[], use: (glyphs: Map<string | number, FontGlyph>) => void): void {
  const glyphs = new Map<string | number, FontGlyph>();
  keepFonts(keep => {
    for (const group of groupBy(tries, ({ font }) => font)) {
      const codes = group.map(({ code }) => code);
      tryCodes(pdf, pdf.newIndirect(group[0]!.font), codes, (index, font, gid) => {
        if (gid > 0) glyphs.set(group[index]!.name, { font: keep(font), gid });
      });
    }
    use(glyphs);
  });
}
