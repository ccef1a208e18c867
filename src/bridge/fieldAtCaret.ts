// Finds the word at the caret of the focused field. The browser marks wrong words, but tells nobody which they are.
import type { FieldAtCaret } from '../shared/bridgeMessages';

/** As the browser's checker sees it: "isn't" and "example.org" are one word each, "well-known" is two. A soft hyphen parts none. */
const WORD = /[\p{L}\p{M}\p{N}]+(?:['’.:\u00ad]\p{L}[\p{L}\p{M}\p{N}]*)*/gu;

/** The text of a field, and the places in it where the selection starts and ends. */
interface FieldText {
  text: string;
  start: number;
  end: number;
  select(start: number, end: number): void;
}

export function fieldAtCaret(): FieldAtCaret | null {
  const field = focusedField();
  if (!field) return null;
  const isSecret = field.matches('input[type="password"]');
  return {
    word: (field.spellcheck && !isSecret && wordAtCaret(field)?.word) || '',
    canCopy: !isSecret && Boolean(getSelection()?.toString()),
    hasText: Boolean(isControl(field) ? field.value : field.textContent),
  };
}

export function selectWordAtCaret(word: string): boolean {
  const field = focusedField();
  const found = field && wordAtCaret(field);
  if (found?.word !== word) return false;
  found.select();
  return true;
}

function focusedField(): HTMLElement | undefined {
  const focused = document.activeElement;
  return focused instanceof HTMLElement && focused.matches(':read-write') ? focused : undefined;
}

function isControl(field: HTMLElement): field is HTMLInputElement | HTMLTextAreaElement {
  return field instanceof HTMLInputElement || field instanceof HTMLTextAreaElement;
}

/** A selection that reaches beyond one word has no word. */
function wordAtCaret(field: HTMLElement): { word: string; select(): void } | undefined {
  const content = isControl(field) ? textOfControl(field) : textOfEditable(field);
  if (!content) return undefined;
  for (const { 0: word, index } of content.text.matchAll(WORD)) {
    const end = index + word.length;
    if (index <= content.start && content.end <= end) return { word, select: () => content.select(index, end) };
  }
  return undefined;
}

/** Fields for numbers and e-mail addresses don't tell where their caret is. */
function textOfControl(field: HTMLInputElement | HTMLTextAreaElement): FieldText | undefined {
  const { value: text, selectionStart: start, selectionEnd: end } = field;
  if (start === null || end === null) return undefined;
  return { text, start, end, select: (from, to) => field.setSelectionRange(from, to) };
}

/** A word may run through several nodes, as when half of it is bold. */
function textOfEditable(field: HTMLElement): FieldText | undefined {
  const selection = getSelection();
  if (!selection?.rangeCount) return undefined;
  const { text, runs } = textRuns(field);

  /** The place in `text` of a place in the tree. */
  function offsetOf(container: Node, offset: number): number {
    const own = runs.find(({ node }) => node === container);
    if (own) return own.start + offset;
    const before = new Range();
    before.setStart(field, 0);
    before.setEnd(container, offset);
    const last = runs.findLast(({ node }) => before.isPointInRange(node, node.length));
    const next = runs.find(({ node }) => container.childNodes[offset]?.contains(node));
    return next?.start ?? (last && container.contains(last.node) ? last.start + last.node.length : -1);
  }

  function select(from: number, to: number): void {
    const first = runs.findLast(({ start }) => start <= from)!;
    const last = runs.findLast(({ start }) => start < to)!;
    selection!.setBaseAndExtent(first.node, from - first.start, last.node, to - last.start);
  }

  const { startContainer, startOffset, endContainer, endOffset } = selection.getRangeAt(0);
  return { text, start: offsetOf(startContainer, startOffset), end: offsetOf(endContainer, endOffset), select };
}

/** The text with a line break wherever a line or a block ends, and where each text node starts in it. */
function textRuns(field: HTMLElement): { text: string; runs: { node: Text; start: number }[] } {
  let text = '';
  const runs: { node: Text; start: number }[] = [];
  function visit(node: Node): void {
    if (node instanceof Text) {
      runs.push({ node, start: text.length });
      text += node.data;
    } else if (node instanceof Element) {
      const edge = node instanceof HTMLBRElement || !getComputedStyle(node).display.startsWith('inline') ? '\n' : '';
      text += edge;
      node.childNodes.forEach(visit);
      text += edge;
    }
  }
  visit(field);
  return { text, runs };
}
