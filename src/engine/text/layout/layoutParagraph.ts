// Sets an edit's text in lines of shaped glyphs, in layout space.
import type { PDFDocument } from 'mupdf';
import { growthAnchor, growthBox } from '../../../shared/text/growth';
import { keptDrops, keptIndents, MOST_STRETCHED, NARROWEST } from './lineFitting';
import type { Alignment, TextDirection } from '../../../shared/text/paragraphs';
import type { PageModel } from '../../content/model';
import { noticesFor } from '../fonts/notices';
import { layoutBasis } from '../../paragraphs/layoutBasis';
import { isNumberMarker } from '../../paragraphs/listMarkers';
import { WIDEST_FRAME } from '../../paragraphs/storedBoxes';
import { ARABIC_OR_HEBREW } from '../../base/scripts';
import { loadBidi, type BidiText } from '../shaping/bidi';
import { loadShaper } from '../shaping/shape';
import { breakLines, type LineRange } from './breakLines';
import { condensed, rangeShaper, widthOfRuns, withSpacesWidened, type ShapedRun } from './laidRuns';
import { byLineStart, flushMargin, keptLinesOf } from './oldLines';
import { segmentsOf } from './segments';
import { checkedStyle, styledTexts } from './styles';
import type { TextEdit } from './textEdit';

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
  /** Of the lines that keep an old one, by their start. */
  indents: Map<number, number | undefined>;
  /** How far a line may reach past its room. */
  slack: number;
  runsOf(start: number, end: number): ShapedRun[];
  /** The old lines that may be drawn narrower to stay whole: the end of each, by its start. */
  keptLines: Map<number, number>;
  /** When the old lines made a block: how far inside the frame they ended. */
  flushMargin: number | undefined;
}

export const LONGEST_TEXT = 100_000;

export async function layoutParagraph(pdf: PDFDocument, model: PageModel, edit: TextEdit): Promise<ParagraphLayout> {
  const { paragraph } = edit;
  const { size } = checkedStyle(edit.baseStyle);
  const direction = paragraph?.direction ?? directionOfNewText(edit.text);
  const frame = frameOf(edit, direction);
  const leading = edit.leading ?? paragraph?.leading ?? 1.2 * size;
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
  const keepsWidth = paragraph !== undefined && edit.width === undefined;
  const setting: Setting = {
    ...frame,
    text,
    direction,
    bidi,
    hangingIndent: Math.min(paragraph?.hangingIndent ?? 0, frame.width - 1),
    indents: paragraph && !edit.alignment && !edit.growth ? byLineStart(text, typed => keptIndents(paragraph, typed)) : new Map(),
    slack: paragraph && !edit.growth ? Math.min(0.25 * size, 3) : 0.01,
    runsOf,
    keptLines: keepsWidth ? keptLinesOf(paragraph, text) : new Map(),
    flushMargin:
      keepsWidth && !edit.alignment && !edit.growth ? flushMargin(paragraph, layoutBasis(model).userToLayout) : undefined,
  };

  const drops = paragraph && edit.leading === undefined ? byLineStart(text, typed => keptDrops(paragraph, typed)) : undefined;
  const ranges = breakLines(text, (start, end) => fits(setting, start, end));
  let baseline = edit.firstBaseline - leading;
  const lines = ranges.map(range => placeLine(setting, range, (baseline += leading + (drops?.get(range.start) ?? 0))));
  return {
    left: setting.left,
    width: setting.width,
    alignment: setting.alignment,
    lines,
    leading,
    wrapped: ranges.some(range => range.ending === 'wrap'),
    numberStop: stop?.x,
    notices: noticesFor(segments),
  };
}

function directionOfNewText(text: string): TextDirection {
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
    ? { space: number.length, x: paragraph.numberStop }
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

function roomAt({ width, hangingIndent, indents }: Setting, start: number): number {
  return Math.max(1, width - (indents.get(start) ?? (start > 0 ? hangingIndent : 0)));
}

function fits(setting: Setting, start: number, end: number): boolean {
  return staysWhole(setting, start) || widthOfRuns(setting.runsOf(start, end)) <= roomAt(setting, start) + setting.slack;
}

function staysWhole(setting: Setting, start: number): boolean {
  const end = setting.keptLines.get(start);
  return end !== undefined && NARROWEST * widthOfRuns(setting.runsOf(start, end)) <= roomAt(setting, start);
}

function indentFor(alignment: Alignment, spare: number): number {
  return { left: 0, justified: 0, centre: spare / 2, right: spare }[alignment];
}

/** The line's runs, drawn narrower or with wider spaces where it is to fill its room. */
function fittedRuns(setting: Setting, { start, end, ending }: LineRange): ShapedRun[] {
  const { text, alignment, slack, flushMargin } = setting;
  const runs = setting.runsOf(start, end);
  const natural = widthOfRuns(runs);
  const spare = roomAt(setting, start) - (flushMargin ?? 0) - natural;
  if (spare < 0) {
    const mayOvershoot = flushMargin === undefined && spare >= -slack;
    return !mayOvershoot && staysWhole(setting, start) ? condensed(runs, (natural + spare) / natural) : runs;
  }
  if (runs.some(run => run.style.stop !== undefined) && ending !== 'wrap') return runs;
  const staysFlush = flushMargin !== undefined && ending !== 'end' && spare <= MOST_STRETCHED * setting.width;
  if (!staysFlush && !(alignment === 'justified' && ending === 'wrap')) return runs;
  const spaces = text.slice(start, end).split(' ').length - 1;
  return withSpacesWidened(runs, () => spare / spaces);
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
