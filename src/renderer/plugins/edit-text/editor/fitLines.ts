// Keeps the paragraph's own line breaks, and lets untouched lines stand exactly as the page has them.
import { sameStyle } from '../session/editRequest';
import type { TextSession } from '../session/TextSession';
import { frameBox, frameGeometry } from './frameGeometry';
import { editorLines } from './paragraphContent';
import { linesOf, type StyledText } from './styledText';

/** Of the room. A line that is wider by more wraps. */
const MOST_SQUEEZE = 0.08;
/** In a stand-in font that is so much wider, a line would lose its spaces: its letters are narrowed instead. */
const NARROWED_BELOW = 0.95;
/** Letters that join must not be pulled apart. */
const JOINED_LETTERS = /[\u0590-\u08ff\ufb1d-\ufefc]/;

/** In points. `width` is there for a line that is as it was. */
interface LineShape {
  indent?: number;
  width?: number;
}

export function fitLines(editor: HTMLElement, session: TextSession, scale: number): void {
  const lines = [...editor.children] as HTMLElement[];
  const shapes = lineShapes(session);
  const { width, grows } = frameGeometry(session);
  const hanging = (session.paragraph?.hangingIndent ?? 0) * scale;
  // All are measured in one layout: unwrapped and unfitted.
  for (const line of lines) line.style.cssText = 'width: max-content; white-space: pre';
  const naturalWidths = lines.map(line => parseFloat(getComputedStyle(line).width));
  lines.forEach((line, index) => {
    const shape = shapes[index] ?? {};
    const indent = (shape.indent ?? 0) * scale;
    const natural = naturalWidths[index]!;
    const room = width * scale - indent;
    line.style.cssText = `padding-inline-start: ${hanging}px; text-indent: ${indent - hanging}px`;
    const excess = natural - room + 1;
    if (shape.width !== undefined) {
      line.style.whiteSpace = 'pre';
      const squeeze = Math.min(1, (shape.width * scale) / natural);
      if (squeeze >= NARROWED_BELOW) spread(line, shape.width * scale - natural);
      else narrow(line, squeeze, session.paragraph?.direction === 'rtl');
    } else if (!grows && excess > 0 && excess <= MOST_SQUEEZE * room) spread(line, -excess);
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
  if (!paragraph || alignment !== paragraph.alignment) return [];
  const [left, , right] = frameBox(session);
  const [before, now] = [linesOf(original), linesOf(content)];
  const keepsLook = session.width === undefined && sameStyle(session.style, paragraph.dominantStyle) && !session.swap;
  const isRightToLeft = paragraph.direction === 'rtl';
  const startsAtEdge = alignment === 'justified' || alignment === (isRightToLeft ? 'right' : 'left');
  const drawn = editorLines(paragraph);
  const isIndented = startsAtEdge && !frameGeometry(session).grows;
  return now.map((line, index) => {
    const own = index === 0 || now.length === before.length ? drawn[index] : undefined;
    if (!own) return {};
    const [from, , to] = own.layoutBBox;
    return {
      indent: isIndented ? (isRightToLeft ? right - to : from - left) : 0,
      width: keepsLook && isSameLine(line, before[index]!) ? to - from : undefined,
    };
  });
}

function isSameLine(a: StyledText, b: StyledText): boolean {
  return a.text === b.text && a.marks.every((marks, index) => marks === b.marks[index]);
}
