// Reads a line's text in logical order. Many programs draw no spaces and only leave gaps: those read as spaces.
import {
  bracketsLean,
  mirrored,
  readFromSight,
  sureBracketsLean,
  withOverlapsInOrder,
} from '../../mupdf/text/order/readFromSight';
import { boxTagOf } from '../../shared/text/ownBoxes';
import { HALF_SPACE, isHalfSpace } from '../../shared/text/halfSpace';
import { THAI_RING, THAI_STROKE, WITH_SIGNS_AROUND } from '../../shared/text/indic';
import type { LinePiece, TextDirection } from '../../shared/text/paragraphs';
import { accented, isAccent } from '../../mupdf/text/letters/accents';
import { IDEOGRAPH } from '../../shared/text/softEnds';
import { isSetOff } from '../../shared/text/wordGaps';
import { distance } from '../base/geometry';
import { groupBy } from '../base/groups';
import type { Glyph, TextRun } from '../content/model';
import { RIGHT_TO_LEFT } from '../base/scripts';
import { glyphSpans, letterSpacing, type PlacedRun } from './runs';

const ARABIC = /\p{Script=Arabic}/u;
const BRACKET = /[()[\]{}«»‹›]/;
const LETTER_OR_NUMBER = /[\p{L}\p{N}]/u;
const STRONG = new RegExp(`${RIGHT_TO_LEFT.source}|${LETTER_OR_NUMBER.source}`, 'u');
/** How many letters of its direction a line has for each other one. */
const CLEAR_MAJORITY = 2;
/** In text sizes. Kerning stays below it, and the tightest justified line above. */
export const WORD_GAP = 0.15;
/** The same for Nastaliq, whose letters leave room beside them, and for its lines that draw no spaces. */
const [CLIMBING_GAP, CLIMBING_GAP_ALONE] = [0.8, 0.08];
/** The same beside Indic letters and their kin, and between those of Nastaliq and a number. A table's cells stand no closer. */
const GAP_BESIDE_SIGNS = 0.25;
/** Fewer gaps don't tell what is usual. */
const FEW_GAPS = 3;
/**
 * In text sizes: the letters of a title, spaced out, with blanks between its words; and those of a program's text without any. Single
 * letters in the cells of a table stand further apart.
 */
const [LEAST_SPREAD, WIDEST_SPREAD, WIDEST_SPREAD_ALONE] = [0.08, 0.8, 0.3];
/** In text sizes: a usual space, and by how much a gap must exceed its spaces to be a tab's or a table's. */
const SPACE = 0.28;
const TAB_EXCESS = 0.75;
/** In text sizes: an accent that is drawn over the letter before it takes no room. */
const NO_WIDTH = 0.01;
/** Ghostscript may tell an em's. */
const BLANK = /^\p{Zs}$/u;
const OVERHANG = 0.4;
const SAME_EDGE = 0.05;
/** It is read after the letter before it. */
const followsLetter = (text: string) => /^[\u200c\u200d]+$/.test(text) || (WITH_SIGNS_AROUND.test(text) && /^\p{M}/u.test(text));
const isJoiner = ({ text }: Cluster) => /^[\u200c\u200d]$/.test(text);
const isMark = ({ text }: Cluster) => /^\p{M}+$/u.test(text);
const partsNothing = ({ glyphs }: Cluster) => glyphs.length > 0 && glyphs.every(({ glyph }) => glyph.partsNothing);
const isNumber = ({ text }: Cluster) => /\p{N}/u.test(text);
/** A comma takes none, though the sign of the letter before it may be drawn over it. */
const TAKES_SIGNS = /[^\s\p{P}]/u;
/** With its marks. Some fonts draw it over its lam as a glyph of its own. */
const LOOSE_ALEF = /^[اأإآ]\p{M}*$/u;
const LAM = /^ل\p{M}*$/u;
/** In text sizes: the strikes of one letter, which make it bold, lie closer to each other; the letters of "ll" don't. */
export const STRIKE_REACH = 0.1;

/** Some programs name the glyph of their spaces a tab, or a no-break space: their lines could never be broken. */
export const asRead = (text: string) => text.replace(/[\t\u00a0]/g, ' ');

function firstStrong(text: string): TextDirection {
  return RIGHT_TO_LEFT.test(STRONG.exec(text)?.[0] ?? '') ? 'rtl' : 'ltr';
}

/**
 * Where its letters leave that open, `near` tells: the direction of the text above and below. With letters of both, our own text has
 * that in which it was `written`.
 */
export function lineDirection(runs: readonly PlacedRun[], near?: () => TextDirection, written?: TextDirection): TextDirection {
  if (!runs.some(({ text }) => RIGHT_TO_LEFT.test(text))) return 'ltr';
  const share = turnedShare(runs);
  if (written && share > 0 && share < Infinity) return written;
  // Where a line begins with a name or a number, its other words tell.
  if (share > CLEAR_MAJORITY) return 'rtl';
  const strong = runs.toSorted((a, b) => b.right - a.right).filter(({ text }) => STRONG.test(text));
  const [first, last] = [strong[0], strong.at(-1)].map(run => firstStrong(run?.text ?? ''));
  // A year may begin a line of either direction.
  const isOpen = last === 'rtl' || !/\p{L}/u.test(strong[0]?.text ?? '');
  return near && first === 'ltr' && isOpen ? near() : first!;
}

/** How many of their letters are Hebrew or Arabic, for each other one. */
export function turnedShare(runs: readonly PlacedRun[]): number {
  const letters = runs.flatMap(({ text }) => text.match(/\p{L}/gu) ?? []);
  const turned = letters.filter(letter => RIGHT_TO_LEFT.test(letter)).length;
  return turned / (letters.length - turned);
}

/** A glyph with its marks, or all glyphs of a span that says how it reads. `start` and `end` lie along the line. */
export interface Cluster {
  text: string;
  run: TextRun;
  start: number;
  end: number;
  /**
   * Those that draw it, also where it is struck more than once. The first stands at its start, though a sign over it may be drawn
   * before. None for a space that is only a gap.
   */
  glyphs: DrawnGlyph[];
}

export interface DrawnGlyph {
  run: TextRun;
  glyph: Glyph;
}

/**
 * In logical order, with the gaps that read as spaces. The runs come from left to right. After `spaceAfter`, the end of an item's
 * number, stands a space however small the gap.
 */
export function clustersAsRead(runs: readonly TextRun[], direction: TextDirection, spaceAfter?: TextRun): Cluster[] {
  if (runs.every(run => run.actualTextSpan && boxTagOf(run))) return clustersOf(runs.toSorted((a, b) => a.z - b.z));
  const isTurned = runs.some(run => RIGHT_TO_LEFT.test(run.actualText ?? run.text));
  const clusters = clustersOf(isTurned ? runs : withSignsBehindLetters(runs)).filter(cluster => !partsNothing(cluster));
  if (!isTurned) return withSpaces(withSignsOnce(withGapsFilled(withSignsInPlace(clusters))), spaceAfter);
  const byEdge = withMarksJoined(withMarksBetweenLettersJoined(withHalfSpaces(clusters)))
    .sort((a, b) => b.start - a.start)
    .reverse();
  // The letters of Nastaliq reach over and under each other.
  const fromTheLeft = clusters.some(({ run }) => run.climbs)
    ? byEdge
    : withOverlapsInOrder(byEdge, cluster => ({ ...cluster, size: cluster.run.userSize }));
  const spaced = withSpaces(withLooseMarksJoined(withJoinersJoined(fromTheLeft)), direction === 'ltr' ? spaceAfter : undefined);
  return withoutLastHalfSpaces(direction === 'ltr' ? withWordsTurned(spaced) : readFromRight(spaced));
}

export const textOfPieces = (pieces: readonly LinePiece[]) => pieces.map(({ text }) => text).join('');

/** For a line that reads from left to right: see `ParagraphLine.stops`. */
export function tabStops(clusters: readonly Cluster[], text: string, left: number): Record<number, number> {
  const stops: Record<number, number> = {};
  let cursor = 0;
  let reach = clusters[0]?.start ?? 0;
  for (const { text: read, run, start, end } of clusters.filter(cluster => cluster.text.trim())) {
    const at = text.indexOf(read.trim(), cursor);
    if (at < 0) break;
    const isAfterTab = text[at - 1] === ' ' && start - reach > (TAB_EXCESS + SPACE * (at - cursor)) * run.userSize;
    if (isAfterTab) stops[at - 1] = start - left;
    cursor = at + read.trim().length;
    reach = end;
  }
  return stops;
}

/** The runs come from left to right. */
export function clustersOf(runs: readonly TextRun[]): Cluster[] {
  const clusters: Cluster[] = [];
  const bySpan = new Map<string, Cluster>();
  for (const run of runs) {
    const spacing = Math.max(0, letterSpacing(run));
    glyphSpans(run).forEach(([start, end], index) => {
      const glyph = run.glyphs[index]!;
      const text = run.actualText?.replaceAll('\t', ' ') ?? asRead(glyph.unicode);
      const cluster = { text, run, start, end: end + spacing, glyphs: [{ run, glyph }] };
      const span = bySpan.get(run.actualTextSpan ?? '');
      if (span) {
        // A vowel sign may hang over the letter beside its own.
        const isWide = (part: Cluster) => part.end - part.start > NO_WIDTH * part.run.userSize;
        const wide = [span, cluster].filter(isWide);
        const parts = wide.length ? wide : [span, cluster];
        const first = parts.reduce((a, b) => (b.start < a.start ? b : a));
        Object.assign(span, {
          start: first.start,
          end: Math.max(...parts.map(part => part.end)),
          glyphs: first === cluster ? [...cluster.glyphs, ...span.glyphs] : [...span.glyphs, ...cluster.glyphs],
        });
      } else clusters.push(cluster);
      if (run.actualTextSpan && !span) bySpan.set(run.actualTextSpan, cluster);
    });
  }
  return withHiddenBlanksJoined(withAccentsJoined(withThaiVowelsWhole(struckOnce(clusters))));
}

function withThaiVowelsWhole(clusters: Cluster[]): Cluster[] {
  return clusters.filter((ring, at) => {
    const stroke = clusters[at + 1];
    if (ring.text !== THAI_RING || stroke?.text !== THAI_STROKE) return true;
    Object.assign(stroke, { text: '\u0e33', start: ring.start, glyphs: [...ring.glyphs, ...stroke.glyphs] });
    return false;
  });
}

const isLigature = ({ text }: Cluster) => text.normalize('NFKC').length > 1;

/** Some programs draw a blank behind a ligature, or amid a word, and go back over it for the rest of the word. */
function withHiddenBlanksJoined(clusters: Cluster[]): Cluster[] {
  return clusters.filter(({ text, start, end, run, glyphs }, at) => {
    const [before, next] = [clusters[at - 1], clusters[at + 1]];
    if (!BLANK.test(text) || !before || !next) return true;
    const isInLigature = isLigature(before) && before.start < start && start < before.end - NO_WIDTH * run.userSize;
    const mayBeHalfSpace = ARABIC.test(next.text) && !next.run.climbs;
    const isOverdrawn = next.run !== run && next.text.trim() !== '' && end - start > NO_WIDTH * run.userSize && !mayBeHalfSpace;
    if (!(isInLigature || isOverdrawn) || Math.abs(next.start - before.end) > NO_WIDTH * run.userSize) return true;
    before.glyphs.push(...glyphs);
    return false;
  });
}

/** Older files draw an accent as a glyph of its own, before its letter and often in another run. */
function withAccentsJoined(clusters: Cluster[]): Cluster[] {
  const joined = new Set<Cluster>();
  clusters.forEach((accent, index) => {
    if (!isAccent(accent.text)) return;
    const middle = (accent.start + accent.end) / 2;
    // The letter may begin a long run that stands behind the accent, or end one that stands before it.
    const letter = clusters.find(
      (other, place) => place !== index && other.start < middle && middle < other.end && accented(other.text, accent.text),
    );
    if (!letter) return;
    letter.text = accented(letter.text, accent.text)!;
    letter.glyphs.push(...accent.glyphs);
    joined.add(accent);
  });
  return joined.size > 0 ? clusters.filter(cluster => !joined.has(cluster)) : clusters;
}

/** Some programs strike text twice, a little apart, to make it look bold. It reads once. */
function struckOnce(clusters: Cluster[]): Cluster[] {
  let reach = -Infinity;
  const overlaps = clusters.some(({ start, end }) => {
    const liesOnOthers = reach - start > 0.5 * (end - start) && end > start;
    reach = Math.max(reach, end);
    return liesOnOthers;
  });
  if (!overlaps) return clusters;
  const byText = new Map<string, Cluster[]>();
  const firstOf = new Map<Cluster, Cluster>();
  for (const cluster of clusters) {
    const alike = byText.get(cluster.text) ?? [];
    byText.set(cluster.text, alike);
    const first = alike.find(other => isStrikeOf(cluster, other));
    if (first) firstOf.set(cluster, first);
    else alike.push(cluster);
  }
  // Where the text of a cell reaches into the next one, a letter may meet its like by chance. Of two blanks, one is enough.
  const ofRuns = groupBy(clusters, ({ run, text }) => (text.trim() ? run : undefined));
  const firsts = new Set(firstOf.values());
  const isStruck = (letters: Cluster[]) =>
    !letters[0]!.text.trim() || 2 * letters.filter(letter => firstOf.has(letter) || firsts.has(letter)).length >= letters.length;
  const struck = new Set(ofRuns.filter(isStruck).flat());
  return clusters.filter(cluster => {
    const first = struck.has(cluster) ? firstOf.get(cluster) : undefined;
    first?.glyphs.push(...cluster.glyphs);
    return !first;
  });
}

function isStrikeOf(a: Cluster, b: Cluster): boolean {
  const [one, other] = [a.glyphs[0]!.glyph.origin, b.glyphs[0]!.glyph.origin];
  const reach = STRIKE_REACH * a.run.userSize;
  // Across the line no other letter of it stands so close.
  return a.end > a.start && Math.abs(a.start - b.start) <= reach && distance(one, other) <= 2 * reach;
}

/** Office programs draw some signs by themselves, behind their letter, but the sign may stand over the next one. */
function withSignsBehindLetters(runs: readonly TextRun[]): readonly TextRun[] {
  const standsStill = ({ glyphs }: TextRun) => glyphs.every(({ advance }) => advance === 0);
  const isLoose = (run: TextRun) => {
    const text = run.actualText ?? run.text;
    return followsLetter(text) && (/^[\p{M}\u200c\u200d]+$/u.test(text) || standsStill(run));
  };
  const marks = runs.filter(isLoose);
  if (!marks.length) return runs;
  const placed = runs.filter(run => !isLoose(run));
  for (const mark of marks.sort((a, b) => a.z - b.z)) {
    const drawnBefore = placed
      .filter(({ z }) => z < mark.z)
      .reduce<TextRun | undefined>((a, b) => (a && a.z > b.z ? a : b), undefined);
    placed.splice(drawnBefore ? placed.indexOf(drawnBefore) + 1 : 0, 0, mark);
  }
  return placed;
}

/** A font may name a sign together with the one that is drawn before it. */
function withSignsOnce(clusters: readonly Cluster[]): readonly Cluster[] {
  const isToldAgain = ({ text }: Cluster, next?: Cluster) =>
    next !== undefined && next.text.length > text.length && followsLetter(text) && next.text.startsWith(text);
  if (!clusters.some((cluster, at) => isToldAgain(cluster, clusters[at + 1]))) return clusters;
  return clusters.map((cluster, at) => (isToldAgain(cluster, clusters[at + 1]) ? { ...cluster, text: '' } : cluster));
}

/** Where another font has a line's blanks and full stops, some programs draw them all in one run, between the words of others. */
function withSignsInPlace(clusters: readonly Cluster[]): readonly Cluster[] {
  const isSign = ({ run }: Cluster) => run.glyphs.length > 1 && !LETTER_OR_NUMBER.test(run.text) && !followsLetter(run.text);
  const signs = clusters.filter(isSign);
  const words = clusters.filter(cluster => !isSign(cluster));
  const isAmongWords = (sign: Cluster, at: number) =>
    signs[at + 1]?.run === sign.run && words.some(({ start }) => sign.start < start && start < signs[at + 1]!.start);
  if (!signs.some(isAmongWords)) return clusters;
  const placed = [...words];
  for (const sign of signs) {
    const next = placed.findIndex(({ start }) => start > (sign.start + sign.end) / 2);
    placed.splice(next < 0 ? placed.length : next, 0, sign);
  }
  return placed;
}

/**
 * Where another font has some letters of a word, such as an umlaut, some programs draw them after the others. Or one run draws
 * letters at both ends of a line, and others those between them.
 */
function withGapsFilled(clusters: readonly Cluster[]): readonly Cluster[] {
  const signsOf = new Map<Cluster, Cluster[]>();
  let letter: Cluster | undefined;
  const letters = clusters.filter(cluster => {
    if (!letter || !followsLetter(cluster.text)) letter = cluster;
    else signsOf.set(letter, [...(signsOf.get(letter) ?? []), cluster]);
    return letter === cluster;
  });
  const tried = new Set<TextRun>();
  const goesBack = (cluster: Cluster, at: number, all: readonly Cluster[]) => {
    const last = all[at - 1];
    return last !== undefined && last.run !== cluster.run && cluster.start < last.start && !tried.has(cluster.run);
  };
  let placed: readonly Cluster[] = letters;
  for (let late = placed.find(goesBack); late; late = placed.find(goesBack)) {
    const { run } = late;
    tried.add(run);
    const own = placed.filter(cluster => cluster.run === run);
    const others = placed.filter(cluster => cluster.run !== run);
    const near = WORD_GAP * run.userSize;
    const isFree = ({ start, end }: Cluster) => others.every(other => other.end < start + near || other.start > end - near);
    if (!own.every(isFree)) continue;
    for (const cluster of own) {
      const next = others.findIndex(({ start }) => start > (cluster.start + cluster.end) / 2);
      others.splice(next < 0 ? others.length : next, 0, cluster);
    }
    placed = others;
  }
  return signsOf.size ? placed.flatMap(cluster => [cluster, ...(signsOf.get(cluster) ?? [])]) : placed;
}

function withSpaces(clusters: readonly Cluster[], spaceAfter?: TextRun): Cluster[] {
  const spaced: Cluster[] = [];
  const drawsBlanks = clusters.some(({ text }) => text === ' ');
  const spread = spreadOf(clusters, drawsBlanks);
  let last: Cluster | undefined;
  let reach = -Infinity;
  for (const cluster of clusters) {
    if (last && cluster.text) {
      const isApart =
        isWordGap(cluster.start - reach - spread, last, cluster, drawsBlanks) ||
        (last.run === spaceAfter && cluster.run !== spaceAfter);
      if (isApart && !/\s$/.test(last.text) && !/^\s/.test(cluster.text)) spaced.push({ ...last, text: ' ', glyphs: [] });
    }
    spaced.push(cluster);
    // Not the last end: an accent is drawn by going back over its letter.
    reach = Math.max(reach, cluster.end);
    if (cluster.text) last = cluster;
  }
  return spaced;
}

/**
 * How far letters stand apart where they are spaced out, as Thai often is to fill a line. Programs draw each by itself, so that no run
 * tells.
 */
function spreadOf(clusters: readonly Cluster[], drawsBlanks: boolean): number {
  const areIndic = clusters.some(({ text }) => WITH_SIGNS_AROUND.test(text));
  // The signs of a formula stand apart, too.
  const isCounted = (text: string) => (areIndic ? text.trim() !== '' : /\p{L}$/u.test(text));
  const gaps: number[] = [];
  let reach = NaN;
  for (const { text, start, end } of clusters) {
    const counts = isCounted(text);
    if (counts && !isNaN(reach) && !followsLetter(text)) gaps.push(start - reach);
    reach = counts ? Math.max(isNaN(reach) ? end : reach, end) : NaN;
  }
  const spread = gaps.length < FEW_GAPS ? 0 : Math.max(0, gaps.sort((a, b) => a - b)[gaps.length >> 2]!);
  const ems = spread / (clusters[0]?.run.userSize ?? 1);
  return areIndic || (ems > LEAST_SPREAD && ems < (drawsBlanks ? WIDEST_SPREAD : WIDEST_SPREAD_ALONE)) ? spread : 0;
}

function isWordGap(gap: number, before: Cluster, after: Cluster, drawsBlanks: boolean): boolean {
  if (followsLetter(after.text)) return false;
  if (before.run.climbs && after.run.climbs) {
    const least = isNumber(before) === isNumber(after) ? CLIMBING_GAP : GAP_BESIDE_SIGNS;
    return gap > (drawsBlanks ? least : CLIMBING_GAP_ALONE) * after.run.userSize;
  }
  // A Type 3 font's size says little, so the narrower of the two glyphs is a second measure.
  const narrower = Math.min(before.end - before.start, after.end - after.start);
  const size = Math.max(before.run.userSize, after.run.userSize, before.run.actualTextSpan ? 0 : narrower);
  const [end, start] = [before.text.slice(-1), after.text[0]!];
  const hasSigns = drawsBlanks && (WITH_SIGNS_AROUND.test(end) || WITH_SIGNS_AROUND.test(start));
  if (gap <= (hasSigns ? GAP_BESIDE_SIGNS : WORD_GAP) * size || (IDEOGRAPH.test(end) && IDEOGRAPH.test(start))) return false;
  return !isSetOff(end, start, gap / size);
}

/**
 * A vowel sign may lie over two letters. Drawn from the left it comes just before its own, else just behind it: that is the right
 * one of the two in any case.
 */
function withMarksBetweenLettersJoined(clusters: readonly Cluster[]): readonly Cluster[] {
  if (!clusters.some(isMark)) return clusters;
  const drawn = clusters.toSorted((a, b) => a.run.z - b.run.z);
  const marksOf = new Map<Cluster, Cluster[]>();
  drawn.forEach((mark, at) => {
    if (!isMark(mark)) return;
    const isOver = (letter?: Cluster) =>
      letter &&
      letter.start - OVERHANG * mark.run.userSize < mark.start &&
      mark.start < letter.end + NO_WIDTH * mark.run.userSize;
    const before = drawn.slice(0, at).findLast(cluster => !isMark(cluster));
    const after = drawn.slice(at).find(cluster => !isMark(cluster));
    if (!isOver(before) || !isOver(after)) return;
    if (before!.start > after!.start) marksOf.set(before!, [...(marksOf.get(before!) ?? []), mark]);
    else marksOf.set(after!, [mark, ...(marksOf.get(after!) ?? [])]);
  });
  const joined = new Set([...marksOf.values()].flat());
  return clusters.filter(cluster => !joined.has(cluster)).map(cluster => (marksOf.get(cluster) ?? []).reduce(joinedTo, cluster));
}

function withHalfSpaces(clusters: readonly Cluster[]): readonly Cluster[] {
  if (!clusters.some(({ text }) => text === ' ')) return clusters;
  const placed = clusters.map(cluster => ({ ...cluster, size: cluster.run.userSize }));
  return clusters.map((cluster, at) =>
    cluster.text === ' ' && isHalfSpace(placed[at]!, placed) ? { ...cluster, text: HALF_SPACE } : cluster,
  );
}

/** Office programs draw the blank behind a word where its last letter begins. No letter goes on with that word. */
function withoutLastHalfSpaces(clusters: Cluster[]): Cluster[] {
  const isBlank = ({ text, glyphs }: Cluster) =>
    text.endsWith(HALF_SPACE) && glyphs.some(({ glyph }) => BLANK.test(glyph.unicode));
  const goesOn = (next?: Cluster) => next !== undefined && next.text.trim() !== '';
  return clusters.map((cluster, at) =>
    isBlank(cluster) && !goesOn(clusters[at + 1]) ? { ...cluster, text: cluster.text.slice(0, -1) } : cluster,
  );
}

/** A joiner, such as the half-space of Persian, begins at the left edge of the letter before it, and is drawn as a blank. */
function withJoinersJoined(fromTheLeft: readonly Cluster[]): readonly Cluster[] {
  if (!fromTheLeft.some(isJoiner)) return fromTheLeft;
  const letters = fromTheLeft.filter(cluster => !isJoiner(cluster));
  for (const joiner of fromTheLeft.filter(isJoiner)) {
    const distance = (letter?: Cluster) => (letter ? Math.abs(letter.start - joiner.start) : Infinity);
    const next = letters.findIndex(({ start }) => start >= joiner.start);
    const behind = next < 0 ? letters.length : next;
    const at = distance(letters[behind - 1]) < distance(letters[behind]) ? behind - 1 : behind;
    if (distance(letters[at]) < SAME_EDGE * joiner.run.userSize) letters[at] = joinedTo(letters[at]!, joiner);
    else letters.splice(behind, 0, joiner);
  }
  return letters;
}

/** A glyph that doesn't advance belongs to the letter at whose place it is drawn. */
function withMarksJoined(clusters: readonly Cluster[]): Cluster[] {
  const joined: Cluster[] = [];
  const standsStill = ({ start, end, run }: Cluster) => end - start < NO_WIDTH * run.userSize;
  const isAt = (a: Cluster, b: Cluster) => Math.abs(a.start - b.start) <= 0.11;
  for (let index = 0; index < clusters.length; index++) {
    const cluster = clusters[index]!;
    const next = clusters[index + 1];
    const last = joined.at(-1);
    const isOfNext = next && standsStill(cluster) && isAt(cluster, next);
    if (isOfNext && LOOSE_ALEF.test(cluster.text) && LAM.test(next.text)) joined.push(joinedTo(clusters[++index]!, cluster));
    else if (last && standsStill(cluster) && isAt(cluster, last)) joined[joined.length - 1] = joinedTo(last, cluster);
    else joined.push(cluster);
  }
  return joined;
}

const joinedTo = (letter: Cluster, mark: Cluster): Cluster => ({
  ...letter,
  text: letter.text + mark.text,
  glyphs: [...letter.glyphs, ...mark.glyphs],
});

/** A vowel sign is read after the letter over which it is drawn, or over whose left edge it hangs. The clusters come from left to right. */
function withLooseMarksJoined(clusters: readonly Cluster[]): Cluster[] {
  const joined: Cluster[] = [];
  let hanging: Cluster | undefined;
  for (const cluster of clusters) {
    const letter = joined.at(-1);
    if (isMark(cluster) && letter && TAKES_SIGNS.test(letter.text) && cluster.start < letter.end)
      joined[joined.length - 1] = joinedTo(letter, cluster);
    else if (isMark(cluster) && !hanging) hanging = cluster;
    else {
      const isOfThis = hanging && cluster.text.trim() && cluster.start - hanging.start < OVERHANG * cluster.run.userSize;
      if (hanging && !isOfThis) joined.push(hanging);
      joined.push(hanging && isOfThis ? joinedTo(cluster, hanging) : cluster);
      hanging = undefined;
    }
  }
  return hanging ? [...joined, hanging] : joined;
}

/** The clusters come from left to right. Hebrew and Arabic words among them are read the other way. */
function withWordsTurned(clusters: readonly Cluster[]): Cluster[] {
  const signOf = ({ text }: Cluster) => {
    if (RIGHT_TO_LEFT.test(text)) return 'R';
    return /^[()]$/.test(text) ? text : /\p{L}/u.test(text) ? 'L' : 'n';
  };
  const signs = clusters.map(signOf).join('');
  // Brackets that open on the right of such words belong to them, others to the line.
  const classes = signs.replace(/\)(R|R[Rn]*R)\(/g, 'R$1R').replace(/[()]/g, 'L');
  const ordered = [...clusters];
  for (const { 0: words, index } of classes.matchAll(/R(n*R)*/g)) {
    ordered.splice(index, words.length, ...readFromRight(clusters.slice(index, index + words.length)));
  }
  return ordered;
}

/** The clusters come from left to right. Brackets that the file names by their shapes read as what they are. */
function readFromRight(clusters: readonly Cluster[]): Cluster[] {
  const { read, lean, likelyLean } = seenFromLeft(clusters);
  const isMirrored = (lean || (clusters.some(({ run }) => run.namesShapes) ? -1 : likelyLean)) < 0;
  return read.map(({ cluster, isTurned }) => (isTurned && isMirrored ? { ...cluster, text: mirrored(cluster.text) } : cluster));
}

function seenFromLeft(clusters: readonly Cluster[]) {
  const texts = clusters.map(({ text }) => text);
  const read = readFromSight(texts, true).map(({ at, level }) => ({ cluster: clusters[at]!, isTurned: level % 2 > 0 }));
  const turned = read.filter(({ isTurned }) => isTurned).map(({ cluster }) => cluster.text);
  return { read, lean: sureBracketsLean(turned), likelyLean: bracketsLean(turned) };
}

/** A line may hold only one bracket of a pair, or "1) (a)": then the page's other lines tell how the file names them. */
export function tellNamesOfBrackets(rows: readonly (readonly PlacedRun[])[]): void {
  const turned = rows
    .map(row => row.map(({ run }) => run))
    .filter(runs => runs.some(({ text }) => RIGHT_TO_LEFT.test(text)) && runs.some(({ text }) => BRACKET.test(text)));
  const leans = turned.map(runs => seenFromLeft(clustersOf(runs).sort((a, b) => a.start - b.start)).lean);
  if (leans.reduce((sum, lean) => sum + lean, 0) < 0) for (const run of turned.flat()) run.namesShapes = true;
}

export function piecesOf(clusters: readonly Cluster[]): LinePiece[] {
  const pieces: LinePiece[] = [];
  for (const { text, run } of clusters) {
    const last = pieces.at(-1);
    if (last?.runId === run.id) last.text += text;
    else if (text) pieces.push({ text, runId: run.id });
  }
  return pieces;
}
