// Sets an edit's text in lines of shaped glyphs, in layout space.
import type { PDFDocument } from 'mupdf';
import { growthAnchor, growthBox } from '../../../shared/text/growth';
import type { Alignment, TextDirection } from '../../../shared/text/paragraphs';
import type { PageModel } from '../../content/model';
import { noticesFor } from '../fonts/notices';
import { isNumberMarker } from '../../paragraphs/listMarkers';
import { WIDEST_FRAME } from '../../paragraphs/storedBoxes';
import { ARABIC_OR_HEBREW } from '../../base/scripts';
import { loadBidi, type BidiText } from '../shaping/bidi';
import { loadShaper } from '../shaping/shape';
import { breakLines, type LineRange } from './breakLines';
import { condensed, rangeShaper, widthOfRuns, withSpacesWidened, type ShapedRun } from './laidRuns';
import { segmentsOf } from './segments';
import { checkedStyle, styledTexts } from './styles';
import type { TextEdit } from './textEdit';
import type { PageParagraph } from '../../paragraphs/runs';

export interface LaidRun extends ShapedRun {
  x: number;
}

export interface LaidLine {
  /** Its stretch of the text, without trailing white space. */
  start: number;
  end: number;
  baseline: number;
  /** In logical order. */
  runs: LaidRun[];
  left: number;
  right: number;
  /** It is wider than its room. */
  overflows: boolean;
}

export interface ParagraphLayout extends Frame {
  lines: LaidLine[];
  leading: number;
  /** Some line was broken because it didn't fit. */
  wrapped: boolean;
  /** The paragraph's, when it was applied. */
  numberStop?: number;
  notices: string[];
}

interface Frame {
  left: number;
  width: number;
  alignment: Alignment;
}

/** What breaking and placing both need. */
interface Setting extends Frame {
  text: string;
  direction: TextDirection;
  bidi: BidiText;
  hangingIndent: number;
  firstIndent: number;
  /** How far a ragged line may reach past its room. */
  slack: number;
  runsOf(start: number, end: number): ShapedRun[];
}

export const LONGEST_TEXT = 100_000;
/** In text sizes, from one baseline of a new box to the next: as most word processors set single-spaced text. */
const USUAL_LEADING = 1.2;
/** In text sizes, about the width of a space: nobody sees that a ragged line ends so much further out than the longest. */
const FURTHEST_OUT = 0.25;
/** Where another font is wider, all letters are drawn narrower, down to this share, before the old lines break elsewhere. */
const NARROWEST = 0.82;
/** So much narrower they become for a new word, before words flow on into the next line. */
const NARROWER_FOR_WORD = 0.94;

export async function layoutParagraph(pdf: PDFDocument, model: PageModel, edit: TextEdit): Promise<ParagraphLayout> {
  const { paragraph } = edit;
  const { size } = checkedStyle(edit.baseStyle);
  const direction = directionOf(edit);
  const frame = frameOf(edit, direction);
  const leading = edit.leading ?? paragraph?.leading ?? USUAL_LEADING * size;
  if (!(frame.width >= 1 && frame.width <= WIDEST_FRAME && leading >= 1 && leading <= 1024))
    throw new Error('Invalid paragraph dimensions.');
  if (edit.text.length > LONGEST_TEXT) throw new Error('This paragraph is too long to edit in one operation.');

  const texts = styledTexts(model, edit);
  const text = texts.map(styled => styled.text).join('');
  const bidi = (await loadBidi()).analyse(text, direction);
  const segments = await segmentsOf(pdf, model, texts, bidi.levels);
  const stop = numberStopOf(edit, text, direction, frame.alignment);
  const tabs = segments.flatMap(({ start, style }) => (style.stop === undefined ? [] : { space: start, x: style.stop }));
  const shaped = rangeShaper(await loadShaper(), segments);
  const runsOf = withStops(shaped, text, stop ? [stop, ...tabs] : tabs);
  const natural: Setting = {
    ...frame,
    text,
    direction,
    bidi,
    hangingIndent: Math.max(0, Math.min(paragraph?.hangingIndent ?? 0, frame.width - 1)),
    firstIndent: paragraph && !edit.alignment && !edit.growth ? firstIndentOf(paragraph) : 0,
    slack: paragraph && !edit.growth && frame.alignment !== 'justified' ? Math.min(FURTHEST_OUT * size, 3) : 0.01,
    runsOf,
  };
  const stretch = paragraph && !paragraph.boxTag && edit.width === undefined ? stretchFor(natural, paragraph, edit.typed) : 1;
  const setting =
    stretch < 1 ? { ...natural, runsOf: (start: number, end: number) => condensed(runsOf(start, end), stretch) } : natural;

  const isReset = edit.width !== undefined || edit.alignment !== undefined;
  const oldEnds = isReset ? [] : Array.from(edit.typed.matchAll(/\u2028/g), ({ index }) => index + 1);
  const ranges = breakLines(text, (start, end) => fits(setting, start, end), new Set(oldEnds));
  const lines = ranges.map((range, index) => placeLine(setting, range, edit.firstBaseline + index * leading));
  return {
    left: setting.left,
    width: setting.width,
    alignment: setting.alignment,
    lines,
    leading,
    wrapped: ranges.some(range => range.ending === 'wrap'),
    numberStop: stop && stop.x + natural.firstIndent,
    notices: noticesFor(segments),
  };
}

export function directionOf({ paragraph, text }: TextEdit): TextDirection {
  if (paragraph) return paragraph.direction;
  const first = new RegExp(`\\p{L}|${ARABIC_OR_HEBREW.source}`, 'u').exec(text)?.[0] ?? '';
  return ARABIC_OR_HEBREW.test(first) ? 'rtl' : 'ltr';
}

function frameOf({ paragraph, growth, frame, width, alignment: asked }: TextEdit, direction: TextDirection): Frame {
  const alignment = asked ?? paragraph?.alignment;
  if (!growth)
    return { left: frame[0], width: width ?? frame[2] - frame[0], alignment: alignment ?? growthAnchor(undefined, direction) };
  const anchor = growthAnchor(alignment, paragraph?.direction ?? 'ltr');
  const box = growthBox(growth, anchor);
  return { left: box.left, width: Math.max(1, box.width), alignment: anchor };
}

/** `space` is the offset of a tab's space, or that after an item's number; `x` is where in its line the text after it starts. */
interface Stop {
  space: number;
  x: number;
}

function numberStopOf({ paragraph }: TextEdit, text: string, direction: TextDirection, alignment: Alignment): Stop | undefined {
  const number = /^(\S{1,8}) /.exec(text)?.[1] ?? '';
  const startsAtLeft = direction === 'ltr' && (alignment === 'left' || alignment === 'justified');
  return paragraph?.numberStop && startsAtLeft && isNumberMarker(number)
    ? { space: number.length, x: paragraph.numberStop - firstIndentOf(paragraph) }
    : undefined;
}

/** The stops come in the order of the text. */
function withStops(runsOf: Setting['runsOf'], text: string, stops: Stop[]): Setting['runsOf'] {
  if (stops.length === 0) return runsOf;
  const extras = new Map<number, number>();
  const widened: Setting['runsOf'] = (start, end) => withSpacesWidened(runsOf(start, end), offset => extras.get(offset) ?? 0);
  for (const { space, x } of stops) {
    const reach = widthOfRuns(widened(text.lastIndexOf('\n', space) + 1, space + 1));
    extras.set(space, (extras.get(space) ?? 0) + Math.max(0, x - reach));
  }
  return widened;
}

/** How far the first line begins inside the frame. */
function firstIndentOf({ alignment, direction, layoutBBox: frame, lines }: PageParagraph): number {
  const [left, , right] = lines[0]!.layoutBBox;
  if (direction === 'rtl') return alignment === 'right' || alignment === 'justified' ? frame[2] - right : 0;
  return alignment === 'left' || alignment === 'justified' ? left - frame[0] : 0;
}

/** To which share all letters are narrowed, so that the old lines break where they did. */
function stretchFor(setting: Setting, { lines }: PageParagraph, typed: string): number {
  const old = new Set(lines.map(line => line.text.trim()));
  const now = Array.from(typed.matchAll(/[^\n\u2028]+/g), ({ 0: line, index: start }) => {
    const end = start + line.trimEnd().length;
    const share = (roomAt(setting, start) + setting.slack) / widthOfRuns(setting.runsOf(start, end));
    return { share, isOld: old.has(line.trim()) };
  });
  const least = (some: typeof now) => Math.min(1, ...some.map(({ share }) => share));
  const [all, left] = [least(now), least(now.filter(({ isOld }) => isOld))];
  if (all >= NARROWEST && (all >= NARROWER_FOR_WORD * left || lines.length === 1)) return all;
  return left >= NARROWEST ? left : 1;
}

function roomAt({ width, hangingIndent, firstIndent }: Setting, start: number): number {
  return Math.max(1, width - (start > 0 ? hangingIndent : firstIndent));
}

function fits(setting: Setting, start: number, end: number): boolean {
  return widthOfRuns(setting.runsOf(start, end)) <= roomAt(setting, start) + setting.slack + 0.01;
}

function indentFor(alignment: Alignment, spare: number): number {
  return { left: 0, justified: 0, centre: spare / 2, right: spare }[alignment];
}

/** With wider spaces where the line is to fill its room. */
function fittedRuns(setting: Setting, { start, end, ending }: LineRange): ShapedRun[] {
  const runs = setting.runsOf(start, end);
  const spare = roomAt(setting, start) - widthOfRuns(runs);
  const spaces = setting.text.slice(start, end).split(' ').length - 1;
  const isFilled = setting.alignment === 'justified' && ending === 'wrap' && spare > 0 && spaces > 0;
  return isFilled ? withSpacesWidened(runs, () => spare / spaces) : runs;
}

function placeLine(setting: Setting, range: LineRange, baseline: number): LaidLine {
  const { alignment, direction, slack } = setting;
  const { start, end } = range;
  const room = roomAt(setting, start);
  const runs = fittedRuns(setting, range);
  const width = widthOfRuns(runs);

  // A justified line that isn't stretched keeps to the side at which its reading starts.
  const side = alignment === 'justified' ? growthAnchor(alignment, direction) : alignment;
  const left = setting.left + (direction === 'rtl' ? 0 : setting.width - room) + indentFor(side, room - width);
  const order = setting.bidi.visualOrder(start, end);
  const laid = runs.map(run => ({ ...run, x: 0 }));
  let x = left;
  for (const run of laid.toSorted((a, b) => order.indexOf(a.start) - order.indexOf(b.start))) {
    run.x = x;
    x += run.width;
  }
  return { start, end, baseline, runs: laid, left, right: x, overflows: width > room + slack + 0.01 };
}
