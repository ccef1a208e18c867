// Where blanks stand between the letters of a line, and what is one line, judged by what is seen: many programs draw no
// blanks, others move every letter away from the next one.
import { isVirama, WITH_SIGNS_AROUND } from './indic';
import type { GapBefore, PlacedLetter } from './placedLetters';

/** All are shares of the letters' size. */
const SAME_BASELINE = 0.2;
const WIDEST_GAP = 0.8;
/** In narrow columns, where few words fill a line. */
const WIDEST_STRETCHED = 3;
const DEEPEST_OVERLAP = 0.5;
/** By so much a blank is wider than the gaps within words. The tightest lines of TeX leave no more. */
const WIDER = 0.095;
/** In a line that draws its blanks. Small letters on a map stand up to 0.1 from where they belong. */
const WIDER_BESIDE_DRAWN = 0.15;
/** Narrower ones come from the shapes of the letters. */
const SPACED_OUT = 0.03;
/** No program sets its own blanks closer, but headings are often spaced out by less. */
const NARROWEST_BLANK = 0.2;
const NO_WIDTH = 0.01;
/** By how much the steps from box to box differ, and how many of them are alike. Between other words they aren't. */
const [UNEVEN, MOSTLY] = [0.05, 0.7];
/** Fewer gaps don't tell what is usual. */
const FEW_GAPS = 4;

/** Whether a piece that begins with `after` goes on with the line that ends with `before`, or may do so if that `isStretched`. */
export function continuesLine(before: PlacedLetter, after: PlacedLetter, isStretched = false): boolean {
  const size = Math.max(before.size, after.size);
  const gap = after.start - before.end;
  const widest = isStretched ? WIDEST_STRETCHED : WIDEST_GAP;
  return sharesBaseline(before, after) && gap > -DEEPEST_OVERLAP * size && gap < widest * size;
}

export function sharesBaseline(a: PlacedLetter, b: PlacedLetter): boolean {
  return Math.abs(b.baseline - a.baseline) < SAME_BASELINE * Math.max(a.size, b.size);
}

/** Chinese and Japanese, with their punctuation. */
const WITHOUT_BLANKS = /[\p{scx=Han}\p{scx=Hiragana}\p{scx=Katakana}\uff01-\uffee]/u;
const HANGUL = /\p{Script=Hangul}/u;
const ARABIC = /\p{Script=Arabic}/u;
/** East Asian letters, boxes and ticks. Between two of these no room is left but where a line is stretched, or a blank typed. */
const FILLS_SQUARE = /^[\p{sc=Han}\p{sc=Hiragana}\p{sc=Katakana}\p{sc=Hangul}\p{So}ー√]/u;
/** Digits, other letters and punctuation are set off by a third, and more in a stretched line. A typed blank is as wide as half a letter. */
const WIDEST_SET_OFF = 0.45;
/** Indic letters and their kin leave less beside them. */
const WIDEST_WITH_SIGNS = 0.5;
/** Where a file states what a syllable reads as, all of its letters may stand on the first of its glyphs. */
const WIDEST_SYLLABLE = 1.2;
/** Arabic ones aren't all joined to the next: a final yeh may stand so far from its word. */
const WIDEST_ARABIC = 0.15;
/** Office programs set digits off from Korean letters by a fifth or a quarter. */
const SET_OFF = 0.26;

interface Gap {
  /** The letter behind it. */
  at: number;
  width: number;
}

/** For each letter of one line, in the order in which they stand. Beside a blank that is drawn stands no other. */
export function gapsBefore(letters: readonly PlacedLetter[]): GapBefore[] {
  const found = letters.map((): GapBefore => 'none');
  const drawsBlanks = letters.some(isBlank);
  const words = withoutSpread(gapsBetweenBlanks(letters), letters, drawsBlanks);
  const all = words.flat();
  // Most lines are such, and need no more looking at.
  if (drawsBlanks && all.every(({ width }) => width <= WIDER_BESIDE_DRAWN)) return found;
  const withoutLeaders = (gaps: Gap[]) => gaps.filter(({ at }) => !isOfLeader(letters, at));
  const counted = withoutLeaders(all);
  const usualOfLine = usualGap(counted);
  if (!drawsBlanks && all.every(({ width }) => width < usualOfLine + WIDER)) {
    // They may be words, as in "a b c", or the letters of one that is spaced out.
    if (usualOfLine > NARROWEST_BLANK) for (const { at } of all) found[at] = 'doubtful';
    return found;
  }
  const wider = drawsBlanks ? WIDER_BESIDE_DRAWN : WIDER;
  for (const gaps of words) {
    if (gaps.every(({ width }) => width <= wider)) continue;
    const own = withoutLeaders(gaps);
    const usual = own.length >= FEW_GAPS ? usualGap(own) : counted.length >= FEW_GAPS ? usualOfLine : 0;
    for (const { at, width } of gaps) {
      const least = isOfLeader(letters, at) ? NARROWEST_BLANK : usual > SPACED_OUT ? usual : 0;
      if (width > least + wider) found[at] = 'blank';
    }
  }
  const isBetweenWords = (at: number) =>
    found[at] !== 'none' || [letters[at - 1], letters[at]].some(letter => !letter || isBlank(letter));
  const standsAlone = (at: number) => isBetweenWords(at) && isBetweenWords(at + 1);
  const pitches = [pitchKeeper(letters, ({ start }) => start), pitchKeeper(letters, ({ start, end }) => (start + end) / 2)];
  const isDoubtful = (at: number) =>
    (standsAlone(at - 1) && standsAlone(at)) ||
    areOfTwoKinds(HANGUL, letters[at - 1]!.text, letters[at]!.text) ||
    pitches.some(keeps => keeps(at));
  return found.map((gap, at) => (gap === 'blank' && isDoubtful(at) ? 'doubtful' : gap));
}

/** Dots that lead to a page number stand as far apart as words, and may be most of the line. */
const isOfLeader = (letters: readonly PlacedLetter[], at: number) => letters[at - 1]!.text === '.' && letters[at]!.text === '.';

const areOfTwoKinds = (script: RegExp, before: string, after: string) => script.test(before) !== script.test(after);

/** Whether room of this width is left by the shapes of Indic letters and their kin, in a line that draws its blanks. */
const isBesideSigns = (before: string, after: string, width: number) =>
  [before, after].some(text => WITH_SIGNS_AROUND.test(text)) && (width < WIDEST_WITH_SIGNS || isVirama(before));

/** Whether room of this width, as a share of the letters' size, is left between digits and East Asian letters where no blank is. */
export function isSetOff(before: string, after: string, width: number): boolean {
  if (areOfTwoKinds(HANGUL, before, after)) return width < SET_OFF;
  return areOfTwoKinds(WITHOUT_BLANKS, before, after) && width < widestSpread(before, after);
}

const widestSpread = (before: string, after: string) =>
  FILLS_SQUARE.test(before) && FILLS_SQUARE.test(after) ? NARROWEST_BLANK : WIDEST_SET_OFF;

/**
 * Closes the gaps that are no blanks, whatever else is on the line: lines of Chinese and Japanese are stretched between their
 * letters, digits are set off from them and from Korean ones, and the shapes of Indic letters leave room beside them.
 */
function withoutSpread(words: Gap[][], letters: readonly PlacedLetter[], drawsBlanks: boolean): Gap[][] {
  const isBeside = (script: RegExp, at: number) => script.test(letters[at - 1]!.text) || script.test(letters[at]!.text);
  if (
    !letters.some(
      ({ text }) => WITHOUT_BLANKS.test(text) || HANGUL.test(text) || WITH_SIGNS_AROUND.test(text) || ARABIC.test(text),
    )
  )
    return words;
  const between = words.flat().filter(({ at }) => [at - 1, at].every(place => WITHOUT_BLANKS.test(letters[place]!.text)));
  const stretched = between.length < FEW_GAPS ? 0 : Math.max(usualGap(between), 0);
  const isSpread = ({ at, width }: Gap) => {
    const [before, after] = [letters[at - 1]!.text, letters[at]!.text];
    if (isBeside(WITHOUT_BLANKS, at)) return width < stretched + widestSpread(before, after);
    if (isSetOff(before, after, width)) return true;
    if (drawsBlanks && isBesideSigns(before, after, width)) return true;
    if (drawsBlanks && isStated(letters[at - 1]!) && WITH_SIGNS_AROUND.test(after)) return width < WIDEST_SYLLABLE;
    return width < WIDEST_ARABIC && isBeside(ARABIC, at);
  };
  return words.map(gaps => gaps.map(gap => (isSpread(gap) ? { ...gap, width: 0 } : gap)));
}

const isStated = ({ text, start, end, size }: PlacedLetter) => WITH_SIGNS_AROUND.test(text) && end - start < NO_WIDTH * size;

/** In the boxes of a form each letter stands at the start or in the middle of its own, and beside an "i" there is room for a blank. */
function pitchKeeper(letters: readonly PlacedLetter[], placeOf: (letter: PlacedLetter) => number): (at: number) => boolean {
  const steps = letters.map((letter, at) => {
    const last = letters[at - 1];
    return !last || isBlank(last) || isBlank(letter) || isOfLeader(letters, at)
      ? NaN
      : (placeOf(letter) - placeOf(last)) / letter.size;
  });
  const known = steps.filter(step => !isNaN(step)).sort((a, b) => a - b);
  const usual = known[known.length >> 1] ?? 0;
  const keeps = (at: number) => Math.abs(steps[at]! - usual) < UNEVEN;
  const kept = known.filter(step => Math.abs(step - usual) < UNEVEN);
  return known.length >= FEW_GAPS && kept.length >= MOSTLY * known.length ? keeps : () => false;
}

const isBlank = ({ text }: PlacedLetter) => !text.trim();

/** Not the middle one: where half of a line's letters stand apart, the others are words. */
const usualGap = (gaps: Gap[]) => gaps.map(({ width }) => width).sort((a, b) => a - b)[(gaps.length - 1) >> 2] ?? 0;

/** Accents and the further letters of a ligature have no width, and stand at the end of their glyph. */
function gapsBetweenBlanks(letters: readonly PlacedLetter[]): Gap[][] {
  const words: Gap[][] = [[]];
  let last: PlacedLetter | undefined;
  letters.forEach((letter, at) => {
    if (isBlank(letter)) {
      words.push([]);
      last = undefined;
    } else if (letter.end - letter.start > NO_WIDTH * letter.size) {
      if (last) words.at(-1)!.push({ at, width: (letter.start - last.end) / Math.max(last.size, letter.size) });
      // In Indic scripts a vowel may stand before the letter that it follows.
      if (!last || letter.end > last.end) last = letter;
    } else if (last && letter.start > last.end) last = { ...last, end: letter.start };
  });
  return words;
}
