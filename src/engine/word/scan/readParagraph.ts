// Turns a detected paragraph into lines of runs, in the look that Word will give them.
import { BEGINS_SENTENCE } from '../../paragraphs/sentences';
import { isAccent } from '../../../mupdf/text/letters/accents';
import { THAI_RING } from '../../../shared/text/indic';
import { hasSimulatedItalic } from '../../../shared/text/ownBoxes';
import { IDEOGRAPH } from '../../../shared/text/softEnds';
import { isSetOff } from '../../../shared/text/wordGaps';
import type { Box, Colour, Draft, LinePart, WordLine, WordParagraph, WordRun } from '../../../shared/word/pageLayout';
import { boxAround, holds, holdsCentre, middleX } from '../../base/boxes';
import { BLACK, colourGap } from '../../base/colours';
import { point, transformRect, type Matrix } from '../../base/geometry';
import { stretches } from '../../base/groups';
import { largest, smallest } from '../../base/numbers';
import { RIGHT_TO_LEFT } from '../../base/scripts';
import type { PageModel, TextRun } from '../../content/model';
import { UNREAD } from '../../letters/unknownSigns';
import { isMarkText, MARK_SIZE } from '../../paragraphs/rows';
import { fontStyle, INVISIBLE_MODE, USUAL_LEADING, type PageLine, type PageParagraph } from '../../paragraphs/runs';
import { runsBetween } from '../layout/paragraphs/runCuts';
import { hasInk, hasLetters, LETTER_OR_DIGIT, lineText, runsOf, withSpaceBehind } from '../measures/texts';
import { OUTLINE_MODES } from './shownText';
import { hasSmallCaps, wordFont } from './wordFonts';

export interface TextSetting {
  fonts: PageModel['fonts'];
  userToLayout: Matrix;
  /** The page's own box. */
  visible: Box;
}

/** A stretch of one source run, as far as it lies on the page. */
type Placed = Draft<Pick<WordRun, 'text' | 'x0' | 'x1' | 'xs'>>;

const UNUSABLE = /[\0-\x08\x0b-\x1f\x7f\ufffd]/;
export const FILL_AND_STROKE_MODE = 2;
/** The next question of a form begins a line of its own, though the room for the answer before it fills its line. */
const TO_WRITE_ON = /_{4}\s*$/;
/** As the "LOAD" of a resistance: what is lowered may be a word. */
const INDEX = /^[\p{L}\p{N}]+$/u;
/** What TeX raises for a degree sign, and its primes. As letters of their own these stand high. */
const [RING, HIGH_SIGN] = [/[◦∘]/, /^([◦∘]|′+)$/];
/** In text sizes: a mark touches its word, and smaller words beside a title don't. */
const CLOSE = 0.1;
/** In text sizes: letters that stand less above or below their line are only set unevenly. */
const LEAST_RISE = 0.1;
/** In text sizes: between letters of two looks, so wide a gap parts two words though no space is drawn. */
const UNDRAWN_SPACE = 0.2;
/** Chinese and Japanese letters are often spread, and their blank is as wide as they are. */
export const UNDRAWN_IDEOGRAPHIC_SPACE = 0.8;
/** In text sizes: what begins further back in another word is the next cell's, into which that reaches. */
const DEEPEST_OVERLAP = 1;
const isSeenWord = ({ text, renderMode }: TextRun) => renderMode !== INVISIBLE_MODE && /[\p{L}\p{N}]{2}/u.test(text);

/** `soft` tells for each line but the last whether its end is. */
export function readParagraph(
  detected: PageParagraph,
  soft: readonly boolean[],
  setting: TextSetting,
  id: number,
): WordParagraph | undefined {
  const lines = detected.lines
    .map((line, index, all): WordLine => {
      const isSoft = soft[index] && !(TO_WRITE_ON.test(line.text) && BEGINS_SENTENCE.test(all[index + 1]?.text ?? ''));
      const read = readLine(line, setting);
      // A line at an angle doesn't end at the sides of its words.
      return { ...read, ...(detected.turned && { bbox: line.layoutBBox }), ...(isSoft && { softEnd: true }) };
    })
    .filter(line => line.runs.some(hasInk));
  if (!lines.length) return undefined;

  const { size, fontKey = '' } = detected.dominantStyle;
  const bbox = boxAround(lines);
  return {
    type: 'paragraph',
    id,
    bbox,
    lines,
    rtl: detected.direction === 'rtl',
    align: detected.alignment,
    leading: detected.leading > 0 ? detected.leading : USUAL_LEADING * size,
    size,
    ...wordFont(setting.fonts.get(fontKey)),
    bold: runsOf({ lines }).every(run => run.bold || !hasLetters(run)),
    ...(detected.invisible && { invisible: true }),
    ...(detected.numberStop && { numberStop: detected.numberStop + detected.layoutBBox[0] - bbox[0] }),
    ...(detected.turned && { turned: true }),
  };
}

function readLine(detected: PageLine, setting: TextSetting): WordLine {
  const { rises = {}, pieces, layoutBaseline: baseline } = detected;
  const rtl = detected.direction === 'rtl';
  const sources = new Map(detected.runs.map(run => [run.id, withItsSpan(run, detected.runs)]));
  const unraised = detected.runs.filter(run => !(run.id in rises));
  const mainSize = largest((unraised.length ? unraised : detected.runs).map(run => run.userSize));
  const texts = cleanPieces(pieces.map(piece => piece.text));

  const owns = rtl ? pieces.map(({ runId }) => sources.get(runId)!) : partsOfRuns(pieces, sources);
  const places = pieces.map(({ text }, index) => {
    // A tab or a line feed among the glyphs is drawn as a space, and no wider.
    const read = texts[index]!.replace(/[\t\n]/g, ' ').replace(/[\ufb00-\ufb06]/g, joined => joined.normalize('NFKC'));
    return place(read, owns[index]!, !RIGHT_TO_LEFT.test(read) && !rtl && texts[index] === text, setting);
  });
  if (!rtl && pieces.some(({ text }) => RIGHT_TO_LEFT.test(text))) putFromTheLeft(places.filter(placed => placed !== undefined));

  const baselineOf = (source: TextRun) => point(source.glyphs[0]!.origin, setting.userToLayout)[1];
  /**
   * Most subscripts stand so close to their line that the detection doesn't count them as marks. They are measured from their
   * word: in a line of powers, most letters are exponents, and the line's baseline is theirs.
   */
  function slightRise(source: TextRun, { text, x0 }: Placed, word = before): number {
    if (source.userSize > MARK_SIZE * mainSize || !word || x0 - word.x1 > CLOSE * mainSize) return 0;
    const rise = (word.level ? baselineOf(word.level) : baseline) - baselineOf(source);
    return isMarkText(text.trim()) || (rise < 0 && INDEX.test(text.trim())) ? rise : 0;
  }

  const isTitle = isSpacedOut(texts);
  const runs: WordRun[] = [];
  const parts: LinePart[] = [];
  /** `level` is the last word that is neither raised nor lowered. TeX's tall brackets hang from their own baseline. */
  let before: { source: TextRun; x1: number; rise: number; level?: TextRun } | undefined;
  let isCut = false;
  for (const [index, piece] of pieces.entries()) {
    const source = sources.get(piece.runId)!;
    isCut ||= !holds(setting.visible, transformRect(source.bbox, setting.userToLayout));
    const placed = places[index];
    if (!placed?.text) continue;

    const rise = rises[source.id] ?? slightRise(source, placed);
    const isHighSign = rise > 0 && HIGH_SIGN.test(placed.text.trim());
    const script = Math.abs(rise) > LEAST_RISE * source.userSize && !isHighSign ? (rise > 0 ? 'super' : 'sub') : undefined;
    const isOnScript = before?.rise && source.userSize <= MARK_SIZE * before.source.userSize;
    if (isHighSign) placed.text = placed.text.replace(RING, '°');
    else if (isOnScript) placed.text = rise > before!.rise ? raisedDigits(placed.text) : loweredDigits(placed.text);
    const run: WordRun = {
      ...placed,
      ...lookOf(source, setting.fonts),
      // Word makes a raised or lowered mark small itself, and a degree sign is one already.
      ...((script || isHighSign) && { script, size: mainSize }),
      rtl: RIGHT_TO_LEFT.test(placed.text) || (rtl && !LETTER_OR_DIGIT.test(placed.text)),
    };
    if (!rtl && before && before.source !== source) {
      const gap = (run.x0 - before.x1) / Math.min(source.userSize, before.source.userSize);
      const { text } = runs.at(-1)!;
      const [end, start] = [text.slice(-1), run.text.slice(0, 1)];
      const least = IDEOGRAPH.test(end) && IDEOGRAPH.test(start) ? UNDRAWN_IDEOGRAPHIC_SPACE : UNDRAWN_SPACE;
      const isOverlaid = gap < -DEEPEST_OVERLAP && [before.source, source].every(isSeenWord);
      const isSpace = isOverlaid || (gap > least && !isSetOff(end, start, gap));
      if (isSpace && !isTitle && !/\s$/.test(text) && !/^[\s\p{M}]/u.test(run.text)) runs.push(withSpaceBehind(runs.pop()!));
    }
    parts.push({ text: run.text, z: source.z, x0: run.x0, x1: run.x1 });
    append(runs, run, rtl || before?.source === source);
    before = {
      source,
      x1: run.x1,
      rise: script ? rise : 0,
      level: !script && LETTER_OR_DIGIT.test(run.text) ? source : before?.level,
    };
  }

  if (!rtl) putLoweredFirst(runs);
  const [left, top, right, bottom] = detected.layoutBBox;
  const [x0, x1] = isCut ? [smallest(runs.map(run => run.x0)), largest(runs.map(run => run.x1))] : [left, right];
  const blanks = rtl ? [] : detected.runs.flatMap(({ glyphs }) => glyphs.filter(({ unicode }) => !unicode.trim()));
  const drawn = {
    z: largest(detected.runs.map(run => run.z)),
    blanks: blanks.map(({ bbox }) => middleX(transformRect(bbox, setting.userToLayout))),
  };
  const line: WordLine = { bbox: [x0, top, x1, bottom], baseline, runs, rtl, drawn, ...(parts.length > 1 && { parts }) };
  return rtl ? line : withoutOuterSpaces(line);
}

/** Each of its letters is drawn by itself, with blanks between the words: these alone part them. */
function isSpacedOut(pieces: string[]): boolean {
  const inked = pieces.filter(text => text.trim());
  const letters = inked.filter(text => /^\s*\p{L}\s*$/u.test(text));
  return pieces.some(text => !text.trim()) && letters.length > inked.length / 2;
}

/** Marks that stand above each other, as in SO₄²⁻: by their left edges they would read "2 4 −". Changes the list. */
function putLoweredFirst(runs: WordRun[]): void {
  const isScript = ({ script, text }: WordRun) => script !== undefined && !/\s$/.test(text);
  for (const marks of stretches(runs, (run, [first]) => run.script !== undefined && isScript(first!))) {
    const [lowered, raised] = (['sub', 'super'] as const).map(side => marks.filter(({ script }) => script === side));
    if (!lowered!.length || !raised!.length || raised![0]!.x0 >= lowered!.at(-1)!.x1) continue;
    const from = runs.indexOf(marks[0]!);
    const ordered = [...lowered!, ...raised!];
    const [x0, x1] = [smallest(marks.map(run => run.x0)), largest(marks.map(run => run.x1))];
    const step = (x1 - x0) / marks.length;
    runs.splice(
      from,
      marks.length,
      ...ordered.map((run, index) => ({ ...run, x0: x0 + index * step, x1: x0 + (index + 1) * step, xs: undefined })),
    );
  }
}

/** Word has no raised marks on raised marks, and "x2" would be another exponent than "x²". */
const digitsAs = (signs: string) => (text: string) => text.replace(/\d/g, digit => signs[Number(digit)]!);
const raisedDigits = digitsAs('⁰¹²³⁴⁵⁶⁷⁸⁹');
const loweredDigits = digitsAs('₀₁₂₃₄₅₆₇₈₉');

/** For each piece the run that draws it, with no more than its own letters: a table's row may go on behind another run in its gap. */
function partsOfRuns(pieces: PageLine['pieces'], sources: ReadonlyMap<string, TextRun>): TextRun[] {
  const next = new Map<string, number>();
  return pieces.map(({ text, runId }) => {
    const run = sources.get(runId)!;
    const own = text.replace(/\s/g, '');
    const isAlone = pieces.filter(piece => piece.runId === runId).length === 1;
    // Its first letters may only strike those of another run once more.
    const ink = run.text.replace(/\s/g, '');
    if (isAlone && (!own || ink === own || !ink.endsWith(own))) return run;
    const from = isAlone ? run.glyphs.findIndex((_, at) => inkOf(run.glyphs.slice(at)) === own) : (next.get(runId) ?? 0);
    if (from < 0) return run;
    let [to, read] = [from, ''];
    while (read.length < own.length && to < run.glyphs.length) read += run.glyphs[to++]!.unicode.trim();
    next.set(runId, to);
    const glyphs = run.glyphs.slice(from, to);
    const inked = glyphs.filter(({ unicode }) => unicode.trim());
    return read === own && inked.length ? { ...run, glyphs, bbox: boxAround(inked) } : run;
  });
}

const inkOf = (glyphs: TextRun['glyphs']) => glyphs.map(({ unicode }) => unicode.trim()).join('');

/** Letters that a file tells together are read with the first run that draws them, and reach as far as the last. */
function withItsSpan(run: TextRun, runs: readonly TextRun[]): TextRun {
  const drawn = run.actualTextSpan ? runs.filter(({ actualTextSpan }) => actualTextSpan === run.actualTextSpan) : [];
  return drawn.length > 1 ? { ...run, bbox: boxAround(drawn) } : run;
}

/**
 * Hebrew or Arabic words in a Latin line are read from the right, while the layout looks for gaps from the left. They change
 * places among themselves: Word sets them by their text.
 */
function putFromTheLeft(places: Placed[]): void {
  const seen = places.toSorted((a, b) => a.x0 - b.x0);
  const gaps = seen.map(({ x1 }, index) => (seen[index + 1]?.x0 ?? x1) - x1);
  const rank = new Map(seen.map((placed, index) => [placed, index]));
  let [from, reach] = [0, 0];
  places.forEach((placed, index) => {
    reach = Math.max(reach, rank.get(placed)!);
    if (reach > index) return;
    let x = seen[from]!.x0;
    for (; from <= index; from++) {
      const own = places[from]!;
      const shift = x - own.x0;
      x = own.x1 + shift + gaps[from]!;
      Object.assign(own, { x0: own.x0 + shift, x1: own.x1 + shift, xs: own.xs?.map(at => at + shift) });
    }
  });
}

/** Indents put a line in its place. Spaces before it would move it once more, and those behind it reach into a gutter. */
function withoutOuterSpaces(line: WordLine): WordLine {
  const text = lineText(line);
  const [from, to] = [text.search(/\S/), text.trimEnd().length];
  if (from < 0 || to - from === text.length) return line;
  const runs = runsBetween(line, from, to);
  const [first, last] = [runs[0]!, runs.at(-1)!];
  const inked = line.runs.findLast(hasInk)!;
  const [letter, space] = inked.xs?.slice(inked.text.trimEnd().length - 1) ?? [];
  // A page number may have its space drawn upon its figures.
  const end = space !== undefined && space > letter! ? space : inked.x1;
  const trimmed = { ...last, x1: end };
  // Korean lines may break inside a word, so only this space tells that one has ended.
  const whole = /\p{Script=Hangul}\s+$/u.test(text) ? withSpaceBehind(trimmed) : trimmed;
  const [left, top, right, bottom] = line.bbox;
  const bbox: Box = [from > 0 ? Math.max(left, first.x0) : left, top, to < text.length ? end : right, bottom];
  return { ...line, runs: runs.with(-1, whole), bbox };
}

/** Letters that pair up with their glyphs are kept or dropped one by one; other text goes by its centre. */
function place(text: string, source: TextRun, mayPair: boolean, { userToLayout, visible }: TextSetting): Placed | undefined {
  const box = transformRect(source.bbox, userToLayout);
  const letters = mayPair ? letterBoxes(text, source, userToLayout) : undefined;
  if (holds(visible, box)) return { text, x0: box[0], x1: box[2], ...(letters && { xs: letters.map(({ bbox }) => bbox[0]) }) };
  if (!letters) return holdsCentre(visible, box) ? { text, x0: box[0], x1: box[2] } : undefined;

  const kept = letters.filter(({ bbox }) => holdsCentre(visible, bbox));
  if (!kept.length) return undefined;
  const [x0, , x1] = boxAround(kept);
  return { text: kept.map(({ letter }) => letter).join(''), x0, x1, xs: kept.map(({ bbox }) => bbox[0]) };
}

/** A box for each UTF-16 unit. The letters of a ligature share its width, and a gap read as a space has none. */
function letterBoxes(text: string, { glyphs }: TextRun, userToLayout: Matrix): { letter: string; bbox: Box }[] | undefined {
  if (/[\ud800-\udfff]/.test(text)) return undefined;
  // Older files draw an accent as a glyph of its own, and Word the ring of a Thai ำ.
  const isOver = (sign: string) => isAccent(sign) || sign === THAI_RING;
  const ofLetters = glyphs.filter(({ unicode }) => !isOver(unicode) || text.includes(unicode));
  const drawn = ofLetters.flatMap(({ unicode, bbox }) => {
    const [x0, y0, x1, y1] = transformRect(bbox, userToLayout);
    const letters = /[\ufb00-\ufb06]/.test(unicode) && !text.includes(unicode) ? unicode.normalize('NFKC') : unicode;
    const at = (index: number) => x0 + ((x1 - x0) * index) / letters.length;
    return [...letters].map((letter, index) => ({ letter, bbox: [at(index), y0, at(index + 1), y1] as Box }));
  });
  if (!drawn.length) return undefined;

  const isSpace = (letter = '') => /\s/.test(letter);
  const paired: typeof drawn = [];
  let next = 0;
  for (const letter of text) {
    while (!isSpace(letter) && isSpace(drawn[next]?.letter)) next++;
    if (isSpace(letter) && !isSpace(drawn[next]?.letter)) {
      const [left, y0, right, y1] = (paired.at(-1) ?? drawn[0]!).bbox;
      const x = paired.length ? right : left;
      paired.push({ letter, bbox: [x, y0, x, y1] });
    } else if (drawn[next]) {
      const [left, ...edges] = drawn[next++]!.bbox;
      // Some programs draw a blank behind the gap before a table's next cell.
      const before = isSpace(letter) && paired.length ? paired.at(-1)!.bbox[2] : left;
      paired.push({ letter, bbox: [Math.min(left, before), ...edges] });
    } else return undefined;
  }
  return drawn.slice(next).every(({ letter }) => isSpace(letter)) ? paired : undefined;
}

function append(runs: Draft<WordRun>[], run: WordRun, joinsAtAnyDistance: boolean): void {
  const last = runs.at(-1);
  if (!last || !sameLook(last, run) || !(joinsAtAnyDistance || Math.abs(run.x0 - last.x1) < run.size)) {
    runs.push(run);
    return;
  }
  if (last.xs?.length === last.text.length && run.xs) last.xs = last.xs.concat(run.xs);
  else delete last.xs;
  last.text += run.text;
  last.x0 = Math.min(last.x0, run.x0);
  last.x1 = Math.max(last.x1, run.x1);
}

function sameLook(a: WordRun, b: WordRun): boolean {
  const isSameStyle =
    a.font === b.font && a.bold === b.bold && a.italic === b.italic && a.script === b.script && a.smallCaps === b.smallCaps;
  return isSameStyle && a.rtl === b.rtl && Math.abs(a.size - b.size) < 0.05 && colourGap(a.color, b.color) < 0.01;
}

function lookOf(run: TextRun, fonts: PageModel['fonts']) {
  const font = fonts.get(run.fontKey);
  const { bold, italic } = font ? fontStyle(font) : { bold: false, italic: false };
  return {
    ...wordFont(font),
    size: run.userSize,
    bold: bold || run.renderMode === FILL_AND_STROKE_MODE,
    italic: italic || hasSimulatedItalic(run),
    ...(font && hasSmallCaps(font) && { smallCaps: true as const }),
    color: colourOf(run),
  };
}

function colourOf({ renderMode, fill, stroke }: TextRun): Colour {
  if (renderMode === INVISIBLE_MODE) return BLACK;
  return OUTLINE_MODES.includes(renderMode) ? stroke : fill;
}

/**
 * Drops what is no character, unless it stands for a letter that the file doesn't tell. An Arabic letter that is doubled before such a
 * gap stands for it, and goes too.
 */
function cleanPieces(texts: string[]): string[] {
  if (!texts.some(text => UNUSABLE.test(text))) return texts;
  const kept: { letter: string; piece: number }[] = [];
  texts.forEach((text, piece) => {
    for (const letter of text) {
      const last = kept.at(-1)?.letter ?? '';
      if (!UNUSABLE.test(letter)) kept.push({ letter, piece });
      else if (last === kept.at(-2)?.letter && /\p{Script=Arabic}/u.test(last)) kept.pop();
      else if (letter === '\ufffd') kept.push({ letter: UNREAD, piece });
    }
  });
  const cleaned = texts.map(() => '');
  for (const { letter, piece } of kept) cleaned[piece] += letter;
  return cleaned;
}
