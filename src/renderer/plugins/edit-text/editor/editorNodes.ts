// The editor's elements, one for each line, and the places in them as positions in its text.
import { linesOf, spansOf, type Marks, type StyledText, type TextRange } from './styledText';

export type Look = Partial<
  Record<'fontFamily' | 'fontSize' | 'fontWeight' | 'fontStyle' | 'color' | 'letterSpacing' | 'top', string>
>;

/** Leaves alone the lines that are right already, so that typing costs no caret and no spelling mark. True when one was not. */
export function drawLines(editor: HTMLElement, content: StyledText, lookOf: (marks: Marks) => Look): boolean {
  const wanted = linesOf(content).map(line => lineElement(line, lookOf));
  const present = [...editor.childNodes];
  const isRight = (node: Node | undefined, line: HTMLElement) =>
    node instanceof HTMLDivElement && node.innerHTML === line.innerHTML;
  if (present.length === wanted.length && wanted.every((line, index) => isRight(present[index], line))) return false;
  wanted.forEach((line, index) => {
    if (!present[index]) editor.append(line);
    else if (!isRight(present[index], line)) present[index].replaceWith(line);
  });
  for (const node of present.slice(wanted.length)) node.remove();
  return true;
}

/** Set on a line, it widens the space before that stop. */
export const stopVariable = (stop: number) => `--stop-${Math.round(100 * stop)}`;

function lineElement(line: StyledText, lookOf: (marks: Marks) => Look): HTMLElement {
  const element = document.createElement('div');
  for (const { text, style } of spansOf(line)) {
    if (!style) element.append(text);
    else {
      const piece = element.appendChild(Object.assign(document.createElement('span'), { textContent: text }));
      Object.assign(piece.style, lookOf(style));
      if (style.stop === undefined) continue;
      piece.dataset.stop = String(style.stop);
      piece.style.letterSpacing = `var(${stopVariable(style.stop)}, 0px)`;
    }
  }
  if (line.text === '') element.append(document.createElement('br'));
  return element;
}

export function shownText(editor: HTMLElement): string {
  return [...editor.childNodes].map(line => line.textContent).join('\n');
}

/** Nothing while the selection is elsewhere. */
export function selectedRange(editor: HTMLElement): TextRange | undefined {
  const selection = getSelection();
  const range = selection?.rangeCount ? selection.getRangeAt(0) : undefined;
  if (!range || !editor.contains(range.commonAncestorContainer)) return undefined;
  return {
    from: positionOf(editor, range.startContainer, range.startOffset),
    to: positionOf(editor, range.endContainer, range.endOffset),
  };
}

function positionOf(editor: HTMLElement, node: Node, offset: number): number {
  let position = 0;
  for (const [index, line] of editor.childNodes.entries()) {
    if (node === editor && offset === index) return position;
    if (line.contains(node)) {
      const before = new Range();
      before.setStart(line, 0);
      before.setEnd(node, offset);
      return position + before.toString().length;
    }
    position += line.textContent!.length + 1;
  }
  return Math.max(0, position - 1);
}

export function select(editor: HTMLElement, { from, to }: TextRange): void {
  getSelection()?.setBaseAndExtent(...placeOf(editor, from), ...placeOf(editor, to));
}

function placeOf(editor: HTMLElement, position: number): [node: Node, offset: number] {
  let rest = position;
  for (const line of editor.childNodes) {
    for (const text of textNodes(line)) {
      if (rest <= text.length) return [text, rest];
      rest -= text.length;
    }
    if (rest-- === 0) return [line, 0];
  }
  return [editor, editor.childNodes.length];
}

export function textNodes(node: Node): Text[] {
  return node instanceof Text ? [node] : [...node.childNodes].flatMap(textNodes);
}
