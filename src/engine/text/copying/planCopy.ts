// Plans a correction that leaves a paragraph's letters as the page draws them. Only what is new is written, in the same font.
import type { PlannedLine } from '../../../shared/operations/text';
import { growthAnchor } from '../../../shared/text/growth';
import { HALF_SPACE } from '../../../shared/text/halfSpace';
import type { PageModel, TextRun } from '../../content/model';
import { noticesFor } from '../fonts/notices';
import { LONGEST_TEXT } from '../layout/layoutParagraph';
import { softEnds } from '../../paragraphs/softEnds';
import type { TextEdit } from '../layout/textEdit';
import type { PageState } from '../pageState';
import type { WrittenBox } from '../editing/describeBox';
import { layoutBasis } from '../../paragraphs/layoutBasis';
import { letterSpacing, paragraphRuns, type PageParagraph } from '../../paragraphs/runs';
import { ARABIC } from '../../base/scripts';
import { wordDivisions } from './dividedWords';
import { hasRowOfDots, withDotsFitted, withoutMostDots } from './dotLeaders';
import { drawnRuns, type DrawnRuns, type LetterFacts } from './drawnRuns';
import { fitParagraph } from './fitParagraph';
import type { FlownLine } from './flowLines';
import { leavesSignBehind } from './leftBehind';
import type { SetLetter } from './LineSpacing';
import { shapeAmong, shapeOf } from './joinedForms';
import { LetterFonts } from './LetterFonts';
import { letterLooks, type LetterLook } from './letterLooks';
import { findCompanions, movedAlong, type MovedAlong } from './movedAlong';
import { newInks, type NewInk } from './newInks';
import { oldLines, type OldLine } from './oldLetters';
import { readingSpace, turnedEnds } from './readingSpace';
import { levelsOf, type Level } from './sightOrder';
import { typedLetters, type TypedLetter } from './typedLetters';

export interface CopyPlan extends DrawnRuns {
  /**
   * For text that only its mark will keep together when the page is read again: ragged at its start, it would fall apart; and on
   * other text it would be read as one with that.
   */
  box?: WrittenBox;
  lines: PlannedLine[];
  /** Where they were given one, in layout space. */
  frame?: [left: number, right: number];
  notices: string[];
  /** It now runs into something else, or out of its room. */
  collides: boolean;
  /** Worked out when it is first asked for, as is the next one. */
  along(): MovedAlong;
  /** Words move away from a sign that stays, or onto it. */
  leavesSign(): boolean;
}

const ONE_WAY: Level = { level: 0, gapLevel: 0 };
/** In text sizes: as wide as most fonts have it, for a page that draws none. */
const USUAL_SPACE = 0.25;
/** Browsers say of each how it reads. */
const LATIN_LIGATURE = /^\p{Script=Latin}{2,3}$/u;

/** Nothing when the paragraph must be set anew. */
export async function planCopy({ pdf, model, paragraphs }: PageState, edit: TextEdit): Promise<CopyPlan | undefined> {
  const { paragraph, typed: text, width = 1, leading = 1 } = edit;
  if (!paragraph) return undefined;
  // Letters that say how they read were shaped as whole words, but for the ligatures of a text that was there before.
  const isShaped = ({ actualText }: TextRun) => actualText !== undefined && !LATIN_LIGATURE.test(actualText);
  if (paragraph.boxTag && paragraphRuns(paragraph).some(isShaped)) return undefined;
  // Setting it anew says what is wrong with these.
  if (!(width >= 1 && leading >= 1 && leading <= 1024 && text.length <= LONGEST_TEXT)) return undefined;
  const space = readingSpace(layoutBasis(model), paragraph.direction);
  const lines = oldLines(paragraph, space);
  if (!lines) return undefined;
  const soft = softEnds(model, paragraph, paragraphs).map(isSoft => isSoft && !edit.keepsLines);
  const typed = typedLetters(text, lines, soft, paragraph.boxTag !== undefined);
  if (typed.length === 0) return undefined;
  const fonts = new LetterFonts(pdf, model, paragraphs);
  dropMisshapen(typed, lines, fonts);
  const looks = letterLooks(model, edit, paragraph, lines, typed);
  const levels = await levelsOf(typed, paragraph.direction);
  const isFromRight = (place: number) => (paragraph.direction === 'rtl') === ((levels?.[place] ?? ONE_WAY).level % 2 === 0);
  const written = await newInks(pdf, model, fonts, typed, looks, isFromRight);
  if (!written) return undefined;

  const stops = stopsOf(edit, typed, paragraph, lines);
  const facts = new Map<SetLetter, LetterFacts>();
  const asTyped = typed.map((letter, index): SetLetter => {
    const [look, ink] = [looks[index]!, written.inks[index]];
    // A half-space is drawn over the letter before it.
    const inkWidth = ink && (letter.text === HALF_SPACE ? 0 : widthOf(model, look, ink));
    const width = inkWidth ?? look.scale * letter.old!.width + look.tracking;
    const isRestyled = look.scale !== 1 || look.tracking !== 0;
    const set = {
      ...letter,
      ...(levels?.[index] ?? ONE_WAY),
      old: ink ? undefined : letter.old,
      stop: stops.get(letter),
      width,
      scale: look.scale,
      isRestyled,
    };
    facts.set(set, { look, ink });
    return set;
  });
  const spaceWidth = spaceWidthIn(model, fonts, lines) ?? USUAL_SPACE * paragraph.dominantStyle.size;
  const writing = { spaceWidth, ...wordDivisions(pdf, model.pageIndex, paragraphs) };
  // Amid a paragraph, underscores are there to be written on.
  const areLeaders = lines.length === 1 || !asTyped.some(({ text }) => text === '_');
  const fitsDots = areLeaders && edit.width === undefined && edit.alignment === undefined && hasRowOfDots(asTyped);
  const dotsFittedIn = (begins: (letter: SetLetter) => boolean) =>
    linesOf(asTyped, begins).flatMap(line => withDotsFitted(line, lines, spaceWidth));
  const planWithin = (edge?: number): CopyPlan | number | undefined => {
    const fit = (letters: SetLetter[]) =>
      fitParagraph({ model, paragraphs, paragraph, edit, lines, soft, letters, writing }, edge);
    const startsOf = (letters: SetLetter[]) => fit(letters).flow.lines.map(line => line.letters[0]!.letter.at);
    // Dots give way to the words that come to stand before them, if that saves a line.
    const asDrawn = fitsDots ? startsOf(asTyped) : [];
    const needsRoom = asDrawn.length > lines.length;
    const starts = new Set(needsRoom ? startsOf(withoutMostDots(dotsFittedIn(({ after }) => after !== undefined))) : asDrawn);
    const letters = fitsDots ? dotsFittedIn(({ at }) => starts.has(at)) : asTyped;
    // A dot that was added is drawn like the one that it repeats.
    for (const letter of letters) facts.set(letter, facts.get(letter) ?? facts.get(asTyped.find(({ at }) => at === letter.at)!)!);
    const { flow, frame, reach, collides } = fit(letters);
    const shown = flow.lines.map(line => {
      const [left, right] = turnedEnds([line.left, line.right], space.isTurned);
      return { ...line, left, right };
    });
    const framed = frame && turnedEnds([frame.left, frame.left + frame.width], space.isTurned);
    const hasWrapped = edit.growth !== undefined && flow.added > 0;
    const taken = framed ?? (collides || hasWrapped ? turnedEnds(reach, space.isTurned) : undefined);
    const box = boxFor(edit, paragraph, shown, { wasWrapped: flow.added > 0, frame: taken, collides });
    const flown = { model, space, paragraph, lines, flow };
    let found: MovedAlong | undefined;
    const along = () =>
      (found ??= movedAlong(
        findCompanions(pdf, model)(paragraph, space, lines),
        space,
        flow,
        letter => facts.get(letter)!.look.like,
      ));
    const drawn = drawnRuns({ ...flown, fonts, facts, writesAll: box !== undefined && !paragraph.boxTag, along });
    if (typeof drawn !== 'object') return drawn;
    const told = { lines: plannedLines(text, shown), frame: framed, notices: noticesFor(written.standIns) };
    const leavesSign = () =>
      !paragraph.invisible && leavesSignBehind({ pdf, model, paragraphs }, flown, id => along().rules.has(id));
    return { ...drawn, ...told, box, collides, along, leavesSign };
  };
  const planned = planWithin();
  // A cell's border, a field or a drawing that is painted later may stand beside the text, or beside some of its lines.
  const isBeside = typeof planned === 'number' && lines.some(line => line.right <= planned);
  const plan = isBeside ? planWithin(planned) : planned;
  return typeof plan === 'object' ? plan : undefined;
}

function linesOf(letters: readonly SetLetter[], begins: (letter: SetLetter) => boolean): SetLetter[][] {
  const lines: SetLetter[][] = [];
  for (const letter of letters) {
    if (begins(letter) || lines.length === 0) lines.push([letter]);
    else lines.at(-1)!.push(letter);
  }
  return lines;
}

/** An Arabic letter that has got other neighbours may need another shape. */
function dropMisshapen(typed: TypedLetter[], lines: readonly OldLine[], fonts: LetterFonts): void {
  const misshapen = typed.filter(({ text, old }, index) => {
    if (!old || !ARABIC.test(text)) return false;
    const { letters } = lines[old.line]!;
    const shape = fonts.shapesVary(letters[old.place]!.glyphs[0]!.run.fontKey) ? shapeAmong : shapeOf;
    return shape(typed, index) !== shape(letters, old.place);
  });
  for (const letter of misshapen) letter.old = undefined;
}

function boxFor(
  { alignment, width, leading, growth, style }: TextEdit,
  paragraph: PageParagraph,
  lines: readonly FlownLine[],
  { wasWrapped, frame, collides }: { wasWrapped: boolean; frame: [left: number, right: number] | undefined; collides: boolean },
): WrittenBox | undefined {
  const { direction, layoutBBox } = paragraph;
  const side = alignment ?? paragraph.alignment;
  const isHeldAtStart = growthAnchor(side, direction) === growthAnchor(undefined, direction);
  // Lines that stand further apart for their size than they did may be read as paragraphs of their own, or with others.
  const isResized = leading !== undefined || (style !== undefined && style.size !== paragraph.dominantStyle.size);
  if (!paragraph.boxTag && !collides && !isResized && (isHeldAtStart || !frame)) return undefined;
  const autoWidth = growth !== undefined && width === undefined && !wasWrapped;
  const ink: typeof frame = [Math.min(...lines.map(line => line.left)), Math.max(...lines.map(line => line.right))];
  const [left, right] = autoWidth ? ink : (frame ?? [layoutBBox[0], layoutBBox[2]]);
  const { baseline: lastBaseline } = lines.at(-1)!;
  return { left, right, lastBaseline, leading: leading ?? paragraph.leading, alignment: side, autoWidth };
}

/**
 * How far from its line's first letter each letter stands that a tab leads to. The text tells it from the blanks that are drawn before
 * that one, as Word draws a tab there.
 */
function stopsOf(
  edit: TextEdit,
  typed: readonly TypedLetter[],
  paragraph: PageParagraph,
  lines: readonly OldLine[],
): Map<TypedLetter, number> {
  const told = new Map(stopsIn(edit));
  const stops = new Map<TypedLetter, number>();
  if (told.size === 0 || paragraph.direction === 'rtl') return stops;
  let line = 0;
  for (const letter of typed) {
    line = letter.old?.line ?? line + Number(letter.after !== undefined && line + 1 < lines.length);
    const stop = told.get(letter.at);
    if (stop === undefined) continue;
    stops.set(letter, stop - (lines[line]!.left - paragraph.lines[line]!.layoutBBox[0]));
  }
  return stops;
}

/** By the place behind each space that stands for a tab, how far from its line's start that leads. */
function* stopsIn({ spans }: TextEdit): Generator<[at: number, stop: number]> {
  let at = 0;
  for (const { text, style } of spans) {
    at += text.length;
    if (style?.stop !== undefined) yield [at, style.stop];
  }
}

function widthOf(model: PageModel, { like, scale, tracking }: LetterLook, { code, font, size: times = 1 }: NewInk): number {
  const { run } = like.glyphs[0]!;
  const isUpright = font && model.fonts.get(run.fontKey)!.subtype === 'Type3';
  const size = isUpright ? run.userSize : Math.abs(run.size) * (run.hScale / 100) * run.userScale[0];
  return scale * times * ((code.width / 1000) * size + Math.max(0, letterSpacing(run))) + tracking;
}

/** As the font of the last line has it. */
function spaceWidthIn(model: PageModel, fonts: LetterFonts, lines: readonly OldLine[]): number | undefined {
  const { run } = lines.at(-1)!.letters[0]!.glyphs[0]!;
  const space = fonts.spaceIn(model.fonts.get(run.fontKey)!);
  return space && space.width > 0 ? (space.width / 1000) * Math.abs(run.size) * (run.hScale / 100) * run.userScale[0] : undefined;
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
