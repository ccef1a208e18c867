// Keeps the paragraph's own line breaks, and lets untouched lines stand exactly as the page has them.
import { commonMargin, isKeptLine, MOST_STRETCHED, NARROWEST } from '../../../../shared/text/lineFitting';
import { sameStyle } from '../session/editRequest';
import type { TextSession } from '../session/TextSession';
import { frameBox, frameGeometry } from './frameGeometry';
import { editorLines } from './paragraphContent';
import { linesOf, type StyledText } from './styledText';

/** In a stand-in font that is so much wider, a line would lose its spaces: its letters are narrowed instead. */
const NARROWED_BELOW = 0.95;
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
  lines.forEach((line, index) => {
    const shape = shapes[index] ?? { indent: 0 };
    const indent = shape.indent * scale;
    const natural = naturalWidths[index]!;
    const room = width * scale - indent;
    const spare = room - natural - 1;
    line.style.cssText = `padding-inline-start: ${hanging}px; text-indent: ${indent - hanging}px`;
    const isRightToLeft = session.paragraph?.direction === 'rtl';
    if (shape.width !== undefined) {
      line.style.whiteSpace = 'pre';
      const squeeze = (shape.width * scale) / natural;
      if (squeeze < NARROWED_BELOW) narrow(line, squeeze, isRightToLeft);
      else spread(line, shape.width * scale - natural);
    } else if (spare < 0) {
      if (shape.staysWhole && NARROWEST * natural <= room) narrow(line, (natural + spare) / natural, isRightToLeft);
      else if (shape.isFlush) line.style.textAlign = 'justify';
    } else if (shape.isFlush && spare <= MOST_STRETCHED * room) spread(line, spare);
  });
}

function narrow(line: HTMLElement, factor: number, isRightToLeft: boolean): void {
  Object.assign(line.style, {
    width: `${100 / factor}%`,
    scale: `${factor} 1`,
    transformOrigin: isRightToLeft ? 'right' : 'left',
  });
}

function spread(line: HTMLElement, pixels: number): void {
  const text = line.textContent ?? '';
  const spaces = text.split(' ').length - 1;
  if (text.trim() === '') return;
  if (spaces > 0) line.style.wordSpacing = `${pixels / spaces}px`;
  else if (!JOINED_LETTERS.test(text)) line.style.setProperty('--fit-spacing', `${pixels / text.length}px`);
}

function lineShapes(session: TextSession): LineShape[] {
  const { paragraph, alignment, content, original } = session;
  if (!paragraph) return [];
  const [left, , right] = frameBox(session);
  const { grows } = frameGeometry(session);
  const [before, now, drawn] = [linesOf(original), linesOf(content), editorLines(paragraph)];
  const isRightToLeft = paragraph.direction === 'rtl';
  const startsAtEdge = alignment === 'justified' || alignment === (isRightToLeft ? 'right' : 'left');
  const keepsFrame = session.width === undefined && alignment === paragraph.alignment;
  // Until the engine has planned other fonts, the edit may be one that is made in place.
  const staysInPlace =
    keepsFrame && !session.swap && now.length === before.length && sameStyle(session.style, paragraph.dominantStyle);
  const margins = paragraph.lines
    .slice(0, -1)
    .map(({ layoutBBox }) => (isRightToLeft ? layoutBBox[0] - left : right - layoutBBox[2]));
  const isBlock = keepsFrame && commonMargin(margins, paragraph.dominantStyle.size) !== undefined;
  const oldTexts = before.map(line => line.text.trim());

  return now.map((line, index) => {
    const isFlush = isBlock && index < now.length - 1;
    const staysWhole = !grows && session.width === undefined && isKeptLine(line.text.trim(), index, oldTexts);
    const own = staysInPlace ? drawn[index] : undefined;
    if (!own) return { indent: index > 0 ? (paragraph.hangingIndent ?? 0) : 0, staysWhole, isFlush };
    const [from, , to] = own.layoutBBox;
    const indent = startsAtEdge && !grows ? (isRightToLeft ? right - to : from - left) : 0;
    return { indent, width: isSameLine(line, before[index]!) ? to - from : undefined, staysWhole, isFlush };
  });
}

function isSameLine(a: StyledText, b: StyledText): boolean {
  return a.text === b.text && a.marks.every((marks, index) => marks === b.marks[index]);
}
