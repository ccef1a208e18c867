// Hands the letters of flown lines back to the runs that draw them, so that runs in which nothing moved stay untouched.
import { mirrored, withOverlapsInOrder } from '../../../mupdf/text/order/readFromSight';
import { HALF_SPACE } from '../../../shared/text/halfSpace';
import { distance, point, transformRect, type Matrix, type Point, type Rect } from '../../base/geometry';
import type { Glyph, PageModel, RGB, TextRun } from '../../content/model';
import type { DrawnGlyph } from '../../paragraphs/lineText';
import { paragraphRuns, textRuns, type PageParagraph } from '../../paragraphs/runs';
import { ARABIC, RIGHT_TO_LEFT } from '../../base/scripts';
import type { Flow } from './flowLines';
import type { SetLetter } from './LineSpacing';
import type { FontInfo } from '../../fonts/types';
import { FramingClips } from './framingClips';
import { LaterGrounds } from './LaterGrounds';
import type { LetterLook } from './letterLooks';
import type { MovedAlong } from './movedAlong';
import { numberOf, type LetterCode, type LetterFonts } from './LetterFonts';
import type { NewInk, OtherFont } from './newInks';
import type { OldLetter, OldLine } from './oldLetters';
import type { ReadingSpace } from './readingSpace';

export interface CopiedLetter {
  run: TextRun;
  /** In user space. */
  origin: Point;
  /** The old one, which is drawn again. */
  glyph?: Glyph;
  /** For a new one. */
  code?: LetterCode;
  font?: OtherFont;
  /** Below 1, it is drawn narrower. */
  stretch: number;
  /** Against its run. */
  scale: number;
  tracking: number;
  color?: RGB;
  /** What it stands for, and whether it stands for that alone. */
  text: string;
  isWhole: boolean;
  /** Its font may tell something else, so that the text is written beside it. */
  isUntold?: boolean;
}

export interface DrawnRuns {
  /** For each run that changes, all that it draws from now on. */
  runs: Map<TextRun, CopiedLetter[]>;
  /** Those that only framed the old letters, and would hide new ones. */
  liftedClips: ReadonlySet<string>;
  /** The ids of runs whose letters tell one by one what was stored beside the whole, and is no longer true. */
  retold: ReadonlySet<string>;
}

/** What is known of a flown letter beside its place. */
export interface LetterFacts {
  look: LetterLook;
  ink?: NewInk;
}

/** In text sizes: letters that are spaced by so much more look the same, as a word processor's do after its roundings. */
const UNSEEN_SPACING = 0.005;
/** The same for a line that it stretches, run by run. */
const STRETCHED = 0.05;

/** Up to where a letter is seen if it is hidden from its start, its middle or its end on. */
type SeenParts = readonly [start: number, middle: number, end: number];

/** Lines that have been broken, and what their letters are drawn with. */
export interface FlownParagraph {
  model: PageModel;
  fonts: LetterFonts;
  space: ReadingSpace;
  paragraph: PageParagraph;
  /** As they stand on the page. */
  lines: readonly OldLine[];
  flow: Flow;
  facts: ReadonlyMap<SetLetter, LetterFacts>;
  /** Also the runs in which nothing has changed, since a new mark is to hold them all. */
  writesAll: boolean;
  /** Only asked for where a ground may hide letters. */
  along(): MovedAlong;
}

/**
 * Office programs hold Hebrew at the left where its paragraph runs from left to right, and draw the blank that ends a line within it.
 * One that hung out would begin another paragraph.
 */
function beyondEnds({ direction, alignment }: PageParagraph, lines: readonly OldLine[], space: ReadingSpace) {
  const { fromUser, isTurned } = space;
  const alongLine = (place: Point) => point(place, fromUser)[0] * (isTurned ? 1 : -1);
  const blanks = lines.flatMap(line => line.letters.at(-1)!.blanks.map(({ glyph }) => alongLine(glyph.origin)));
  const furthest = Math.max(...blanks, ...lines.map(({ left, right }) => (isTurned ? right : -left)));
  return (place: Point) => direction === 'rtl' && alignment === 'left' && alongLine(place) > furthest + 0.5;
}

/**
 * From where on letters would be hidden, when they would. Nothing when a text that is stored beside the letters
 * would no longer be true.
 */
export function drawnRuns({
  model,
  fonts,
  space,
  paragraph,
  lines,
  flow,
  facts,
  writesAll,
  along,
}: FlownParagraph): DrawnRuns | number | undefined {
  const { fromUser, toUser, isTurned } = space;
  const own = paragraphRuns(paragraph);
  const runs = new Map<TextRun, CopiedLetter[]>(own.map(run => [run, []]));
  const order = new Map(own.map((run, index) => [run, index]));
  const clips = new FramingClips(model);
  const reached = transformRect(areaOf(flow, paragraph.dominantStyle.size), toUser);
  const grounds = new LaterGrounds(model, own, reached, id => along().rules.get(id));
  const liftedClips = new Set<string>();
  const retold = new Set<string>();
  let hiddenFrom = Infinity;
  const isMixed = isTurned || flow.lines.some(line => line.letters.some(({ letter }) => letter.level > 0));
  const endWithBlanks = lines.some(line => line.letters.at(-1)!.blanks.length > 0);
  const hangsOut = beyondEnds(paragraph, lines, space);

  const fontOf = (run: TextRun) => model.fonts.get(run.fontKey)!;
  const isTold = (run: TextRun, text: string, { glyph, code, font }: Pick<CopiedLetter, 'glyph' | 'code' | 'font'>) =>
    !(font && 'program' in font) && fonts.tells(font ?? fontOf(run), glyph?.code ?? numberOf(code!), text);
  // Read from the right, it looks like its counterpart. It is told as the page's others are.
  const isTurnedBracket = ({ text, level }: SetLetter, font: FontInfo) =>
    isTurned === (level % 2 === 0) && mirrored(text) !== text && fonts.bracketAmidTurned(font, mirrored(text)) === undefined;
  const lentTo = (host: TextRun, run: TextRun) => (host.fontKey === run.fontKey ? undefined : fontOf(run));
  let previous: TextRun | undefined;
  const hostFor = (
    run: TextRun,
    places: readonly [start: Point, middle: Point, end: Point],
    seen: SeenParts,
    isApart = false,
  ) => {
    const [start, middle, end] = places;
    const isCovered = (other: TextRun) => places.some(place => grounds.hide(other, place));
    const isFree = (other: TextRun) => clips.hiding(other, middle)?.length === 0 && !isCovered(other);
    const distanceTo = (other: TextRun) => Math.abs(order.get(other)! - order.get(run)!);
    // Many readers go by the order of the runs. The nearest one leaves the words in theirs.
    const freeWith = (isAlike: typeof haveSameFace) =>
      own
        .filter(other => isAlike(run, other))
        .sort((a, b) => distanceTo(a) - distanceTo(b))
        .find(isFree);
    const { objNum, subtype } = fontOf(run);
    const mayBeLent = objNum !== null && subtype !== 'Type3';
    // What a new letter takes after may stand far before it, where it is to have another font or spacing than its neighbour.
    const wouldGoBack = isApart && !isMixed && order.get(previous!)! > order.get(run)!;
    const mayJoin = wouldGoBack && (previous!.fontKey === run.fontKey || mayBeLent);
    const joins = mayJoin && haveSameMeasures(run, previous!, STRETCHED) && isFree(previous!);
    // In highlighted text, only a word in bold may be drawn late enough.
    const free = isFree(run) ? run : (freeWith(haveSameFace) ?? (mayBeLent ? freeWith(haveSameMeasures) : undefined));
    const host = joins ? previous : free;
    if (host) {
      // A frame may also cut off a part of the letter.
      for (const side of [start, end]) for (const clip of clips.hiding(host, side) ?? []) liftedClips.add(clip);
      return host;
    }
    const hiding = isCovered(run) ? undefined : clips.hiding(run, middle);
    for (const clip of hiding ?? []) liftedClips.add(clip);
    if (!hiding)
      hiddenFrom = Math.min(
        hiddenFrom,
        seen[
          Math.max(
            0,
            places.findIndex(place => grounds.hide(run, place)),
          )
        ]!,
      );
    return run;
  };

  // Where each letter is a run, a new word is drawn by the run before its blank. Readers would find the blank behind the word.
  const withNext = ({ run, glyph }: DrawnGlyph, next: SetLetter | undefined): DrawnGlyph => {
    const nextRun = next && facts.get(next)!.ink && facts.get(next)!.look.like.glyphs[0]!.run;
    return { run: nextRun && haveSameFace(run, nextRun) ? nextRun : run, glyph };
  };

  for (const { letters, baseline, stretch } of flow.lines) {
    const drawn = letters.filter(({ x }) => x !== undefined);
    drawn.forEach(({ letter, x = 0 }, index) => {
      const next = drawn[index + 1]?.letter;
      const { old, width } = letter;
      const { look, ink } = facts.get(letter)!;
      const { like, scale, tracking, lift, color } = look;
      const oldBaseline = lines[like.line]!.baseline;
      const isPlain = scale === 1 && tracking === 0 && lift === 0 && stretch === 1;
      const isUnmoved = isPlain && old && x === old.x && Math.abs(baseline - oldBaseline) < 1e-9;
      const within = (share: number) => point([x + width * share, baseline - 0.3 * like.glyphs[0]!.run.userSize], toUser);
      // A letter may stand on the grounds of two words.
      const places = [within(0.1), within(0.5), within(0.9)] as const;
      const seen: SeenParts = [x, x + 0.1 * width, x + 0.5 * width];
      // Turned round, a letter's origin is where it ends, and what it is spaced by stands before it.
      const start = isTurned ? x + (ink ? width : tracking) * stretch : x;
      const oldStart = isTurned && ink ? point(like.glyphs[0]!.glyph.origin, fromUser)[0] : like.x;
      const place = (glyph: Glyph): Point => {
        const [oldX, oldY] = point(glyph.origin, fromUser);
        return point([start + (oldX - oldStart) * stretch * scale, baseline + oldY - oldBaseline - lift], toUser);
      };
      const draw = ({ run, glyph }: DrawnGlyph, text: string, instead?: NewInk) => {
        const isApart = instead && previous && !like.glyphs.some(strike => strike.run === previous);
        const host = isUnmoved ? run : hostFor(run, places, seen, isApart);
        previous = host;
        const origin = isUnmoved ? glyph.origin : place(glyph);
        const lent = lentTo(host, run);
        const written = instead ?? (lent ? { code: fonts.codeOf(lent, glyph) } : { glyph });
        const font = instead?.font ?? lent;
        const mayBeUntold = instead && (ARABIC.test(text) || text === HALF_SPACE || isTurnedBracket(letter, fontOf(run)));
        const isUntold = mayBeUntold && !isTold(run, text, written);
        const told = { text, isWhole: text === ' ' || old?.glyphs.length === 1 || Boolean(instead), isUntold };
        const size = scale * (instead?.size ?? 1);
        const drawnAlike = { run: host, font, stretch, scale: size, tracking, color, ...told };
        runs.get(host)!.push({ ...drawnAlike, origin, ...written });
        if (!instead || !('over' in instead.code)) return;
        const { code, shift } = instead.code.over;
        const [x, y] = shift.map(length => length * run.userSize * size) as [number, number];
        runs.get(host)!.push({ ...drawnAlike, origin: [origin[0] + x * stretch, origin[1] + y], code, isWhole: false });
      };
      if (old) {
        const isAhead = ({ glyph }: DrawnGlyph) => !isMixed && point(glyph.origin, fromUser)[0] < old.x;
        // A typed indent tells that the lines below belong to it.
        if (index === 0 && old.place === 0 && letter.spaces > 0) for (const blank of old.blanks.filter(isAhead)) draw(blank, ' ');
        for (const glyph of old.glyphs) draw(glyph, letter.text);
        // Of many typed blanks, those would lie on the next word that has come closer.
        const nextAt = isMixed ? Infinity : (drawn[index + 1]?.x ?? Infinity) - UNSEEN_SPACING * like.glyphs[0]!.run.userSize;
        const isBefore = ({ glyph }: DrawnGlyph, count: number) => count === 0 || point(place(glyph), fromUser)[0] < nextAt;
        const blanks = (next ? next.spaces > 0 : endWithBlanks && !old.blanks.some(({ glyph }) => hangsOut(place(glyph))))
          ? old.blanks.filter(blank => !isAhead(blank)).filter(isBefore)
          : [];
        for (const blank of blanks) draw(withNext(blank, next), ' ');
      } else for (const glyph of strikesOf(like)) draw(glyph, letter.text, ink);

      const hadGap = old && next?.old && next.old.line === old.line && next.old.place === old.place + 1 && next.old.spaces > 0;
      // Where the reading turns round, the gap alone tells.
      if (!next || next.spaces === 0 || hadGap || old?.blanks.length || letter.level > 0) return;
      const { run, glyph } = like.glyphs[0]!;
      const code = fonts.spaceIn(fontOf(run));
      if (!code) return;
      const end = x + width * stretch;
      const spaceWidth = (code.width / 1000) * Math.abs(run.size) * (run.hScale / 100) * run.userScale[0] * stretch;
      // Typed blanks that lead to the next cell of a row are what tells that it has cells.
      const fitting = isMixed ? 1 : Math.floor((drawn[index + 1]!.x! - end) / spaceWidth + UNSEEN_SPACING);
      for (let count = 0; count < Math.max(1, Math.min(next.spaces, fitting)); count++) {
        const origin = point([end + (count + Number(isTurned)) * spaceWidth, point(place(glyph), fromUser)[1]], toUser);
        const host = hostFor(run, places, seen);
        const told = { text: ' ', isWhole: true };
        runs.get(host)!.push({ run: host, origin, code, font: lentTo(host, run), stretch, scale, tracking, ...told });
      }
    });
  }
  if (hiddenFrom < Infinity) return hiddenFrom;

  // A run that an earlier correction has emptied shares nothing.
  const spans = textRuns(model).flatMap(run => (run.glyphs.length > 0 ? [run.actualTextSpan] : []));
  const sharedSpans = new Set(spans.filter((span, index) => span !== undefined && span === spans[index - 1]));
  for (const [run, letters] of runs) {
    const keepsGlyphs = letters.length === run.glyphs.length && letters.every(({ glyph }) => glyph && run.glyphs.includes(glyph));
    const isAsBefore = ({ glyph, origin, color }: CopiedLetter) => !color && distance(glyph!.origin, origin) < 1e-6;
    if (!writesAll && keepsGlyphs && letters.every(letter => letter.scale === 1 && isAsBefore(letter))) runs.delete(run);
    else if (!keepsGlyphs && run.actualTextSpan !== undefined) {
      if (sharedSpans.has(run.actualTextSpan) || !letters.every(({ isWhole }) => isWhole)) return undefined;
      retold.add(run.id);
      for (const letter of letters) letter.isUntold = !isTold(run, letter.text, letter);
    }
    if (!runs.has(run)) continue;
    // Readers expect to find the letters from left to right, whichever way they are read. A text that is stored beside them
    // holds for them in their old order.
    if (keepsGlyphs && run.actualTextSpan !== undefined) runs.set(run, inOrderOf(run.glyphs, letters));
    else if (isMixed) runs.set(run, fromLeftToRight(letters, fromUser, isTurned));
  }
  const isHidden = (run: TextRun, place: Point) => grounds.hide(run, place) || clips.hiding(run, place)?.length !== 0;
  drawSpansInOneGo(runs, own, sharedSpans, isHidden);
  return { runs, liftedClips, retold };
}

/** What is struck twice to look bold stays so. An accent that is drawn by itself belongs to its letter alone. */
const strikesOf = ({ glyphs, text }: OldLetter) =>
  glyphs.filter(({ glyph }, index) => index === 0 || (text.length === 1 && glyph.unicode === glyphs[0]!.glyph.unicode));

/** Where a text is stored beside several runs, each of them written apart, readers lose letters of it. */
function drawSpansInOneGo(
  runs: DrawnRuns['runs'],
  own: readonly TextRun[],
  sharedSpans: ReadonlySet<string | undefined>,
  isHidden: (run: TextRun, place: Point) => boolean,
): void {
  const bySpan = new Map<string, TextRun[]>();
  for (const run of own.toSorted((a, b) => a.z - b.z)) {
    const span = run.actualTextSpan;
    if (span !== undefined && sharedSpans.has(span)) bySpan.set(span, [...(bySpan.get(span) ?? []), run]);
  }
  for (const parts of bySpan.values()) {
    const first = parts[0]!;
    if (!parts.every(run => runs.has(run) && haveSameFace(first, run))) continue;
    const letters = parts.flatMap(run => runs.get(run)!);
    if (letters.some(({ origin }) => isHidden(first, origin))) continue;
    for (const run of parts) runs.set(run, []);
    runs.set(
      first,
      letters.map(letter => ({ ...letter, run: first })),
    );
  }
}

const inOrderOf = (glyphs: Glyph[], letters: CopiedLetter[]) =>
  letters.toSorted((a, b) => glyphs.indexOf(a.glyph!) - glyphs.indexOf(b.glyph!));

function fromLeftToRight(letters: CopiedLetter[], fromUser: Matrix, isTurned: boolean): CopiedLetter[] {
  // Readers take a vowel sign for that of the letter drawn next, wherever over its own it stands.
  let carrier: CopiedLetter | undefined;
  const places = new Map(
    letters.map(letter => {
      if (!isVowelSign(letter)) carrier = letter;
      return [letter, point((carrier ?? letter).origin, fromUser)];
    }),
  );
  // The two halves of a lam-alef may have one origin.
  const byEdge = (isTurned ? letters.toReversed() : letters).toSorted((a, b) => {
    const [[ax, ay], [bx, by]] = [places.get(a)!, places.get(b)!];
    if (Math.abs(ay - by) > 0.5 * Math.abs(a.run.userSize)) return ay - by;
    return (isTurned ? bx - ax : ax - bx) || Number(isVowelSign(b)) - Number(isVowelSign(a));
  });
  const lines: CopiedLetter[][] = [];
  for (const letter of byEdge) {
    const first = lines.at(-1)?.[0];
    const isBeside = first && Math.abs(places.get(first)![1] - places.get(letter)![1]) <= 0.5 * Math.abs(letter.run.userSize);
    if (isBeside) lines.at(-1)!.push(letter);
    else lines.push([letter]);
  }
  const placeOf = (letter: CopiedLetter) => {
    const { run, glyph, code, text, stretch, scale } = letter;
    const start = places.get(letter)![0] * (isTurned ? -1 : 1);
    const width = glyph ? Math.abs(glyph.advance) * run.userScale[0] : (code!.width / 1000) * run.userSize;
    // The letters of Nastaliq reach over and under each other.
    return { text, start, end: run.climbs ? start : start + width * stretch * scale, size: run.userSize };
  };
  return lines.flatMap(line => withOverlapsInOrder(line, placeOf));
}

function isVowelSign({ glyph, text }: CopiedLetter): boolean {
  const read = glyph?.unicode ?? text;
  return /^\p{M}+$/u.test(read) && RIGHT_TO_LEFT.test(read);
}

function areaOf({ lines }: Flow, size: number): Rect {
  const baselines = lines.map(line => line.baseline);
  return [
    Math.min(...lines.map(line => line.left)),
    Math.min(...baselines) - size,
    Math.max(...lines.map(line => line.right)),
    Math.max(...baselines),
  ];
}

const haveSameFace = (a: TextRun, b: TextRun) => a.fontKey === b.fontKey && haveSameMeasures(a, b);

/** Every letter has a place of its own, so that a hair of other letter spacing makes no difference. */
function haveSameMeasures(a: TextRun, b: TextRun, spacing = UNSEEN_SPACING): boolean {
  const lengths = ({ size, hScale, userSize, rise, renderMode, fill, textMatrix, ctm }: TextRun) => [
    ...[size, hScale, userSize, rise, renderMode, ...fill],
    ...[...textMatrix.slice(0, 4), ...ctm.slice(0, 4)],
  ];
  const others = lengths(b);
  const isAlike = Math.abs(a.charSpacing - b.charSpacing) <= spacing * a.size;
  return isAlike && lengths(a).every((value, index) => Math.abs(value - others[index]!) < 1e-4);
}
