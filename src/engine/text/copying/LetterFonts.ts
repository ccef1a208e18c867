// Finds out how new letters can be written: in the font of the letters around them, else in a relative of it on this page or near by.
import type { PDFDocument, PDFObject } from 'mupdf';
import { mirrored } from '../../../mupdf/text/order/readFromSight';
import { familyKey, spokenFamily } from '../../../shared/text/fontNames';
import { HALF_SPACE } from '../../../shared/text/halfSpace';
import type { Point } from '../../base/geometry';
import { entries, get } from '../../base/pdfObjects';
import type { Glyph, PageModel } from '../../content/model';
import { describeFont, fontDictionaries } from '../../fonts/describeFont';
import { encodeText } from '../../fonts/encodeText';
import { toUnicodeMap } from '../../fonts/cmaps';
import { cachedFont, resolveFont } from '../../fonts/resolveFont';
import type { FontInfo, ResolvedFont } from '../../fonts/types';
import { asRead, clustersAsRead, type Cluster } from '../../paragraphs/lineText';
import type { FontWish } from '../fonts/chooseFont';
import { isSameFont } from '../layout/styles';
import { fontStyle, textRuns, type PageParagraph } from '../../paragraphs/runs';
import { ARABIC } from '../../base/scripts';
import { drawnCodes } from '../../letters/drawnGlyphs';
import { accented, drawnAccents, type DrawnAccents } from './drawnAccents';
import { shapeOf, THAI_SIGN } from './joinedForms';

export interface LetterCode {
  bytes: Uint8Array;
  /** In thousandths of the text size. */
  width: number;
}

/** A letter over which its accent is drawn by itself. */
export interface AccentedCode extends LetterCode {
  /** `shift`: from the letter's origin, in text sizes. */
  over: { code: LetterCode; shift: Point };
}

export const numberOf = ({ bytes }: LetterCode) => bytes.reduce((number, byte) => 256 * number + byte, 0);

/** Such as the half-space of Persian. Subsets draw it as a blank, which would part the word. */
const JOINER = /[\u200c\u200d]/;
const ARABIC_OR_THAI = /[\p{Script=Arabic}\p{Script=Thai}]/u;
const BRACKET = /[()[\]{}«»‹›]/;
const LATIN = /\p{Script=Latin}/u;
/** Of a font's letters. Where a blank is read amid a word, or none between two, a few of any font seem to have another shape. */
const LEAST_VARIED = 0.02;
/** How many pages before and behind are searched for another subset of a font. */
const NEARBY_PAGES = 4;

/** By document, then by font and code, whether the code draws anything. A font keeps its letters as long as the document. */
const tried = new WeakMap<PDFDocument, Map<string, boolean>>();

export class LetterFonts {
  /** By font, for each letter that the page draws in it how often it does so with which code. */
  private readonly used = new Map<string, Map<string, Map<number, number>>>();
  /** By font, what its own map says of each code. */
  private readonly names = new Map<string, Map<number, string>>();
  /** As `used`, for Arabic letters and Thai signs in each of their shapes. */
  private joined?: Map<string, Map<string, Map<number, number>>>;
  private readonly varying = new Map<string, boolean>();
  private accents?: DrawnAccents;
  private brackets?: Map<string, Map<string, Map<number, number>>>;

  constructor(
    private readonly pdf: PDFDocument,
    private readonly model: PageModel,
    private readonly paragraphs: readonly PageParagraph[],
  ) {}

  /** As the page writes the letter itself, else as the font says, when that draws something. See `shapeOf`. */
  codeFor(info: FontInfo, letter: string): LetterCode | undefined {
    // Over the letter before it, and told as what it is, the blank parts nothing.
    if (letter === HALF_SPACE) return this.spaceIn(info);
    const font = cachedFont(this.pdf, info);
    if (!font || info.wmode === 1 || JOINER.test(letter)) return undefined;
    const joined = () => mostUsed(this.joinedLetters().get(info.key)?.get(letter));
    const code = ARABIC.test(letter)
      ? this.shapesVary(info.key)
        ? undefined
        : joined()
      : THAI_SIGN.test(letter)
        ? (joined() ?? this.untriedCode(font, letter))
        : (this.bracketAmidTurned(info, letter) ?? this.usualCode(info, letter) ?? this.untriedCode(font, letter));
    return code === undefined ? undefined : { bytes: font.codeBytes(code), width: font.width(code) };
  }

  /** For a letter that the font lacks: with its accent as the page draws that over another letter of this font. */
  accentedCode(info: FontInfo, letter: string): AccentedCode | undefined {
    this.accents ??= drawnAccents(this.paragraphs);
    const { plain, key } = accented(info.key, letter) ?? {};
    const drawn = key && this.accents.get(key);
    const code = drawn && this.codeFor(info, plain!);
    if (!code) return undefined;
    const font = cachedFont(this.pdf, info)!;
    const shift: Point = [drawn.shift[0] + (code.width - font.width(drawn.under)) / 2000, drawn.shift[1]];
    return { ...code, over: { code: { bytes: font.codeBytes(drawn.code), width: font.width(drawn.code) }, shift } };
  }

  /** Whether other readers learn this letter from the font. Of an Arabic one, its shape tells enough. */
  tells(info: FontInfo, code: number, letter: string): boolean {
    if (info.objNum === null) return false;
    const names = this.names.get(info.key) ?? toUnicodeMap(get(this.pdf.newIndirect(info.objNum), 'ToUnicode'));
    this.names.set(info.key, names);
    const told = names.get(code) ?? '';
    return told === letter || (ARABIC.test(letter) && isSameText(told, letter));
  }

  codeOf(info: FontInfo, { code }: Glyph): LetterCode {
    const font = cachedFont(this.pdf, info)!;
    return { bytes: font.codeBytes(code), width: font.width(code) };
  }

  /** Only where the page draws its spaces. */
  spaceIn(info: FontInfo): LetterCode | undefined {
    const font = cachedFont(this.pdf, info);
    const code = this.usualCode(info, ' ');
    return font && code !== undefined ? { bytes: font.codeBytes(code), width: font.width(code) } : undefined;
  }

  private usualCode(info: FontInfo, letter: string): number | undefined {
    return mostUsed(this.usedIn(info).get(letter));
  }

  /** Whether a font's Arabic letters change with those beside them, and not only with being joined, as calligraphic ones do. */
  shapesVary(fontKey: string): boolean {
    const known = this.varying.get(fontKey);
    if (known !== undefined) return known;
    const counts = [...(this.joinedLetters().get(fontKey)?.values() ?? [])].map(codes => [...codes.values()]);
    const sum = (values: number[]) => values.reduce((total, value) => total + value, 0);
    const varies = sum(counts.map(own => sum(own) - Math.max(...own))) > LEAST_VARIED * sum(counts.flat());
    this.varying.set(fontKey, varies);
    return varies;
  }

  private joinedLetters() {
    if (this.joined) return this.joined;
    const fonts = (this.joined = new Map<string, Map<string, Map<number, number>>>());
    for (const { lines } of this.paragraphs) {
      for (const { text, runs, direction } of lines) {
        if (!ARABIC_OR_THAI.test(text)) continue;
        const letters: (Cluster & { spaces: number })[] = [];
        let spaces = 0;
        for (const cluster of clustersAsRead(runs, direction)) {
          if (cluster.text.trim()) letters.push({ ...cluster, spaces });
          spaces = cluster.text.trim() ? 0 : spaces + 1;
        }
        letters.forEach(({ text: letter, run, glyphs }, index) => {
          // Of some, only a text beside them tells what they are.
          if (!ARABIC_OR_THAI.test(letter) || glyphs.length !== 1 || !isSameText(letter, glyphs[0]!.glyph.unicode)) return;
          const font = fonts.get(run.fontKey) ?? new Map<string, Map<number, number>>();
          fonts.set(run.fontKey, font);
          countCode(font, shapeOf(letters, index), glyphs[0]!.glyph.code);
        });
      }
    }
    return fonts;
  }

  /**
   * The code with which the page's Hebrew or Arabic text draws a bracket of this look. Some files name it by its look, others by what
   * it is there.
   */
  bracketAmidTurned(info: FontInfo, letter: string): number | undefined {
    return mostUsed(this.turnedBrackets().get(info.key)?.get(letter));
  }

  private turnedBrackets() {
    if (this.brackets) return this.brackets;
    const fonts = (this.brackets = new Map<string, Map<string, Map<number, number>>>());
    for (const { lines } of this.paragraphs) {
      for (const { text, runs, direction } of lines) {
        if (direction !== 'rtl' || !BRACKET.test(text)) continue;
        const letters = clustersAsRead(runs, direction).filter(cluster => cluster.text.trim());
        letters.forEach(({ text: letter, run, glyphs }, index) => {
          const isAmidLatin = [letters[index - 1], letters[index + 1]].some(beside => LATIN.test(beside?.text ?? ''));
          if (!BRACKET.test(letter) || glyphs.length !== 1 || isAmidLatin) return;
          const font = fonts.get(run.fontKey) ?? new Map<string, Map<number, number>>();
          fonts.set(run.fontKey, font);
          countCode(font, mirrored(letter), glyphs[0]!.glyph.code);
        });
      }
    }
    return fonts;
  }

  /** Another part of the very font that has all of the letters. */
  partWith(info: FontInfo, letters: readonly string[]): FontInfo | undefined {
    return this.otherWith(info, letters, other => isSameFont(other, info));
  }

  /** The same, or else a font of its family that was cut for another size. */
  relativeWith(info: FontInfo, letters: readonly string[]): FontInfo | undefined {
    // A printer numbers its fonts, as in "TT275t00".
    const hasSizes = /[a-z]{3}\d/i.test(info.baseName) && spokenFamily(info.baseName) !== undefined;
    const isSameFamily = (other: FontInfo) => withoutSize(other) === withoutSize(info);
    return this.partWith(info, letters) ?? (hasSizes ? this.otherWith(info, letters, isSameFamily) : undefined);
  }

  private otherWith(info: FontInfo, letters: readonly string[], isRelative: (other: FontInfo) => boolean): FontInfo | undefined {
    const serves = (other: FontInfo) => other.key !== info.key && letters.every(letter => this.codeFor(other, letter));
    return this.fontsOnPage().find(other => isRelative(other) && serves(other)) ?? this.fontsNearby(isRelative).find(serves);
  }

  /** A font of the document that is of this family and style. */
  styledFont({ family = '', bold, italic }: FontWish, letters: readonly string[]): FontInfo | undefined {
    const isWished = (other: FontInfo) => {
      const style = fontStyle(other);
      return familyKey(other.baseName) === familyKey(family) && style.bold === bold && style.italic === italic;
    };
    const serves = (other: FontInfo) => letters.every(letter => this.codeFor(other, letter));
    const onPage = this.fontsOnPage().filter(isWished);
    return onPage.find(serves) ?? this.fontsNearby(isWished).find(serves);
  }

  /** One of this weight and slant that already draws them on the page. */
  anyWith(letters: readonly string[], { bold, italic }: Pick<FontWish, 'bold' | 'italic'>): FontInfo | undefined {
    const isAlike = (style: ReturnType<typeof fontStyle>) => style.bold === bold && style.italic === italic;
    const draws = (font: FontInfo) => letters.every(letter => this.usualCode(font, letter) !== undefined);
    return this.fontsOnPage().find(font => isAlike(fontStyle(font)) && draws(font));
  }

  private usedIn({ key }: FontInfo): Map<string, Map<number, number>> {
    const known = this.used.get(key);
    if (known) return known;
    const letters = new Map<string, Map<number, number>>();
    this.used.set(key, letters);
    for (const run of textRuns(this.model)) {
      if (run.fontKey !== key) continue;
      for (const { unicode, code, advance } of run.glyphs) {
        if (Math.abs(advance) <= Math.abs(run.charSpacing)) continue;
        countCode(letters, asRead(unicode), code);
      }
    }
    return letters;
  }

  private untriedCode(font: ResolvedFont, letter: string): number | undefined {
    const { info } = font;
    const { codes, missing } = encodeText(this.pdf, info, letter);
    const [code, another] = codes;
    if (code === undefined || another !== undefined || missing.length > 0) return undefined;
    if (!(font.width(code) > 0 || THAI_SIGN.test(letter))) return undefined;
    // One that stands in the page's own resources can't be tried elsewhere, but every reader has these.
    if (info.objNum === null) return info.standard14 && !info.embedded ? code : undefined;
    const answers = tried.get(this.pdf) ?? new Map<string, boolean>();
    tried.set(this.pdf, answers);
    const key = `${info.key}/${info.baseName}/${info.fontFile?.objNum}/${code}`;
    if (!answers.has(key)) answers.set(key, drawnCodes(this.pdf, this.pdf.newIndirect(info.objNum), [font.codeBytes(code)])[0]!);
    return answers.get(key) ? code : undefined;
  }

  /** Only an object of its own can be named by other content. */
  private fontsOnPage(): FontInfo[] {
    return [...this.model.fonts.values()].filter(font => font.objNum !== null);
  }

  private fontsNearby(isRelative: (info: FontInfo) => boolean): FontInfo[] {
    const { pageIndex } = this.model;
    const found = new Map<string, FontInfo>();
    for (let distance = 1; distance <= NEARBY_PAGES; distance++) {
      for (const index of [pageIndex - distance, pageIndex + distance]) {
        if (index < 0 || index >= this.pdf.countPages()) continue;
        for (const [name, ref] of entries(get(this.pdf.findPage(index).getInheritable('Resources'), 'Font'))) {
          const info = this.describe(name, ref);
          if (info && isRelative(info) && !found.has(info.key)) found.set(info.key, resolveFont(this.pdf, ref, name).info);
        }
      }
    }
    return [...found.values()];
  }

  private describe(name: string, ref: PDFObject): FontInfo | undefined {
    return ref.isIndirect() ? describeFont(fontDictionaries(ref), String(ref.asIndirect()), name) : undefined;
  }
}

function countCode(letters: Map<string, Map<number, number>>, letter: string, code: number): void {
  const codes = letters.get(letter) ?? new Map<number, number>();
  letters.set(letter, codes.set(code, (codes.get(code) ?? 0) + 1));
}

function mostUsed(codes: ReadonlyMap<number, number> = new Map()): number | undefined {
  return [...codes].sort(([, a], [, b]) => b - a)[0]?.[0];
}

const isSameText = (a: string, b: string) => a.normalize('NFKC') === b.normalize('NFKC');
const withoutSize = ({ baseName }: FontInfo) => baseName.replace(/\d+/, '#');
