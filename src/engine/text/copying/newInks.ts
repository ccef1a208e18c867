// How letters that the page doesn't draw yet are written: in their neighbours' font where that has them, else word by word elsewhere.
import type { PDFDocument } from 'mupdf';
import { mirrored } from '../../../mupdf/text/order/readFromSight';
import { familyOf } from '../../../shared/text/fontNames';
import { IDEOGRAPH } from '../../../shared/text/softEnds';
import type { PageModel } from '../../content/model';
import type { FontInfo } from '../../fonts/types';
import { chooseFont, type FontChoice, type FontWish } from '../fonts/chooseFont';
import { fontStyle } from '../../paragraphs/runs';
import { ARABIC, CJK, RIGHT_TO_LEFT } from '../../base/scripts';
import { drawnStyle } from '../shaping/drawnStyles';
import { loadShaper } from '../shaping/shape';
import { formOf, shapeOf } from './joinedForms';
import type { LetterLook } from './letterLooks';
import type { AccentedCode, LetterCode, LetterFonts } from './LetterFonts';
import { isDot } from './oldLetters';
import { standInSize } from './standInSizes';
import type { TypedLetter } from './typedLetters';

/** A font that isn't the run's own: another of the document, or a stand-in. */
export type OtherFont = FontInfo | FontChoice;

export interface NewInk {
  code: LetterCode | AccentedCode;
  font?: OtherFont;
  /** How many times as large as its look says. */
  size?: number;
}

export interface NewInks {
  /** None for a letter that is copied. */
  inks: (NewInk | undefined)[];
  standIns: { text: string; font: FontChoice }[];
}

interface StandInWord {
  text: string;
  places: readonly number[];
  /** The font that it had. */
  info: FontInfo;
  program: Uint8Array;
  /** That was asked for. */
  family?: string;
}

/** Nothing when a word needs to be shaped as a whole. */
export async function newInks(
  pdf: PDFDocument,
  model: PageModel,
  fonts: LetterFonts,
  typed: readonly TypedLetter[],
  looks: readonly LetterLook[],
  isFromRight: (place: number) => boolean,
): Promise<NewInks | undefined> {
  const inks: NewInks['inks'] = typed.map(() => undefined);
  const standIns: NewInks['standIns'] = [];
  /** Words in stand-ins that follow each other, and are to have one size. */
  const passages: StandInWord[][] = [];
  // A bracket in Hebrew or Arabic text looks like its counterpart.
  const shapes = typed.map(({ text }, place) =>
    isFromRight(place) && mirrored(text) !== text ? mirrored(text) : shapeOf(typed, place),
  );
  const restyled = shapes.filter((shape, place) => looks[place]!.font && ARABIC.test(shape));
  for (const places of stretches(model, typed, looks)) {
    const added = places.filter(place => !typed[place]!.old || looks[place]!.font);
    if (added.length === 0) continue;
    const look = looks[added[0]!]!;
    const infoOf = (place: number) => model.fonts.get(looks[place]!.like.glyphs[0]!.run.fontKey)!;
    const own = look.font ? [] : added.map(place => inOwnFont(fonts, infoOf(place), shapes[place]!));
    if (!look.font && own.every(ink => ink !== undefined)) {
      added.forEach((place, index) => (inks[place] = own[index]));
      continue;
    }
    // What is missing isn't mixed into the word: all of it goes elsewhere.
    const letters = places.map(place => typed[place]!.text);
    const info = look.font?.info ?? infoOf(added[0]!);
    const written = await writtenElsewhere(pdf, model, fonts, {
      info,
      asked: look.font?.wish,
      letters,
      shapes: places.map(place => shapes[place]!),
      restyled,
    });
    if (!written) return undefined;
    const { font, codes } = written;
    if ('program' in font) {
      const text = letters.join('');
      standIns.push({ text, font });
      const before = inks[places[0]! - 1]?.font;
      if (!before || !('program' in before)) passages.push([]);
      passages.at(-1)!.push({ text, places, info, program: font.program, family: look.font?.wish.family });
    }
    places.forEach((place, index) => (inks[place] = { code: codes[index]!, font }));
  }
  for (const passage of passages) {
    const text = passage.map(word => word.text).join('');
    for (const { places, info, program, family } of passage) {
      // In a family that somebody chose, the size is as they see it.
      if (family !== undefined && familyOf(family) !== familyOf(info.baseName)) continue;
      const size = standInSize(pdf, model, info, program, text);
      for (const place of places) inks[place]!.size = size;
    }
  }
  return { inks, standIns };
}

/** Also where that font was cut into parts: nobody sees that another one draws the letter. */
function inOwnFont(fonts: LetterFonts, info: FontInfo, shape: string): NewInk | undefined {
  const code = fonts.codeFor(info, shape);
  if (code) return { code };
  const font = fonts.partWith(info, [shape]);
  if (font) return { code: fonts.codeFor(font, shape)!, font };
  const accented = fonts.accentedCode(info, shape);
  return accented && { code: accented };
}

/**
 * The places of each word's letters, cut where the font that they are to have changes, and around Chinese, Japanese and Korean. Nor
 * have Arabic fonts the slash and the brackets that stand among their letters. A bracket before an italic word stays upright, and
 * dots that lead from a word to a number stay what they are.
 */
function stretches(model: PageModel, typed: readonly TypedLetter[], looks: readonly LetterLook[]): number[][] {
  const keyOf = (place: number) => {
    const { font, like } = looks[place]!;
    const { text } = typed[place]!;
    const isOfRow = isDot(typed[place]!) && [place - 1, place + 1].some(beside => typed[beside] && isDot(typed[beside]!));
    const style = fontStyle(model.fonts.get(like.glyphs[0]!.run.fontKey)!);
    return JSON.stringify([CJK.test(text), RIGHT_TO_LEFT.test(text), isOfRow, style, font?.info.key, font?.wish]);
  };
  const found: number[][] = [];
  typed.forEach((letter, place) => {
    // Chinese and Japanese have no blanks between words, so that all up to the next comma would go along.
    const isWord = IDEOGRAPH.test(letter.text);
    const goesOn = place > 0 && !isWord && letter.spaces === 0 && !letter.after && keyOf(place) === keyOf(place - 1);
    if (goesOn) found.at(-1)!.push(place);
    else found.push([place]);
  });
  return found;
}

interface Word {
  /** The font that it had. */
  info: FontInfo;
  asked: FontWish | undefined;
  letters: string[];
  shapes: string[];
  /** All Arabic letters that get another font. A heading's has too few of their shapes to change from word to word. */
  restyled: string[];
}

async function writtenElsewhere(
  pdf: PDFDocument,
  model: PageModel,
  fonts: LetterFonts,
  { info, asked, letters, shapes, restyled }: Word,
): Promise<{ font: OtherFont; codes: LetterCode[] } | undefined> {
  const own = { family: familyOf(info.baseName), ...fontStyle(info) };
  const wish = { ...own, ...asked, family: asked?.family ?? own.family };
  const isOwn = familyOf(wish.family) === own.family && wish.bold === own.bold && wish.italic === own.italic;
  const alike = isOwn
    ? fonts.relativeWith(info, shapes)
    : fonts.styledFont(wish, ARABIC.test(shapes.join('')) ? restyled : shapes);
  // Behind a number, the look is that of a Latin font.
  const relative = alike ?? (letters.every(letter => CJK.test(letter)) ? fonts.anyWith(shapes, wish) : undefined);
  if (relative) return { font: relative, codes: shapes.map(shape => fonts.codeFor(relative, shape)!) };
  const drawn = asked ? undefined : drawnStyle(pdf, model, info);
  return standIn(pdf, info, { ...wish, ...drawn }, shapes, !asked);
}

/** Letter by letter, so that each can be corrected by itself later on. */
async function standIn(pdf: PDFDocument, info: FontInfo, wish: FontWish, shapes: string[], lacking: boolean) {
  const letters = shapes.map(formOf);
  const text = letters.join('');
  // Marks are placed, and half-spaces told, only where the whole word is shaped.
  if (/[\p{M}\u200c\u200d]/u.test(text)) return undefined;
  const shaper = await loadShaper();
  const chosen = await chooseFont(pdf, info, text, wish);
  const font: FontChoice = chosen.instead && lacking ? { ...chosen, instead: { ...chosen.instead, lacking } } : chosen;
  const codes = letters.map((letter): LetterCode | undefined => {
    const { glyphs, width } = shaper.shape(font.program, letter, 1000, 'ltr');
    const [glyph, another] = glyphs;
    return glyph && !another && glyph.gid > 0 ? { bytes: Uint8Array.of(glyph.gid >> 8, glyph.gid & 0xff), width } : undefined;
  });
  return codes.every(code => code !== undefined) ? { font, codes } : undefined;
}
