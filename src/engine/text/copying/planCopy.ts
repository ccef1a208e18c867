// Plans a correction that leaves a paragraph's letters as the page draws them. Only what is new is written, in the same font.
import type { PlannedLine } from '../../../shared/operations/text';
import { familyOf } from '../../../shared/text/fontNames';
import { growthAnchor } from '../../../shared/text/growth';
import type { TextStyle } from '../../../shared/text/paragraphs';
import { distance, point, type Point } from '../../base/geometry';
import type { Glyph, PageModel, TextRun } from '../../content/model';
import type { FontInfo } from '../../fonts/types';
import { standsBelow } from '../editing/overlap';
import { chooseFont, type FontChoice } from '../fonts/chooseFont';
import { noticesFor } from '../fonts/notices';
import { overlaid } from '../layout/defaultStyle';
import { growthFrame } from '../layout/growthRoom';
import { lineRoom, softEnds } from '../layout/softEnds';
import { isOwnStyle, type Source } from '../layout/styles';
import type { TextEdit } from '../layout/textEdit';
import type { PageState } from '../pageState';
import { COLUMN_GAP } from '../paragraphs/columns';
import { layoutBasis } from '../paragraphs/layoutBasis';
import { fontStyle, letterSpacing, paragraphRuns, type PageParagraph } from '../paragraphs/runs';
import { RIGHT_TO_LEFT } from '../scripts';
import { loadShaper } from '../shaping/shape';
import { FramingClips } from './framingClips';
import { flowLines, NO_STRAIN, type Column, type Flow, type FlownLine, type SetLetter, type Strain } from './flowLines';
import { LetterFonts, type LetterCode } from './LetterFonts';
import { oldLines, type OldLetter, type OldLine } from './oldLetters';
import { typedLetters, type TypedLetter } from './typedLetters';

/** A font that isn't the run's own: another of the document, or a stand-in. */
export type OtherFont = FontInfo | FontChoice;

export interface CopiedLetter {
  run: TextRun;
  /** In user space. */
  origin: Point;
  /** The old one, which is drawn again. */
  glyph?: Glyph;
  /** For a new one. */
  code?: LetterCode;
  font?: OtherFont;
  stretch: number;
}

export interface CopyPlan {
  /** For each run that changes, all that it draws from now on. */
  runs: Map<TextRun, CopiedLetter[]>;
  /** Those that only framed the old letters, and would hide new ones. */
  liftedClips: ReadonlySet<string>;
  lines: PlannedLine[];
  notices: string[];
  /** The paragraph got a line more although something stands below it, or a line runs out of its room. */
  collides: boolean;
}

/** In text sizes. */
const USUAL_SPACE = 0.25;
/** In text sizes: a line that came closer to the next text would be read as one with it. */
const KEPT_CLEAR = COLUMN_GAP + 0.2;
/** Of its width: how much further a ragged line may reach; and of the free space beside it. */
const MOST_REACH = 0.1;
const MOST_OF_FREE_SPACE = 0.3;
/** What is tried, one after the other, before a line is added above something else. */
const TIGHTER: Pick<Strain, 'spaces' | 'letters'>[] = [
  { spaces: 1, letters: 1 },
  { spaces: 0.65, letters: 0.985 },
  { spaces: 0.55, letters: 0.97 },
];
/** A single line has nowhere to send a word to. */
const TIGHTER_FOR_ONE_LINE = [...TIGHTER, { spaces: 0.55, letters: 0.9 }];

/** How a letter that the page doesn't draw yet is written: like the one beside it. */
interface NewInk {
  like: OldLetter;
  code: LetterCode;
  font?: OtherFont;
}

/** Nothing when the paragraph must be set anew. */
export async function planCopy(state: PageState, edit: TextEdit): Promise<CopyPlan | undefined> {
  const { model } = state;
  const { paragraph, text, width, style, alignment, leading } = edit;
  if (!paragraph || paragraph.boxTag || width !== undefined || style || alignment || leading) return undefined;
  const { userToLayout } = layoutBasis(model);
  const lines = oldLines(paragraph, userToLayout);
  if (!lines) return undefined;
  const soft = softEnds(model, paragraph, state.paragraphs);
  const typed = typedLetters(text, lines, soft);
  if (typed.length === 0) return undefined;
  const stops = new Map(stopsIn(edit));
  for (const letter of typed) letter.stop = stops.get(letter.at);
  const likes = likesOf(state, edit, paragraph, lines, typed);
  if (!likes) return undefined;
  const inks = await inksOf(state, typed, likes);
  if (!inks) return undefined;

  const letters: SetLetter[] = typed.map(letter => ({
    ...letter,
    width: letter.old?.width ?? widthOf(model, inks.letters.get(letter)!),
  }));
  const inkOf = new Map(letters.map((letter, index) => [letter, inks.letters.get(typed[index]!)]));
  const { flow, collides } = fitted(state, edit, paragraph, lines, soft, letters);
  const drawn = drawnRuns(state, paragraph, lines, flow, inkOf);
  return drawn && { ...drawn, lines: plannedLines(text, flow.lines), notices: noticesFor(inks.standIns), collides };
}

/** By the place behind each space that stands for a tab, how far from its line's start that leads. */
function* stopsIn({ spans }: TextEdit): Generator<[at: number, stop: number]> {
  let at = 0;
  for (const { text, style } of spans) {
    at += text.length;
    if (style?.stop !== undefined) yield [at, style.stop];
  }
}

/** For each new letter, the old one that it looks like. Nothing when a letter is to look as none does. */
function likesOf(
  { model }: PageState,
  { spans, baseStyle }: TextEdit,
  { lines: pageLines }: PageParagraph,
  lines: readonly OldLine[],
  typed: TypedLetter[],
): Map<TypedLetter, OldLetter> | undefined {
  const askedAt = spans.flatMap(span => Array.from({ length: span.text.length }, () => span.style));
  const sourceOf = ({ glyphs, line }: OldLetter): Source => {
    const { run } = glyphs[0]!;
    return { run, rise: pageLines[line]!.rises?.[run.id] ?? 0 };
  };
  const looksAs = (letter: OldLetter, asked: Partial<TextStyle> | undefined) =>
    !asked || isOwnStyle(model, asked, sourceOf(letter));

  const old = lines.flatMap(line => line.letters);
  const indexOf = new Map(old.map((letter, index) => [letter, index]));
  const likes = new Map<TypedLetter, OldLetter>();
  let before = -1;
  for (const [index, letter] of typed.entries()) {
    const asked = askedAt[letter.at];
    if (letter.old) {
      if (!looksAs(letter.old, asked)) return undefined;
      before = indexOf.get(letter.old)!;
      continue;
    }
    const next = typed.slice(index).find(other => other.old)?.old;
    const replaced = old[before + 1] === next ? undefined : old[before + 1];
    const candidates = [replaced, old[before], next].filter(candidate => candidate !== undefined);
    // Without a word on its style, a new letter is no footnote's mark.
    const fits = asked
      ? (candidate: OldLetter) => looksAs(candidate, overlaid(baseStyle, { rise: 0, ...asked }))
      : (candidate: OldLetter) => sourceOf(candidate).rise === 0;
    const like = candidates.find(fits) ?? old.find(fits) ?? (asked ? undefined : candidates[0]);
    if (!like) return undefined;
    likes.set(letter, like);
  }
  return likes;
}

/** Word by word: one that its font can't write goes elsewhere whole, with its old letters. */
async function inksOf({ pdf, model }: PageState, typed: TypedLetter[], likes: Map<TypedLetter, OldLetter>) {
  const fonts = new LetterFonts(pdf, model);
  const letters = new Map<TypedLetter, NewInk>();
  const standIns: { text: string; font: FontChoice }[] = [];
  for (const word of wordsOf(typed)) {
    const isNew = word.filter(letter => !letter.old);
    if (isNew.length === 0) continue;
    const infoOf = (letter: TypedLetter) => model.fonts.get(likeOf(letter, likes).glyphs[0]!.run.fontKey)!;
    const own = isNew.map(letter => fonts.codeFor(infoOf(letter), letter.text));
    if (own.every(code => code !== undefined)) {
      isNew.forEach((letter, index) => letters.set(letter, { like: likes.get(letter)!, code: own[index]! }));
      continue;
    }
    const info = infoOf(isNew[0]!);
    const spelled = word.map(letter => letter.text);
    const relative = fonts.relativeWith(info, spelled);
    const elsewhere = relative
      ? { font: relative, codes: spelled.map(letter => fonts.codeFor(relative, letter)!) }
      : await standIn(pdf, info, spelled);
    if (!elsewhere) return undefined;
    const { font, codes } = elsewhere;
    if ('program' in font) standIns.push({ text: spelled.join(''), font });
    word.forEach((letter, index) => {
      letters.set(letter, { like: likeOf(letter, likes), code: codes[index]!, font });
      delete letter.old;
    });
  }
  return { letters, standIns };
}

const likeOf = (letter: TypedLetter, likes: Map<TypedLetter, OldLetter>) => letter.old ?? likes.get(letter)!;

function wordsOf(typed: TypedLetter[]): TypedLetter[][] {
  const words: TypedLetter[][] = [];
  for (const letter of typed) {
    if (words.length === 0 || letter.spaces > 0 || letter.after) words.push([letter]);
    else words.at(-1)!.push(letter);
  }
  return words;
}

/** Letter by letter, so that each can be corrected by itself later on. */
async function standIn(pdf: PageState['pdf'], info: FontInfo, letters: string[]) {
  const text = letters.join('');
  // Letters that join or carry marks need the whole word.
  if (RIGHT_TO_LEFT.test(text) || /\p{M}/u.test(text)) return undefined;
  const shaper = await loadShaper();
  const chosen = await chooseFont(pdf, info, text, { family: familyOf(info.baseName), ...fontStyle(info) });
  const font: FontChoice = chosen.instead ? { ...chosen, instead: { ...chosen.instead, lacking: true } } : chosen;
  const codes = letters.map((letter): LetterCode | undefined => {
    const { glyphs, width } = shaper.shape(font.program, letter, 1000, 'ltr');
    const [glyph, another] = glyphs;
    return glyph && !another && glyph.gid > 0 ? { bytes: Uint8Array.of(glyph.gid >> 8, glyph.gid & 0xff), width } : undefined;
  });
  return codes.every(code => code !== undefined) ? { font, codes } : undefined;
}

function widthOf(model: PageModel, { like, code, font }: NewInk): number {
  const { run } = like.glyphs[0]!;
  const isUpright = font && model.fonts.get(run.fontKey)!.subtype === 'Type3';
  const size = isUpright ? run.userSize : Math.abs(run.size) * (run.hScale / 100) * run.userScale[0];
  const drawn = (code.width / 1000) * size;
  return drawn + Math.max(0, letterSpacing(run));
}

/** The lines as they come out with the least harm. */
function fitted(
  { model, paragraphs }: PageState,
  { growth }: TextEdit,
  paragraph: PageParagraph,
  lines: readonly OldLine[],
  soft: readonly boolean[],
  letters: readonly SetLetter[],
): { flow: Flow; collides: boolean } {
  const { userToLayout } = layoutBasis(model);
  const { size } = paragraph.dominantStyle;
  const { widthOf: roomOf, isBlock } = lineRoom(paragraph, paragraphs, userToLayout);
  const side = growthAnchor(paragraph.alignment, paragraph.direction);
  const { from, to, left, right, textRight = Infinity } = growth ?? growthFrame(model, paragraphs, paragraph);
  const clear = Math.min(right, textRight - KEPT_CLEAR * size);
  const middle = (from + to) / 2;
  const roomToGrow = { left: clear - from, right: to - left, centre: 2 * Math.min(middle - left, clear - middle) }[side];
  // A line between two breaks that are meant has no text to flow into, as in an address.
  const standsAlone = (index: number) => !isBlock && !soft[index - 1] && !soft[index];
  const column: Column = {
    lines,
    rooms: paragraph.lines.map((line, index) => (standsAlone(index) ? Math.max(roomToGrow, roomOf(line)) : roomOf(line))),
    isBlock,
    side,
    size,
    leading: paragraph.leading,
    spaceWidth: USUAL_SPACE * size,
    keepsHyphen: word => keepsHyphen(word, paragraphs),
  };
  const relaxed = flowLines(letters, column, NO_STRAIN);
  const overflows = (flow: Flow) => flow.lines.some(line => line.overflows);
  const meetsOthers = ({ lines: flown }: Flow) => {
    const { baseline } = flown.at(-1)!;
    const sides: [number, number] = [Math.min(...flown.map(line => line.left)), Math.max(...flown.map(line => line.right))];
    const isLower = baseline > lines.at(-1)!.baseline + 0.5;
    return isLower && standsBelow(model, paragraph, paragraph.layoutBBox[3], sides, baseline, baseline + 0.25 * size);
  };
  // Beside other text stands a cell or a label, which only looks as if it had room below.
  const isInRow = growth !== undefined && Number.isFinite(textRight);
  const isTight = overflows(relaxed) || (relaxed.added > 0 && (isInRow || meetsOthers(relaxed)));
  if (isTight || (relaxed.added > 0 && !isBlock)) {
    const width = Math.max(...column.rooms);
    const free = right - (growth ? clear : to);
    const reach = growth ? free : isBlock ? 0 : Math.max(0, Math.min(MOST_REACH * width, MOST_OF_FREE_SPACE * free));
    const steps = growth ? TIGHTER_FOR_ONE_LINE : TIGHTER;
    for (const tighter of isTight ? steps : steps.slice(0, 1)) {
      const flow = flowLines(letters, column, { reach, ...tighter });
      if (flow.added === 0 && !overflows(flow)) return { flow, collides: meetsOthers(flow) };
    }
  }
  return { flow: relaxed, collides: overflows(relaxed) || meetsOthers(relaxed) };
}

/** Most hyphens at line ends only divide a word. The page may show one that doesn't. */
function keepsHyphen(word: string, paragraphs: readonly PageParagraph[]): boolean {
  const lines = paragraphs.flatMap(paragraph => paragraph.lines.map(line => line.text));
  const shows = (text: string) => lines.some(line => line.includes(text));
  return shows(word) && !shows(word.replace(/[-\u00ad\u2010]/, ''));
}

/** Nothing when a letter would be hidden, or a text that is stored beside the letters would no longer be true. */
function drawnRuns(
  { pdf, model }: PageState,
  paragraph: PageParagraph,
  oldOnes: readonly OldLine[],
  flow: Flow,
  inkOf: Map<SetLetter, NewInk | undefined>,
): Pick<CopyPlan, 'runs' | 'liftedClips'> | undefined {
  const { userToLayout, layoutToUser } = layoutBasis(model);
  const own = paragraphRuns(paragraph);
  const runs = new Map<TextRun, CopiedLetter[]>(own.map(run => [run, []]));
  const fonts = new LetterFonts(pdf, model);
  const lifted = new Set<string>();
  let isHidden = false;

  const clips = new FramingClips(model);
  const hostFor = (run: TextRun, middle: Point) => {
    const isFree = (other: TextRun) => clips.hiding(other, middle)?.length === 0;
    const host = isFree(run) ? run : own.find(other => isFree(other) && haveSameFace(run, other));
    if (host) return host;
    const hiding = clips.hiding(run, middle);
    for (const clip of hiding ?? []) lifted.add(clip);
    isHidden ||= !hiding;
    return run;
  };
  const middleOf = (x: number, width: number, baseline: number, size: number) =>
    point([x + width / 2, baseline - 0.3 * size], layoutToUser);

  for (const line of flow.lines) {
    const drawn = line.letters.filter(({ x }) => x !== undefined);
    drawn.forEach(({ letter, x = 0 }, index) => {
      const next = drawn[index + 1]?.letter;
      const { old, width } = letter;
      const ink = inkOf.get(letter);
      const like = old ?? ink!.like;
      const oldBaseline = oldOnes[like.line]!.baseline;
      const isMoved = !old || x !== old.x || Math.abs(line.baseline - oldBaseline) > 1e-9 || line.stretch !== 1;
      const middle = middleOf(x, width, line.baseline, like.glyphs[0]!.run.userSize);
      const place = (glyph: Glyph): Point => {
        const [oldX, oldY] = point(glyph.origin, userToLayout);
        return point([x + (oldX - like.x) * line.stretch, line.baseline + oldY - oldBaseline], layoutToUser);
      };
      const copy = ({ run, glyph }: OldLetter['glyphs'][number]) => {
        const host = isMoved ? hostFor(run, middle) : run;
        runs.get(host)!.push({ run: host, origin: isMoved ? place(glyph) : glyph.origin, glyph, stretch: line.stretch });
      };
      if (old) {
        old.glyphs.forEach(copy);
        if (!next || next.spaces > 0) old.blanks.forEach(copy);
      } else {
        for (const { run, glyph } of like.glyphs.slice(0, like.text.length > 1 ? 1 : undefined)) {
          const host = hostFor(run, middle);
          runs.get(host)!.push({ run: host, origin: place(glyph), code: ink!.code, font: ink!.font, stretch: line.stretch });
        }
      }
      const hadGap = old && next?.old && next.old.line === old.line && next.old.place === old.place + 1 && next.old.spaces > 0;
      if (!next || next.spaces === 0 || hadGap || old?.blanks.length) return;
      const { run, glyph } = like.glyphs[0]!;
      const space = fonts.spaceIn(model.fonts.get(run.fontKey)!);
      const host = hostFor(run, middle);
      const origin = point([x + width * line.stretch, point(place(glyph), userToLayout)[1]], layoutToUser);
      if (space) runs.get(host)!.push({ run: host, origin, code: space, stretch: line.stretch });
    });
  }
  if (isHidden) return undefined;

  for (const [run, letters] of runs) {
    const keepsGlyphs = letters.length === run.glyphs.length && letters.every(({ glyph }) => glyph && run.glyphs.includes(glyph));
    if (keepsGlyphs && letters.every(({ glyph, origin }) => distance(glyph!.origin, origin) < 1e-6)) runs.delete(run);
    else if (!keepsGlyphs && run.actualTextSpan !== undefined) return undefined;
  }
  return { runs, liftedClips: lifted };
}

function haveSameFace(a: TextRun, b: TextRun): boolean {
  const lengths = ({ size, hScale, charSpacing, userSize, rise, renderMode, fill, textMatrix, ctm }: TextRun) => [
    ...[size, hScale, charSpacing, userSize, rise, renderMode, ...fill],
    ...[...textMatrix.slice(0, 4), ...ctm.slice(0, 4)],
  ];
  const others = lengths(b);
  return a.fontKey === b.fontKey && lengths(a).every((value, index) => Math.abs(value - others[index]!) < 1e-4);
}

/** With the lines that were left empty, and without the breaks between lines. */
function plannedLines(text: string, flown: readonly FlownLine[]): PlannedLine[] {
  const planned: PlannedLine[] = [];
  let start = 0;
  flown.forEach(({ letters, left, right, baseline }, index) => {
    const last = letters.at(-1)!.letter;
    const next = flown[index + 1]?.letters[0]!.letter.at ?? text.length;
    const gap = text.slice(last.at + last.text.length, next);
    const breakAt = /[\n\u2028]/.exec(gap)?.index;
    const end =
      index === flown.length - 1 ? text.length : breakAt === undefined ? next - (gap ? 1 : 0) : next - gap.length + breakAt;
    planned.push({ start, end, x: left, width: right - left, baseline });
    start = next;
  });
  return planned;
}
