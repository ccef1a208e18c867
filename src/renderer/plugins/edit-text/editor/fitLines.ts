// Keeps the paragraph's own line breaks, and lets untouched lines stand exactly as the page has them.
import {
  commonMargin,
  indentOf,
  isKeptLine,
  keptDrops,
  keptIndents,
  MOST_STRETCHED,
  NARROWEST,
  startsAtEdge,
} from '../../../../shared/text/lineFitting';
import { sameStyle } from '../session/editRequest';
import type { TextSession } from '../session/TextSession';
import { stopVariable } from './editorNodes';
import { frameBox, frameGeometry } from './frameGeometry';
import { editorLines } from './paragraphContent';
import { linesOf, type StyledText } from './styledText';

/** In text sizes. A line that is too wide by more would lose its spaces: its letters are narrowed instead. */
const MOST_TAKEN_FROM_A_SPACE = 0.08;
/** Their lines are filled between the letters, and have few spaces. */
const IDEOGRAPHS = /[\u3040-\u9fff]/;
/** Letters that join must not be pulled apart. */
const JOINED_LETTERS = /[\u0590-\u08ff\ufb1d-\ufefc]/;

/** Lengths are points. */
interface LineShape {
  indent: number;
  /** Of a line that is as it was. */
  width?: number;
  /** It is narrowed before it wraps. */
  staysWhole?: boolean;
  /** It ends at the frame's edge, like the lines around it. */
  isFlush?: boolean;
}

export function fitLines(editor: HTMLElement, session: TextSession, scale: number): void {
  const lines = [...editor.children] as HTMLElement[];
  const shapes = lineShapes(session);
  const { width } = frameGeometry(session);
  const hanging = (session.paragraph?.hangingIndent ?? 0) * scale;
  // All are measured in one layout: unwrapped and unfitted.
  for (const line of lines) line.style.cssText = 'width: max-content; white-space: pre';
  const naturalWidths = lines.map(line => parseFloat(getComputedStyle(line).width));
  const tabs = lines.map(line => tabWidths(line, scale));
  const { paragraph, leading, content } = session;
  const drops = paragraph?.leading === leading ? keptDrops(paragraph, content.text.split('\n')) : [];
  lines.forEach((line, index) => {
    const shape = shapes[index] ?? { indent: 0 };
    const indent = shape.indent * scale;
    const natural = tabs[index]!.reduce((sum, tab) => sum + tab.pixels, naturalWidths[index]!);
    const room = width * scale - indent;
    const spare = room - natural - 1;
    line.style.cssText = `padding-inline-start: ${hanging}px; text-indent: ${indent - hanging}px`;
    line.style.marginTop = `${(drops[index] ?? 0) * scale}px`;
    for (const { variable, pixels } of tabs[index]!) line.style.setProperty(variable, `${pixels}px`);
    // Wider spaces would push its words off their stops.
    const hasStops = tabs[index]!.length > 0;
    const isRightToLeft = paragraph?.direction === 'rtl';
    if (shape.width !== undefined) {
      line.style.whiteSpace = 'pre';
      const missing = shape.width * scale - natural;
      const squeeze = (shape.width * scale) / natural;
      const losesSpaces = -missing > MOST_TAKEN_FROM_A_SPACE * session.style.size * scale * spacesIn(line);
      if (hasStops) return;
      if (losesSpaces) narrow(line, squeeze, isRightToLeft);
      else if (spacesIn(line) === 0 || IDEOGRAPHS.test(line.textContent)) spreadLetters(line, missing);
      else spreadWords(line, missing);
    } else if (spare < 0) {
      if (shape.staysWhole && NARROWEST * natural <= room) narrow(line, (natural + spare) / natural, isRightToLeft);
      else if (shape.isFlush) line.style.textAlign = 'justify';
    } else if (shape.isFlush && !hasStops && spare <= MOST_STRETCHED * room) spreadWords(line, spare);
  });
}

/** By how much each space before a stop must be widened, in a line that is laid out without that. */
function tabWidths(line: HTMLElement, scale: number): { variable: string; pixels: number }[] {
  let added = 0;
  return [...line.querySelectorAll<HTMLElement>('[data-stop]')].map(space => {
    const stop = Number(space.dataset.stop);
    const pixels = Math.max(0, stop * scale - (space.offsetLeft + space.offsetWidth - line.offsetLeft) - added);
    added += pixels;
    return { variable: stopVariable(stop), pixels };
  });
}

function narrow(line: HTMLElement, factor: number, isRightToLeft: boolean): void {
  Object.assign(line.style, {
    width: `${100 / factor}%`,
    scale: `${factor} 1`,
    transformOrigin: isRightToLeft ? 'right' : 'left',
  });
}

const spacesIn = ({ textContent }: HTMLElement) => textContent.split(' ').length - 1;

function spreadWords(line: HTMLElement, pixels: number): void {
  if (spacesIn(line) > 0) line.style.wordSpacing = `${pixels / spacesIn(line)}px`;
}

function spreadLetters(line: HTMLElement, pixels: number): void {
  const text = line.textContent;
  if (text && !JOINED_LETTERS.test(text)) line.style.setProperty('--fit-spacing', `${pixels / text.length}px`);
}

function lineShapes(session: TextSession): LineShape[] {
  const { paragraph, alignment, content, original } = session;
  if (!paragraph) return [];
  const [left, , right] = frameBox(session);
  const { grows } = frameGeometry(session);
  const [before, now, drawn] = [linesOf(original), linesOf(content), editorLines(paragraph)];
  const isRightToLeft = paragraph.direction === 'rtl';
  const keepsFrame = session.width === undefined && alignment === paragraph.alignment;
  // Until the engine has planned other fonts, the edit may be one that is made in place.
  const staysInPlace =
    keepsFrame && !session.swap && now.length === before.length && sameStyle(session.style, paragraph.dominantStyle);
  const margins = paragraph.lines
    .slice(0, -1)
    .map(({ layoutBBox }) => (isRightToLeft ? layoutBBox[0] - left : right - layoutBBox[2]));
  const isBlock = keepsFrame && commonMargin(margins, paragraph.dominantStyle.size) !== undefined;
  const oldTexts = before.map(line => line.text.trim());
  const indents = grows || alignment !== paragraph.alignment ? [] : keptIndents(paragraph, content.text.split('\n'));

  return now.map((line, index) => {
    const isFlush = isBlock && index < now.length - 1;
    const staysWhole = session.width === undefined && isKeptLine(line.text.trim(), index, oldTexts);
    const own = staysInPlace ? drawn[index] : undefined;
    if (!own) return { indent: indents[index] ?? (index > 0 ? (paragraph.hangingIndent ?? 0) : 0), staysWhole, isFlush };
    const [from, , to] = own.layoutBBox;
    const indent = startsAtEdge(paragraph) && !grows ? indentOf(paragraph, own) : 0;
    return { indent, width: isSameLine(line, before[index]!) ? to - from : undefined, staysWhole, isFlush };
  });
}

function isSameLine(a: StyledText, b: StyledText): boolean {
  return a.text === b.text && a.marks.every((marks, index) => marks === b.marks[index]);
}
