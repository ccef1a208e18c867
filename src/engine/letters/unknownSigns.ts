// Knows by their shape the signs for which a font gives no character, such as the minus of many formulas. Left out, they would
// change what a number says.
import type { PDFDocument } from 'mupdf';
import { asCyrillic, cyrillicFonts } from '../../mupdf/text/letters/cyrillicLetters';
import { withLigatures } from '../../mupdf/text/letters/texLigatures';
import { groupBy, neighbours } from '../base/groups';
import { best, sum } from '../base/numbers';
import type { Glyph, PageModel, TextRun } from '../content/model';
import { INVISIBLE_MODE, retell, textRuns } from '../paragraphs/runs';
import { statedSize, visitDrawnGlyphs } from './drawnGlyphs';
import { CONSONANT } from './joinedShapes';
import { readJoinedLetters } from './joinedLetters';
import { CELLS, difference, shapeOf, shapesIn, type KnownShape, type Shape } from './glyphShapes';
import { FEWEST_SHAPES, lettersInOrder } from './lettersInOrder';
import { readPersianLetters } from './persianLetters';
import { LARGE_TEX_SIGNS, TEX_ENCODINGS, TEXT_ENCODINGS, WIDEST_TEX_SIGNS } from './texEncodings';

/** Stands for a sign that leaves ink, and that nobody can tell. No text holds it. */
export const UNREAD = '\ufffe';

const UNKNOWN = '\ufffd';
const isUnknown = ({ unicode }: Pick<Glyph, 'unicode'>) => /^[\0-\x08\x0b-\x1f\x7f-\x9f\ufffd]*$/.test(unicode);
/** Those that change the sense of a text. */
const SIGNS = '-−<>±×+=÷≤≥≠≈∼→←↔°•·()[]€§';
/** Too many of these look like others, so they must be nearly the same. */
const OTHERS = 'ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789αβγδεζηθικλμνξοπρστυφχψωΓΔΘΛΞΠΣΦΨΩ∂∇∞∑∏√∫∈';
const FAMILIES = ['Times-Roman', 'Helvetica', 'Courier', 'Symbol'];

/** Signs of other fonts differ by 0.05 to 0.24 from their like. */
const MOST_DIFFERENT = 0.25;
const SAME_LETTER = 0.09;
/** Of fonts that hold hardly anything else, as those for the units of data sheets. One is told if all others are so much less alike. */
const UNITS = '°µθΩ©®';
const [LIKE_UNIT, LESS_LIKE] = [0.29, 0.05];
/** Fonts for formulas have a larger one on the baseline, which is then raised: that of "20 °C" in many journals. */
const RING = { width: 0.4, height: 0.4, bottom: 0.05 };
const HALF_INKED = 0.5;
/** Amid a word, a letter is told by its like, if all others are so much less alike. */
const [LIKE_LETTER, LESS_ALIKE] = [0.28, 0.06];
/** Two parts of one font have the same outlines. */
const SAME_OUTLINE = 0.02;
const ACCENTED = String.fromCharCode(...Array.from({ length: 0x180 - 0xc0 }, (_, at) => 0xc0 + at));

/** Of a page's letters, those from fonts that tell nothing of theirs; and of those, the ones that read as Latin letters or digits. */
const [MUCH, READABLE] = [0.5, 0.6];
/** Of a font's letters: others are signs, or have their own code by chance. */
const MOSTLY_NAMED = 0.7;

/** Whether a run's font draws its letters itself, and doesn't say which they are. */
function isMuteIn(model: PageModel): (run: TextRun) => boolean {
  const named = namedFonts(model);
  return ({ fontKey }) => {
    const font = model.fonts.get(fontKey);
    return font?.subtype === 'Type3' && !font.hasToUnicode && !named.has(fontKey);
  };
}

const namedFontsOf = new WeakMap<PageModel, ReadonlySet<string>>();

/**
 * Those whose glyphs have the names of their letters, as those of Apple's printing: only so can the first code be a "V". Where all are
 * just called "A", "B" and so on, none is a figure or a full stop. They are the same once letters are read by their shapes.
 */
function namedFonts(model: PageModel): ReadonlySet<string> {
  const isNamed = (own: Glyph[]) => {
    const told = own.filter(({ unicode, code }) => /[!-~]/.test(unicode) && unicode !== String.fromCharCode(code));
    return told.length >= MOSTLY_NAMED * own.length && told.some(({ unicode }) => /[\d\p{P}]/u.test(unicode));
  };
  const found =
    namedFontsOf.get(model) ??
    new Set(
      groupBy(textRuns(model), ({ fontKey }) => fontKey).flatMap(runs =>
        isNamed(runs.flatMap(({ glyphs }) => glyphs.filter(({ unicode }) => unicode !== ' '))) ? runs[0]!.fontKey : [],
      ),
    );
  namedFontsOf.set(model, found);
  return found;
}

/** In so much of a text, the boxes that stand for unknown signs leave nothing to read. */
const [MANY_UNREAD, FEWEST_UNREAD] = [0.2, 3];

export function isMostlyUnread(text: string): boolean {
  const count = text.split(UNREAD).length - 1;
  return count >= FEWEST_UNREAD && count > MANY_UNREAD * text.replace(/\s/g, '').length;
}

/** Whether most of its text comes from bitmap fonts with codes of their own, and so reads as gibberish. */
export function isUnreadable(model: PageModel): boolean {
  const runs = textRuns(model).filter(({ renderMode }) => renderMode !== INVISIBLE_MODE);
  const isMute = isMuteIn(model);
  // The dots that lead to a page's number are as many as the letters of a table of contents.
  const isLeader = (glyphs: Glyph[], index: number) => glyphs[index]!.unicode === '.' && glyphs[index - 1]?.unicode === '.';
  const glyphsOf = (some: TextRun[]) =>
    some
      .flatMap(({ glyphs }) => glyphs)
      .filter(({ unicode }) => unicode !== ' ')
      .filter((_, index, glyphs) => !isLeader(glyphs, index));
  const [all, mute] = [glyphsOf(runs), glyphsOf(runs.filter(isMute))];
  const read = mute.filter(({ unicode }) => /^[\p{Script=Latin}\d]+$/u.test(unicode));
  return mute.length > 0 && mute.length >= MUCH * all.length && read.length < READABLE * mute.length;
}

let known: KnownShape[] | undefined;
let accented: KnownShape[] | undefined;
let units: KnownShape[] | undefined;
const shapesOf = new Map<string, KnownShape[]>();

/** TeX's font of sums, integrals and tall brackets. */
const [LARGE_SIGNS, WIDEST_SIGNS] = [/^([A-Z]{6}\+)?(CMEX\d|LMMathExtension)/, /^([A-Z]{6}\+)?Yhcmex/];
/** Of the American Mathematical Society, and others that have nothing else. */
const DOUBLE_STRUCK = /^([A-Z]{6}\+)?(MSBM|BBM|DSROM|bbold)\d/i;
/** Those for sets of numbers, which most fonts have. The file calls the sign for all real numbers an "R". */
const DOUBLE_STRUCK_LETTERS = new Map(neighbours([...'CℂHℍNℕPℙQℚRℝZℤ']).filter((_, at) => at % 2 === 0));
/** That of a field or a domain is among those that Unicode has got later. */
const DOUBLE_STRUCK_A = 0x1d538;
/** TeX's font of the euro sign, in several forms, which the file calls an "e". */
const EUROS = /^([A-Z]{6}\+)?(TeX-)?fey[a-z]+\d/;
const STROKE = '\u0338';
/** Codes that only a font for text has one after the other. */
const WORD = /[a-z]{4}/;
const PLAIN = /[A-Za-z\d]/;
/** Signs of the encoding that a font has differ by up to 0.57, and those of others mostly by more. */
const MOST_UNLIKE = 0.6;
const FEW_SIGNS = 2;

/** Of the signs of a font that draws its letters itself: TeX's own look like those of their codes. */
const FEWEST_LIKE_TEX = 0.5;

interface ReadInOrder {
  fonts: Set<string>;
  letters: number;
}

/** Reads whole fonts that don't tell their letters. Changes the model, the sizes of whose text must be true. */
export function readFontsInOrder(pdf: PDFDocument, model: PageModel): ReadInOrder {
  const found: ReadInOrder = { fonts: new Set(), letters: 0 };
  const isMute = isMuteIn(model);
  const groups = groupBy(shownRuns(model), ({ fontKey }) => fontKey).map(runs => {
    const { subtype, hasToUnicode } = model.fonts.get(runs[0]!.fontKey) ?? {};
    const all = runs.flatMap(({ glyphs }) => glyphs);
    const unknown = all.filter(isUnknown);
    if (isMute(runs[0]!)) return { runs, glyphs: isPlainText(runs) ? [] : all };
    // For some of its codes the library takes their numbers for letters.
    return { runs, glyphs: unknown.length && subtype === 'Type0' && !hasToUnicode ? all : unknown };
  });
  const candidates = groups.filter(({ glyphs }) => new Set(glyphs.map(({ code }) => code)).size >= FEWEST_SHAPES);
  if (!candidates.length) return found;

  const fontOf = new Map(candidates.flatMap(font => font.glyphs.map(glyph => [glyph, font] as const)));
  const shapes = new Map(candidates.map(font => [font, new Map<number, Shape | undefined>()]));
  const numbers = new Map<Glyph, number>();
  visitDrawnGlyphs(pdf, model, [...fontOf.keys()], (glyph, font, gid) => {
    const { runs } = fontOf.get(glyph)!;
    const own = shapes.get(fontOf.get(glyph)!)!;
    numbers.set(glyph, gid);
    if (!own.has(gid)) own.set(gid, shapeOf(font, gid, statedSize(runs[0]!)));
  });

  for (const [{ runs, glyphs }, all] of shapes) {
    const inked = new Map([...all].flatMap(([gid, shape]) => (shape ? [[gid, shape] as const] : [])));
    const isTeX = isMute(runs[0]!) && readingOf(inked, TEX_ENCODINGS).size >= FEWEST_LIKE_TEX * inked.size;
    const read = isTeX ? new Map<number, string>() : lettersInOrder(inked);
    if (!read.size) continue;
    found.fonts.add(runs[0]!.fontKey);
    const signs = glyphs.map(glyph => read.get(numbers.get(glyph)!) ?? '');
    signs.forEach((sign, at) => {
      if (/^ff?l$/.test(sign) && CONSONANT.test(signs[at + 1] ?? '')) read.set(numbers.get(glyphs[at]!)!, sign.replace('l', 'i'));
    });
    for (const glyph of glyphs) {
      const number = numbers.get(glyph)!;
      glyph.unicode = inked.has(number) ? (read.get(number) ?? UNKNOWN) : ' ';
      if (read.has(number)) found.letters++;
    }
    retell(runs);
  }
  return found;
}

const shownRuns = (model: PageModel) =>
  textRuns(model).filter(run => run.renderMode !== INVISIBLE_MODE && run.actualText === undefined);

const isPlainText = (runs: TextRun[]) =>
  runs.some(({ glyphs }) => WORD.test(String.fromCharCode(...glyphs.map(({ code }) => code))));

/** Changes the model, the sizes of whose text must be true. Answers whether enough of it is known to be read. */
export function readUnknownSigns(pdf: PDFDocument, model: PageModel, { fonts: read }: ReadInOrder): boolean {
  const runs = shownRuns(model);
  const isMute = isMuteIn(model);
  readMuteFonts(
    pdf,
    model,
    runs.filter(run => isMute(run) && !read.has(run.fontKey)),
  );
  const ofFont = (name: RegExp) => runs.filter(({ fontKey }) => name.test(model.fonts.get(fontKey)?.baseName ?? ''));
  readLargeSigns(ofFont(LARGE_SIGNS), LARGE_TEX_SIGNS);
  readLargeSigns(ofFont(WIDEST_SIGNS), WIDEST_TEX_SIGNS);
  readJoinedLetters(pdf, model, runs);
  forgetFalseLetters(pdf, model, runs);
  forgetFalseBlanks(pdf, model, runs);
  readByKin(pdf, model, runs);
  readPersianLetters(pdf, model, runs, isUnknown);
  readByShape(pdf, model, runs);
  readAs(ofFont(DOUBLE_STRUCK), doubleStruck);
  readAs(ofFont(EUROS), () => '€');
  const cyrillic = cyrillicFonts(runs.map(({ fontKey, text }) => [fontKey, text]));
  readAs(
    runs.filter(({ fontKey }) => cyrillic.has(fontKey)),
    asCyrillic,
  );
  strikeSigns(runs);
  return !isMostlyUnread(runs.map(({ text }) => text).join(''));
}

function doubleStruck(letter: string): string {
  const other = /^[A-Z]$/.test(letter)
    ? String.fromCodePoint(DOUBLE_STRUCK_A + letter.charCodeAt(0) - 'A'.charCodeAt(0))
    : letter;
  return DOUBLE_STRUCK_LETTERS.get(letter) ?? other;
}

function readAs(runs: TextRun[], signOf: (letter: string) => string): void {
  for (const glyph of runs.flatMap(({ glyphs }) => glyphs)) glyph.unicode = signOf(glyph.unicode);
  retell(runs);
}

function readLargeSigns(runs: TextRun[], signs: ReadonlyMap<number, string>): void {
  for (const glyph of runs.flatMap(({ glyphs }) => glyphs)) glyph.unicode = signs.get(glyph.code) ?? UNREAD;
  retell(runs);
}

/** Beside a number, the fonts of drawings have signs such as that of a diameter under the codes of accented letters. */
function forgetFalseLetters(pdf: PDFDocument, model: PageModel, runs: TextRun[]): void {
  const doubtful = runs.filter(({ text, fontKey }, at) => {
    const [before, next] = [runs[at - 1], runs[at + 1]];
    const isBesideNumber = /\d$/.test(before?.text ?? '') || /^\d/.test(next?.text ?? '');
    return /^[À-ÖØ-Þ]$/.test(text) && isBesideNumber && [before, next].every(other => other?.fontKey !== fontKey);
  });
  const owners = new Map(doubtful.map(run => [run.glyphs[0]!, run]));
  visitDrawnGlyphs(pdf, model, [...owners.keys()], (glyph, font, gid) => {
    const run = owners.get(glyph)!;
    const shape = shapeOf(font, gid, statedSize(run));
    if (shape && unlikeness(shape, glyph.unicode, own => own) > MOST_UNLIKE) glyph.unicode = run.text = UNKNOWN;
  });
}

/** A font has one blank. A file may name another sign so as well, as the "№" of a drawing. */
function forgetFalseBlanks(pdf: PDFDocument, model: PageModel, runs: TextRun[]): void {
  const blanks = runs.flatMap(run => run.glyphs.filter(({ unicode }) => unicode === ' ').map(glyph => ({ run, glyph })));
  const doubtful = groupBy(blanks, ({ run }) => run.fontKey).filter(own =>
    own.some(({ glyph }) => glyph.code !== own[0]!.glyph.code),
  );
  const owners = new Map(doubtful.flat().map(({ run, glyph }) => [glyph, run]));
  if (!owners.size) return;
  const inked = new Map<string, boolean>();
  visitDrawnGlyphs(pdf, model, [...owners.keys()], (glyph, font, gid, unicode) => {
    // A letter of another text may begin at the same place.
    if (String.fromCodePoint(unicode) !== ' ') return;
    const run = owners.get(glyph)!;
    const key = `${run.fontKey} ${gid}`;
    if (!inked.has(key)) inked.set(key, shapeOf(font, gid, statedSize(run)) !== undefined);
    if (inked.get(key)) glyph.unicode = UNKNOWN;
  });
  retell(new Set(owners.values()));
}

/** A file may hold a font in several parts, only some of which tell their letters. */
function readByKin(pdf: PDFDocument, model: PageModel, runs: TextRun[]): void {
  const isMute = isMuteIn(model);
  const nameOf = ({ fontKey }: TextRun) => model.fonts.get(fontKey)?.baseName ?? '';
  const unknown = runs.filter(run => !isMute(run) && run.glyphs.some(isUnknown));
  const names = new Set(unknown.map(nameOf));
  const tells = ({ fontKey }: TextRun) => model.fonts.get(fontKey)?.hasToUnicode;
  const kin = runs.filter(run => names.has(nameOf(run)) && tells(run));
  if (new Set([...unknown, ...kin].map(({ fontKey }) => fontKey)).size <= names.size) return;

  const owners = new Map([...unknown, ...kin].flatMap(run => run.glyphs.map(glyph => [glyph, run] as const)));
  const shapes = new Map<string, Shape | undefined>();
  const told = new Map<string, KnownShape[]>();
  const untold: { glyph: Glyph; run: TextRun; shape: Shape }[] = [];
  visitDrawnGlyphs(pdf, model, [...owners.keys()], (glyph, font, gid) => {
    const run = owners.get(glyph)!;
    const key = `${run.fontKey} ${gid}`;
    const isNew = !shapes.has(key);
    if (isNew) shapes.set(key, shapeOf(font, gid, statedSize(run)));
    const shape = shapes.get(key);
    if (!shape) return;
    if (isUnknown(glyph)) untold.push({ glyph, run, shape });
    else if (isNew && tells(run)) told.set(nameOf(run), [...(told.get(nameOf(run)) ?? []), { sign: glyph.unicode, shape }]);
  });
  for (const { glyph, run, shape } of untold) {
    const like = best(told.get(nameOf(run)) ?? [], other => -difference(shape, other.shape));
    if (like && difference(shape, like.shape) <= SAME_OUTLINE) glyph.unicode = like.sign;
  }
  retell(unknown);
}

function readByShape(pdf: PDFDocument, model: PageModel, runs: TextRun[]): void {
  const unknown = runs.filter(run => run.glyphs.some(isUnknown));
  if (!unknown.length) return;
  // Fonts with longer codes have no such places.
  const isOfTex = ({ fontKey }: TextRun) => model.fonts.get(fontKey)?.subtype !== 'Type0';
  readLigaturesInWords(runs.filter(isOfTex).flatMap(({ glyphs }) => glyphs));
  const owners = new Map(unknown.flatMap(run => run.glyphs.filter(isUnknown).map(glyph => [glyph, run] as const)));

  const inWords = glyphsInWords(runs);
  const read = new Map<string, string>();
  // Another letter may begin in the same place, as a page's number does on an unseen mark. Each code draws one glyph, wherever it stands.
  const drawn = new Map<string, Map<string, number>>();
  visitDrawnGlyphs(pdf, model, [...owners.keys()], (glyph, font, gid) => {
    const run = owners.get(glyph)!;
    const [code, key] = [`${run.fontKey} ${glyph.code}`, `${run.fontKey} ${gid}`];
    const counts = drawn.get(code) ?? new Map<string, number>();
    drawn.set(code, counts.set(key, (counts.get(key) ?? 0) + 1));
    if (read.has(key)) return;
    const shape = shapeOf(font, gid, statedSize(run));
    const sign = signOf(shape);
    read.set(key, shape && sign === UNREAD ? (inWords.has(code) ? letterOf : unitOf)(shape) : sign);
  });
  for (const [glyph, run] of owners) {
    const counts = drawn.get(`${run.fontKey} ${glyph.code}`);
    if (counts) glyph.unicode = read.get(best(counts, ([, count]) => count)![0])!;
  }
  retell(unknown);
}

/**
 * TeX's bitmap fonts read as "0:05" and "5{10" what shows as "0.05" and "5–10". Which of TeX's encodings a font has, its shapes
 * tell.
 */
function readMuteFonts(pdf: PDFDocument, model: PageModel, runs: TextRun[]): void {
  for (const key of new Set(runs.map(({ fontKey }) => fontKey))) {
    const own = runs.filter(({ fontKey }) => fontKey === key);
    const isText = isPlainText(own);
    const isSure = ({ code, unicode }: Glyph) => isText && (unicode.length > 1 || PLAIN.test(String.fromCharCode(code)));
    const glyphs = own.flatMap(run => run.glyphs);
    const shapes = new Map<number, Shape>();
    const doubtful = glyphs.filter(glyph => !isSure(glyph));
    visitDrawnGlyphs(pdf, model, doubtful, ({ code }, font, gid) => {
      if (gid !== code || shapes.has(code)) return;
      const shape = shapeOf(font, gid, statedSize(own[0]!));
      if (shape) shapes.set(code, shape);
    });

    const read = readingOf(shapes, isText ? TEXT_ENCODINGS : TEX_ENCODINGS);
    for (const { code, unicode } of glyphs) if (isText && unicode.length > 1) read.set(code, unicode);
    for (const glyph of glyphs) glyph.unicode = read.get(glyph.code) ?? glyph.unicode;
    retell(own);
  }
}

/**
 * By the encoding whose signs are most like the shapes. What is like none of its signs, or much more like another, stays out.
 * Of a font that shows only a bar or a prime, the true size cannot be told: there the shapes count without it.
 */
function readingOf(shapes: Map<number, Shape>, encodings: typeof TEX_ENCODINGS): Map<number, string> {
  const sized = nearestReading(shapes, encodings);
  const isLost = sized.size === 0 && shapes.size <= FEW_SIGNS && encodings === TEX_ENCODINGS;
  return isLost
    ? nearestReading(new Map(Array.from(shapes, ([code, shape]) => [code, ofOneHeight(shape)])), encodings, ofOneHeight)
    : sized;
}

function nearestReading(
  shapes: Map<number, Shape>,
  encodings: typeof TEX_ENCODINGS,
  asCompared = (shape: Shape) => shape,
): Map<number, string> {
  const readings = encodings.map(encoding =>
    Array.from(shapes, ([code, shape]) => {
      const sign = encoding.get(code) ?? String.fromCharCode(code);
      return { code, sign, unlikeness: Math.min(unlikeness(shape, sign, asCompared), 1) };
    }),
  );
  const nearest = best(readings, signs => -sum(signs.map(sign => sign.unlikeness)))!;
  const isLike = ({ code, unlikeness: own }: (typeof nearest)[number]) =>
    own <= MOST_UNLIKE && [...SIGNS].every(sign => own <= unlikeness(shapes.get(code)!, sign, asCompared) + MOST_DIFFERENT);
  return new Map(nearest.filter(isLike).map(({ code, sign }) => [code, sign]));
}

const ofOneHeight = ({ width, height, cells }: Shape): Shape => ({ width: width / height, height: 1, bottom: 0, cells });

/** From the same sign in the built-in font that has the most alike. */
function unlikeness(shape: Shape, sign: string, asCompared: (shape: Shape) => Shape): number {
  const shown = sign === STROKE ? '/' : sign;
  if (!shapesOf.has(shown))
    shapesOf.set(
      shown,
      [...FAMILIES, 'Times-Italic'].flatMap(family => shapesIn(family, shown)),
    );
  return Math.min(...shapesOf.get(shown)!.map(other => difference(shape, asCompared(other.shape))));
}

/** TeX draws the stroke of "≠" first, and by itself. */
function strikeSigns(runs: TextRun[]): void {
  if (!runs.some(({ text }) => text.includes(STROKE))) return;
  const glyphs = runs.flatMap(run => run.glyphs.map(glyph => ({ glyph, run })));
  for (const [index, { glyph: stroke, run }] of glyphs.entries()) {
    const next = glyphs[index + 1];
    const struck = stroke.unicode === STROKE && next ? (next.glyph.unicode + STROKE).normalize('NFC') : '';
    if ([...struck].length !== 1) continue;
    [stroke.unicode, next!.glyph.unicode] = ['', struck];
    retell([run, next!.run]);
  }
}

/** TeX's fonts have them in places of their own. A word may be drawn in several runs, which follow each other. */
function readLigaturesInWords(glyphs: Glyph[]): void {
  const texts = glyphs.map(({ unicode, code }) =>
    unicode && isUnknown({ unicode }) && code < 32 ? String.fromCharCode(code) : unicode,
  );
  withLigatures(texts).forEach((text, index) => {
    if (text !== texts[index]) glyphs[index]!.unicode = text;
  });
}

/** The fonts and codes of those that stand between two small letters at least once, as "i" in "lime". */
function glyphsInWords(runs: TextRun[]): Set<string> {
  const all = runs.flatMap(({ fontKey, glyphs }) => glyphs.map(({ unicode, code }) => ({ unicode, key: `${fontKey} ${code}` })));
  const isLetter = (at: number) => /^\p{Ll}/u.test(all[at]?.unicode ?? '');
  return new Set(all.flatMap(({ key, ...glyph }, at) => (isUnknown(glyph) && isLetter(at - 1) && isLetter(at + 1) ? key : [])));
}

/** Round letters with a bar across, as θ has one. By all else it is nearer to a zero. */
const isBarred = ({ cells }: Shape) =>
  [4, 5, 6, 7].some(row => cells.slice(row * CELLS + 2, (row + 1) * CELLS - 2).every(cell => cell > HALF_INKED));
const likelyFor = (shape: Shape, shapes: KnownShape[]) =>
  isBarred(shape) ? shapes.filter(({ sign }) => !'0Oo'.includes(sign)) : shapes;

function byLikeness(shape: Shape, shapes: KnownShape[]) {
  return likelyFor(shape, shapes)
    .map(({ sign, shape: other }) => ({ sign, unlikeness: difference(shape, other) }))
    .sort((a, b) => a.unlikeness - b.unlikeness);
}

const accentedShapes = () => (accented ??= FAMILIES.flatMap(family => shapesIn(family, ACCENTED)));

function unitOf(shape: Shape): string {
  units ??= [
    ...FAMILIES.flatMap(family => shapesIn(family, UNITS)),
    ...shapesIn('Times-Roman', '°').map(({ sign, shape: own }) => ({ sign, shape: { ...own, ...RING } })),
  ];
  const nearest = byLikeness(shape, [...units, ...known!, ...accentedShapes()]);
  const [{ sign, unlikeness: least }] = nearest as [(typeof nearest)[number]];
  const next = nearest.find(other => other.sign.normalize('NFKC') !== sign.normalize('NFKC'))!;
  const isSure = least <= LIKE_UNIT && next.unlikeness - least >= LESS_LIKE;
  return isSure ? ([...UNITS].find(unit => unit.normalize('NFKC') === sign.normalize('NFKC')) ?? UNREAD) : UNREAD;
}

function letterOf(shape: Shape): string {
  const nearest = byLikeness(shape, [...known!, ...accentedShapes()]);
  const [{ sign, unlikeness: least }] = nearest as [(typeof nearest)[number]];
  const next = nearest.find(other => other.sign !== sign)!;
  return /[a-z]/.test(sign) && least <= LIKE_LETTER && next.unlikeness - least >= LESS_ALIKE ? sign : UNREAD;
}

/** Empty for what leaves no ink. */
function signOf(shape: Shape | undefined): string {
  if (!shape) return '';
  known ??= FAMILIES.flatMap(family => shapesIn(family, SIGNS + OTHERS));
  const nearest = best(likelyFor(shape, known), ({ shape: other }) => -difference(shape, other))!;
  const most = SIGNS.includes(nearest.sign) ? MOST_DIFFERENT : SAME_LETTER;
  return difference(shape, nearest.shape) <= most ? nearest.sign : UNREAD;
}
