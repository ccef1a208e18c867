// Reads the letters of a page that its file doesn't tell, or tells wrongly, by what they look like: one way for searches, copying,
// redaction, the editor and Word files, so that none of them sees what another one misses.
import type { PDFDocument } from 'mupdf';
import { attempt } from '../../mupdf/attempt';
import { holdsFill, type ShapedLetter } from '../../mupdf/text/letters/lettersByShape';
import { point } from '../base/geometry';
import { groupBy } from '../base/groups';
import { interpretPage } from '../content/interpretPage';
import type { Glyph, PageModel } from '../content/model';
import { retell, textRuns } from '../paragraphs/runs';
import { trueType3Sizes } from '../paragraphs/trueType3Sizes';
import { readCambriaMath } from './cambriaMath';
import { inkedGlyphs, walkingOnce } from './drawnGlyphs';
import { joinedLetters } from './joinedLetters';
import { isUnreadable, readFontsInOrder, readUnknownSigns, UNREAD } from './unknownSigns';
import { readUntoldCodes } from './untoldCodes';

const UNTOLD = /^[\0-\x08\x0b-\x1f\x7f-\x9f\ufffd\ue000-\uf8ff]*$/;
/** Of a font's letters: what it tells of the others is wrong as well, as the numbers of its glyphs. */
const MUCH_UNTOLD = 0.1;
/** What such a letter looks like amid the text of a page. Elsewhere, private codes are bullets, and those of symbol fonts are known. */
const LACKS_LETTER = /[\0-\x08\x0e-\x1f\ufffd]|\p{Ll}[\ue000-\uefff\uf100-\uf8ff]|[\ue000-\uefff\uf100-\uf8ff]\p{Ll}/u;
const LETTER = /\p{L}/u;
const JOINED = /^\p{Ll}{2}/u;

interface Outcome {
  /** Too little of the text is known to be read. */
  isUnread: boolean;
  /** How many letters are known from whole fonts that tell none of theirs. */
  lettersInOrder: number;
}

/** Changes the model, the sizes of whose text must be true. What nobody can tell becomes `UNREAD`. */
export function readUntoldLetters(pdf: PDFDocument, model: PageModel): Outcome {
  return walkingOnce(pdf, model, () => {
    readUntoldCodes(pdf, model);
    readCambriaMath(pdf, model);
    const inOrder = readFontsInOrder(pdf, model);
    return { isUnread: isUnreadable(model) || !readUnknownSigns(pdf, model, inOrder), lettersInOrder: inOrder.letters };
  });
}

interface KnownLetter {
  glyph: Glyph;
  text: string;
  told: string;
  /** What the file tells isn't to be believed. Else the letter counts only for who has learned none from it. */
  isUntold: boolean;
}

/** The letters that show something else than the file tells. Leaves the model as it is. */
function lettersByShape(pdf: PDFDocument, model: PageModel): KnownLetter[] {
  const runs = textRuns(model).filter(run => run.actualText === undefined);
  const glyphs = runs.flatMap(({ fontKey, glyphs }) => glyphs.map(glyph => ({ glyph, fontKey, told: glyph.unicode })));
  const isMute = muteFonts(glyphs);
  /** Old prints join it like an "f": "ainſi" would be "ainfi". */
  const holdsLongS = glyphs.some(({ told }) => told === 'ſ');
  const isBesideLetter = (at: number) => [-2, -1, 1, 2].some(step => LETTER.test(glyphs[at + step]?.glyph.unicode ?? ''));
  try {
    // A few letters more would not make a page readable, and hide that it isn't.
    if (readUntoldLetters(pdf, model).isUnread) return [];
    return glyphs.flatMap(({ glyph, fontKey, told }, at) => {
      const text = glyph.unicode;
      // Pages and others put a glyph without ink before a page's number, and tell no character for it.
      if (
        text === told ||
        (text === '' && !UNTOLD.test(told)) ||
        text === '\ufffd' ||
        text.includes(UNREAD) ||
        glyph.advance === 0
      )
        return [];
      if (holdsLongS && text.startsWith('f')) return [];
      // Notes of music have the codes of TeX's ligatures.
      if (JOINED.test(text) && !isMute(fontKey) && !isBesideLetter(at)) return [];
      return { glyph, text, told, isUntold: UNTOLD.test(told) || joinedLetters.has(glyph) || isMute(fontKey) };
    });
  } finally {
    for (const { glyph, told } of glyphs) glyph.unicode = told;
    retell(runs);
  }
}

/** Whether a font leaves many of its letters open. */
function muteFonts(glyphs: { fontKey: string; told: string }[]): (fontKey: string) => boolean {
  const fonts = groupBy(glyphs, ({ fontKey }) => fontKey);
  const mute = fonts.filter(own => own.filter(({ told }) => UNTOLD.test(told)).length > MUCH_UNTOLD * own.length);
  const keys = new Set(mute.map(([first]) => first!.fontKey));
  return fontKey => keys.has(fontKey);
}

/** For the editor, to which what leaves no ink is a blank. Changes the model. */
export function tellUntoldLetters(pdf: PDFDocument, model: PageModel): void {
  // TeX's euro would be a "D".
  attempt(() => readUntoldCodes(pdf, model, { quotes: false }));
  const runs = textRuns(model);
  if (!LACKS_LETTER.test(runs.map(run => run.text).join(''))) return;
  for (const { glyph, text, isUntold } of attempt(() => lettersByShape(pdf, model)) ?? [])
    if (isUntold) glyph.unicode = text || ' ';
  retell(runs);
}

/** Some data sheets fill the cells of their tables with one letter, which draws nothing. */
function emptyLetters(pdf: PDFDocument, model: PageModel): Glyph[] {
  const runs = textRuns(model).filter(({ fontKey }) => model.fonts.get(fontKey)!.subtype === 'Type3');
  const fonts = groupBy(runs, ({ fontKey }) => fontKey).filter(own => own.some(({ text }) => holdsFill(text)));
  const letters = fonts.flatMap(own =>
    groupBy(
      own.flatMap(({ glyphs }) => glyphs),
      ({ code }) => code,
    ),
  );
  const drawn = letters.length
    ? inkedGlyphs(
        pdf,
        model,
        letters.map(([first]) => first!),
      )
    : new Set();
  return letters.filter(([first]) => !drawn.has(first!)).flat();
}

/** Else they would be seen, in another font. Changes the model. */
export function takeEmptyLetters(pdf: PDFDocument, model: PageModel): void {
  const empty = new Set(emptyLetters(pdf, model));
  if (!empty.size) return;
  model.objects = model.objects.filter(object => object.kind !== 'text' || !object.glyphs.every(glyph => empty.has(glyph)));
}

/** For who reads by the PDF library. None for a page that can't be read: then the library's own reading has to do. */
export function shapedLetters(pdf: PDFDocument, index: number): ShapedLetter[] {
  const letters = attempt(() => {
    const model = interpretPage(pdf, index);
    trueType3Sizes(model);
    const originOf = (glyph: Glyph) => point(glyph.origin, model.userToPage);
    const empty = emptyLetters(pdf, model).map(glyph => ({ text: '', told: glyph.unicode, origin: originOf(glyph) }));
    const letters = lettersByShape(pdf, model).map(({ glyph, text, told, isUntold }) => ({
      text,
      told: isUntold ? told : undefined,
      origin: originOf(glyph),
    }));
    return [...empty, ...letters];
  });
  return letters ?? [];
}
