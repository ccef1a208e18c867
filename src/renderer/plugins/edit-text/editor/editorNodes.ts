// The editor's elements, one for each row, and the places in them as positions in its text.
import { asOneLine } from '../../../../shared/text/softEnds';
import type { Row } from './shownLines';
import { NO_MARKS, sliced, spansOf, type Marks, type StyledText, type TextRange } from './styledText';

export type Look = Partial<
  Record<'fontFamily' | 'fontSize' | 'fontWeight' | 'fontStyle' | 'color' | 'letterSpacing' | 'top', string>
>;

interface DrawnRow {
  element: Node;
  seam: string;
}
/** By editor. Of rows that the browser has joined since, the first one's element remains. */
const drawnRows = new WeakMap<HTMLElement, DrawnRow[]>();

/** Leaves alone the rows that are right already, so that typing costs no caret and no spelling mark. True when one was not. */
export function drawRows(editor: HTMLElement, content: StyledText, rows: Row[], lookOf: (marks: Marks) => Look): boolean {
  const shown = asOneLine(content.text);
  const wanted = rows.map(({ from, to }) => {
    const element = rowElement(sliced(content, from, to), lookOf);
    if (isUnseen(shown[from - 1])) setHalfApart(element, 'first');
    if (isUnseen(shown[to])) setHalfApart(element, 'last');
    return element;
  });
  const present = [...editor.childNodes];
  const isRight = (node: Node | undefined, row: HTMLElement) =>
    node instanceof HTMLDivElement && node.innerHTML === row.innerHTML;
  const areRight = present.length === wanted.length && wanted.every((row, index) => isRight(present[index], row));
  if (!areRight) {
    wanted.forEach((row, index) => {
      if (!present[index]) editor.append(row);
      else if (!isRight(present[index], row)) present[index].replaceWith(row);
    });
    for (const node of present.slice(wanted.length)) node.remove();
  }
  drawnRows.set(
    editor,
    [...editor.childNodes].map((element, index) => ({ element, seam: rows[index]!.seam })),
  );
  return !areRight;
}

/** Set on a row, it widens the space before that stop. */
export const stopVariable = (stop: number) => `--stop-${Math.round(100 * stop)}`;

/** Where a font lacks letters, the browser takes quadratic time to break a long text of one node into lines. */
const nodesOf = (text: string) => text.match(/[^]{1,500}(?= )|[^]{1,500}/gu) ?? [];

function rowElement(row: StyledText, lookOf: (marks: Marks) => Look): HTMLElement {
  const element = document.createElement('div');
  const shown = { text: asOneLine(row.text), marks: row.marks };
  const end = shown.text.trimEnd().length;
  for (const { text, style } of spansOf(sliced(shown, 0, end))) {
    if (!style) element.append(...nodesOf(text));
    else {
      const piece = element.appendChild(document.createElement('span'));
      piece.append(...nodesOf(text));
      Object.assign(piece.style, lookOf(style));
      if (style.stop === undefined) continue;
      piece.dataset.stop = String(style.stop);
      piece.style.letterSpacing = `var(${stopVariable(style.stop)}, 0px)`;
    }
  }
  // The engine's widths are without them.
  if (end < shown.text.length) {
    const blanks = element.appendChild(Object.assign(document.createElement('span'), { textContent: shown.text.slice(end) }));
    blanks.dataset.blanks = '';
    if (shown.marks[end] !== NO_MARKS) Object.assign(blanks.style, lookOf(shown.marks[end]!));
  }
  if (row.text === '') element.append(document.createElement('br'));
  return element;
}

/** Of a word that a hyphen divides between two rows, the browser would mark each half as misspelt. */
function setHalfApart(row: HTMLElement, place: 'first' | 'last'): void {
  const text = textNodes(row).at(place === 'first' ? 0 : -1);
  const half = (place === 'first' ? /^\p{L}+/u : /\p{L}+\P{L}$/u).exec(text?.data ?? '');
  if (!text || !half) return;
  const range = new Range();
  range.setStart(text, half.index);
  range.setEnd(text, half.index + half[0].length);
  const apart = document.createElement('span');
  apart.dataset.half = place;
  range.surroundContents(apart);
}

/** With the browser's changes since it was drawn. */
export function shownText(editor: HTMLElement): string {
  const seams = seamsOf(editor);
  return [...editor.childNodes].map((row, index) => row.textContent + seams[index]!).join('');
}

/** What stands behind each row. */
function seamsOf(editor: HTMLElement): string[] {
  const drawn = drawnRows.get(editor) ?? [];
  const rows = [...editor.childNodes];
  return rows.map((_, index) => {
    if (index === rows.length - 1) return '';
    const next = drawn.findIndex(({ element }) => element === rows[index + 1]);
    return next > 0 ? drawn[next - 1]!.seam : '\n';
  });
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

export const isUnseen = (letter = '') => /[\u2060\u200b]/.test(letter);

/** Of the end of the selection that the keys move. */
export function focusPosition(editor: HTMLElement): number {
  const { focusNode, focusOffset } = getSelection()!;
  return editor.contains(focusNode) ? positionOf(editor, focusNode!, focusOffset) : 0;
}

export function moveFocus(editor: HTMLElement, position: number, isExtending: boolean): void {
  const place = placeOf(editor, position);
  if (isExtending) getSelection()?.extend(...place);
  else getSelection()?.collapse(...place);
}

function positionOf(editor: HTMLElement, node: Node, offset: number): number {
  const seams = seamsOf(editor);
  let position = 0;
  for (const [index, row] of editor.childNodes.entries()) {
    if (node === editor && offset === index) return position;
    if (row.contains(node)) {
      const before = new Range();
      before.setStart(row, 0);
      before.setEnd(node, offset);
      return position + before.toString().length;
    }
    position += row.textContent!.length + seams[index]!.length;
  }
  return position;
}

export function select(editor: HTMLElement, { from, to }: TextRange): void {
  getSelection()?.setBaseAndExtent(...placeOf(editor, from), ...placeOf(editor, to));
}

function placeOf(editor: HTMLElement, position: number): [node: Node, offset: number] {
  const seams = seamsOf(editor);
  let rest = position;
  for (const [index, row] of editor.childNodes.entries()) {
    const { length } = row.textContent!;
    const isLast = index === seams.length - 1;
    // Where nothing stands between two rows, the next one's start is meant.
    if (rest < length || (rest === length && (isLast || seams[index]))) return placeInRow(row, rest);
    rest -= length + seams[index]!.length;
  }
  return [editor, editor.childNodes.length];
}

function placeInRow(row: Node, position: number): [node: Node, offset: number] {
  let rest = position;
  for (const text of textNodes(row)) {
    if (rest <= text.length) return [text, rest];
    rest -= text.length;
  }
  return [row, 0];
}

export function textNodes(node: Node): Text[] {
  return node instanceof Text ? [node] : [...node.childNodes].flatMap(textNodes);
}
