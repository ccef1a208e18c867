// Selecting a page's text. The selection is the browser's own, but the pointer sets it by the engine's glyph positions:
// no font of the system is as wide as the document's, and the browser's own dragging leaps about between lines.
import type { ClipboardEvent, MouseEvent as ReactMouseEvent } from 'react';
import { firstIndexWhere } from '../../../shared/firstIndexWhere';
import { eventToP } from '../../geometry';
import type { RuledTable } from '../../../shared/operations/core';
import { wordAround } from '../../../shared/text/wordAround';
import type { PageGeometry } from '../../host/types';
import { toast } from '../../state/ui';
import { pageIndexOf, pagesBetween } from '../pageElements';
import { copiedText } from './copiedText';
import { copyWholeText, wholeTextSelected } from './wholeText';
import type { CopiedTable } from './copiedTable';
import { besideRow, takenBetween, type Taken } from './selectedCells';
import { hitText, runsAcross, type Caret, type LineRange, type PlacedLine } from './textLines';

/** The text of every page of a selection has to stay in the window. */
const MOST_PAGES = 200;
/** While the pointer is outside, the viewer scrolls each frame by this share of its distance. */
const SCROLL_SHARE = 0.4;

/** What each text layer on screen shows. */
export const layerContents = new WeakMap<Element, LayerContents>();

interface LayerContents {
  page: PageGeometry;
  lines: PlacedLine[];
  /** None until they have been read. */
  ruled?: RuledTable[];
  /** Those that copying finds, drawn or not. None until the drawn ones have been read. */
  tables: CopiedTable[];
}

/** By its number on the page. */
export const lineElement = (layer: Element, line: number) => layer.querySelector(`.text-line[data-line="${line}"]`)!;

type Pointer = Pick<MouseEvent, 'clientX' | 'clientY'>;
type Boundary = [node: Node, offset: number];
/** What a press takes at once: nothing, a word or a line. */
interface Stretch {
  start: Boundary;
  end: Boundary;
  /** In a watermark, say. */
  isAcross?: boolean;
}

const beyond = (value: number, from: number, to: number) => Math.min(0, value - from) + Math.max(0, value - to);

function nearestLayer(viewer: Element, { clientX, clientY }: Pointer): HTMLElement | undefined {
  const distances = [...viewer.querySelectorAll<HTMLElement>('.text-layer:not(:empty)')].map(layer => {
    const { left, top, right, bottom } = layer.getBoundingClientRect();
    return { layer, distance: Math.hypot(beyond(clientX, left, right), beyond(clientY, top, bottom)) };
  });
  return distances.sort((a, b) => a.distance - b.distance)[0]?.layer;
}

function stretchAt(viewer: Element, pointer: Pointer, clicks: number, inText = false): Stretch | undefined {
  const layer = nearestLayer(viewer, pointer);
  const contents = layer && layerContents.get(layer);
  const point = contents && eventToP(contents.page, pointer, layer);
  const hit = point && hitText(contents.lines, point, inText);
  if (!hit) return undefined;
  const rowEnd = clicks === 1 ? besideRow(contents.lines, contents.tables, hit.caret.line, point) : undefined;
  const { line, offset } = rowEnd ?? hit.caret;
  const { text } = contents.lines[line]!;
  const node = lineElement(layer, line).firstChild!;
  const caret = { start: offset, end: offset };
  const word = () => wordAround(text, hit.character.offset) ?? caret;
  const { start, end } = clicks > 2 ? { start: 0, end: text.length } : clicks === 2 ? word() : caret;
  return { start: [node, start], end: [node, end], isAcross: runsAcross(contents.lines[line]!) };
}

function select(from: Stretch, to: Stretch): void {
  const [first, last] = [pageIndexOf(from.start[0]), pageIndexOf(to.start[0])];
  if (!from.start[0].isConnected || first === undefined || last === undefined || Math.abs(last - first) > MOST_PAGES) return;
  const origin = new Range();
  origin.setStart(...from.start);
  if (origin.comparePoint(...to.start) < 0) getSelection()!.setBaseAndExtent(...from.end, ...to.start);
  else getSelection()!.setBaseAndExtent(...from.start, ...to.end);
}

function anchorInText(): Stretch | undefined {
  const { anchorNode, anchorOffset } = getSelection()!;
  if (!anchorNode?.parentElement?.closest('.text-layer')) return undefined;
  return { start: [anchorNode, anchorOffset], end: [anchorNode, anchorOffset] };
}

/** Follows the pointer from a press on a text layer until its release. */
export function beginSelecting(press: ReactMouseEvent): void {
  const viewer = press.currentTarget.closest<HTMLElement>('.viewer');
  if (press.button !== 0 || !viewer) return;
  press.preventDefault();
  const clicks = press.detail;
  const pressed = stretchAt(viewer, press, clicks);
  const from = (press.shiftKey && anchorInText()) || pressed;
  viewer.focus({ preventScroll: true });
  if (!from || !pressed) return getSelection()!.removeAllRanges();
  select(from, pressed);
  // Beside a short line, a press meets the watermark behind the text. A drag from there into the text doesn't mean that.
  const besideText = stretchAt(viewer, press, clicks, true)!;

  let pointer: Pointer = press.nativeEvent;
  const extend = () => {
    const to = stretchAt(viewer, pointer, clicks, !pressed.isAcross);
    if (to) select(from === pressed && !to.isAcross ? besideText : from, to);
  };
  let frame = requestAnimationFrame(function scrollToPointer() {
    const { left, top, right, bottom } = viewer.getBoundingClientRect();
    const [dx, dy] = [beyond(pointer.clientX, left, right), beyond(pointer.clientY, top, bottom)];
    if (dx || dy) viewer.scrollBy(dx * SCROLL_SHARE, dy * SCROLL_SHARE);
    frame = requestAnimationFrame(scrollToPointer);
  });
  const drag = new AbortController();
  const { signal } = drag;
  const end = () => {
    cancelAnimationFrame(frame);
    drag.abort();
  };
  const follow = (move: MouseEvent) => {
    if (move.buttons === 0) return end(); // released where the window didn't hear of it
    pointer = move;
    extend();
  };
  window.addEventListener('mousemove', follow, { signal });
  viewer.addEventListener('scroll', extend, { signal });
  const release = () => {
    extend(); // the page's tables may have been read since the last move
    end();
  };
  window.addEventListener('mouseup', release, { signal, capture: true });
  window.addEventListener('blur', end, { signal });
}

function offsetWithin(line: Element, node: Node, offset: number): number {
  const before = new Range();
  before.setStart(line, 0);
  before.setEnd(node, offset);
  return before.toString().length;
}

function caretAt(layer: Element, node: Node, offset: number): Caret | undefined {
  const line = (node instanceof Element ? node : node.parentElement)?.closest<HTMLElement>('.text-line');
  return line && layer.contains(line) ? { line: Number(line.dataset.line), offset: offsetWithin(line, node, offset) } : undefined;
}

/** What the window's selection covers of a text layer, in the order in which that is seen. */
export const selectedRanges = (layer: Element): LineRange[] => selectedOn(layer).ranges;

function selectedOn(layer: Element): Taken {
  const elements = [...layer.querySelectorAll<HTMLElement>('.text-line')];
  const rangeOf = (element: HTMLElement, start = 0, end = element.textContent.length): LineRange[] =>
    end > start ? [{ line: Number(element.dataset.line), start, end }] : [];
  if (wholeTextSelected()) return { ranges: elements.flatMap(element => rangeOf(element)) };
  const selection = getSelection();
  const range = selection?.rangeCount ? selection.getRangeAt(0) : undefined;
  if (!range || range.collapsed || !range.intersectsNode(layer)) return { ranges: [] };
  const ends = [caretAt(layer, range.startContainer, range.startOffset), caretAt(layer, range.endContainer, range.endOffset)];
  const contents = layerContents.get(layer);
  if (contents && ends[0] && ends[1]) {
    const order = elements.map(({ dataset }) => Number(dataset.line));
    return takenBetween(contents.lines, contents.tables, [ends[0], ends[1]], order);
  }
  // To ask it of each of a map's thousand labels takes seconds.
  const first = firstIndexWhere(elements, element => range.comparePoint(element, element.childNodes.length) >= 0);
  const end = firstIndexWhere(elements, element => range.comparePoint(element, 0) > 0);
  const ranges = elements.slice(first, end).flatMap(element => {
    const { startContainer, startOffset, endContainer, endOffset } = range;
    const from = element.contains(startContainer) ? offsetWithin(element, startContainer, startOffset) : undefined;
    const to = element.contains(endContainer) ? offsetWithin(element, endContainer, endOffset) : undefined;
    return rangeOf(element, from, to);
  });
  return { ranges };
}

/** Whether the selection leads from one line of a text layer to another, or beyond it. */
export function crossesLines(layer: Element): boolean {
  const selection = getSelection();
  const range = selection?.rangeCount ? selection.getRangeAt(0) : undefined;
  if (!range || range.collapsed || !range.intersectsNode(layer)) return false;
  const from = caretAt(layer, range.startContainer, range.startOffset);
  const to = caretAt(layer, range.endContainer, range.endOffset);
  return !from || !to || from.line !== to.line;
}

/** Whether the text of every page between the selection's ends is in the window. */
export function selectionHasArrived(viewer: Element): boolean {
  const selection = getSelection();
  return pagesBetween(pageIndexOf(selection?.anchorNode), pageIndexOf(selection?.focusNode)).every(index => {
    const box = viewer.querySelector(`.page-box[data-page="${index + 1}"]`);
    return box && !box.querySelector('.placeholder, .text-layer[aria-busy="true"]');
  });
}

/** Copies plain lines. The browser would run them together, and add their invisible styling for word processors. */
export function copySelectedText(event: ClipboardEvent<HTMLElement>): void {
  const whole = wholeTextSelected();
  if (whole) {
    event.preventDefault();
    return copyWholeText(whole, event.clipboardData);
  }
  const texts = [...event.currentTarget.querySelectorAll('.text-layer')].flatMap(layer => {
    const { ranges, table } = selectedOn(layer);
    const { lines = [], ruled } = layerContents.get(layer) ?? {};
    return ranges.length
      ? copiedText(
          lines.map(({ row }) => row),
          ranges,
          ruled,
          table && [table],
        )
      : [];
  });
  if (!texts.length) return;
  event.preventDefault();
  if (selectionHasArrived(event.currentTarget)) event.clipboardData.setData('text/plain', texts.join('\n'));
  else toast('Nothing was copied: the selected text is still being read. Try again in a moment.');
}
