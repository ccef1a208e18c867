// Follows one press on a page from the providers' hit tests to the step that it becomes, and a run of arrow keys to theirs.
import { useEffect, useRef, useState, type MouseEvent, type PointerEvent } from 'react';
import type { Point, Rect } from '../../../shared/pageSpaces';
import { contains, type ResizeHandle } from '../../geometry';
import type { PageGeometry, SelectionItem } from '../../host/types';
import { isClick } from '../../kit/presses';
import { host } from '../../state/host';
import { holdEdit } from '../../state/openEditors';
import { reportFailure } from '../../state/ui';
import { isSettled, itemsOf, selectedOn, transformSelection } from './editSteps';
import {
  bandSelection,
  beginGesture,
  followArrow,
  followPointer,
  isDragged,
  isIdentity,
  meantAt,
  pick,
  type EditGesture,
} from './gestures';
import { userHandle } from './handles';
import { KeysAhead } from './KeysAhead';
import { useNudged } from './nudged';
import { pointOnPage } from './pageInput';
import { announcePress, type PressOutcome } from './pressOutcome';
import { activateSelected } from './selectByKey';
import { boundsOf, itemKey, transformItem } from './selectionItems';

const NUDGE_PAUSE_MILLISECONDS = 600;

interface Press {
  readonly start: Point<'page'>;
  /** Where the pointer was last; it may move and be released before the hit tests have answered. */
  point: Point<'page'>;
  shift: boolean;
  released: boolean;
  cancelled: boolean;
  gesture?: EditGesture;
  targets: Rect<'page'>[];
  readonly outcome: PromiseWithResolvers<PressOutcome>;
  /** Typed since, and meant for what it opens. */
  readonly keys: KeysAhead;
}

interface Nudge {
  gesture: EditGesture;
  timer?: ReturnType<typeof setTimeout>;
  release(): void;
}

export function useGesture(page: PageGeometry, scale: number, candidates: SelectionItem[]) {
  const press = useRef<Press>(undefined);
  /** The last that was put on the page. Each touch has its own id. */
  const finger = useRef<number>(undefined);
  const nudge = useRef<Nudge>(undefined);
  const [gesture, setGesture] = useState<EditGesture>();
  const pointOf = (event: PointerEvent) => pointOnPage(page, event.currentTarget, scale, event);
  useEffect(() => () => press.current?.outcome.resolve('cancelled'), []);
  useEffect(() => {
    if (!gesture?.isNudge) return;
    useNudged.setState({ items: gesture.selection.map(item => transformItem(item, gesture.matrix)) });
    return () => useNudged.setState({ items: undefined });
  }, [gesture]);

  function cancel(own = press.current): void {
    own?.outcome.resolve('cancelled');
    if (own) own.cancelled = true;
    if (press.current !== own) return;
    press.current = undefined;
    setGesture(undefined);
  }

  async function onPointerDown(event: PointerEvent<HTMLElement>): Promise<void> {
    const target = event.target as HTMLElement;
    if (event.button > 0 || !event.currentTarget.contains(target)) return;
    // One that is released already goes on by itself, or what was typed behind it would be lost.
    if (!press.current?.released) cancel();
    event.currentTarget.focus({ preventScroll: true });
    if (event.buttons > 0) event.currentTarget.setPointerCapture(event.pointerId);
    const start = pointOf(event);
    const own: Press = {
      start,
      point: start,
      shift: event.shiftKey,
      released: false,
      cancelled: false,
      targets: [],
      outcome: Promise.withResolvers(),
      keys: new KeysAhead(page, event),
    };
    press.current = own;
    const pressed = { ...own };
    const begun = await own.keys.turn.then(() => gestureOfPress(page, pressed, target.dataset.handle)).catch(() => undefined);
    if (begun) void own.keys.passOn();
    else own.keys.drop();
    if (own.cancelled) return;
    if (!begun) return cancel(own);
    const moving = new Set(begun.selection.map(itemKey));
    // After an edit the candidates may still be those of before, with other ids for the same things.
    const movingBoxes = new Set(begun.selection.map(item => item.bounds.join()));
    const isTarget = (item: SelectionItem) => !moving.has(itemKey(item)) && !movingBoxes.has(item.bounds.join());
    if (begun.kind === 'move') own.targets = candidates.filter(isTarget).map(item => item.bounds);
    own.gesture = begun;
    advance(own);
  }

  function follow(event: PointerEvent, released: boolean): void {
    if (!press.current || press.current.released) return;
    const point = isClick() ? press.current.start : pointOf(event);
    const own = Object.assign(press.current, { point, shift: event.shiftKey, released });
    own.keys.isDrag ||= isDragged(own.start, own.point, scale);
    advance(own);
  }

  function advance(own: Press): void {
    if (!own.gesture) return;
    const scene = { page: [0, 0, page.width, page.height] as Rect<'page'>, targets: own.targets, scale };
    own.gesture = followPointer(own.gesture, own.point, own.shift, scene);
    if (!own.released) return setGesture(own.gesture);
    if (press.current === own) press.current = undefined;
    own.outcome.resolve(own.gesture.dragged ? 'drag' : 'click');
    void finish(own.gesture);
  }

  /**
   * Arrow keys that follow each other are one move, made a moment after the last: step by step, text would become one with what it
   * passes.
   */
  function onArrow(step: Point<'page'>): void {
    // The pointer moves it. A press that has no gesture yet came behind the key, which has waited.
    if (press.current?.gesture) return;
    const own = (nudge.current ??= { gesture: beginNudge(), release: holdEdit(page.docId, sendNudge) });
    own.gesture = followArrow(own.gesture, step, [0, 0, page.width, page.height]);
    clearTimeout(own.timer);
    own.timer = setTimeout(sendNudge, NUDGE_PAUSE_MILLISECONDS);
    setGesture(own.gesture);
  }

  /** The move before may still be on its way. Then the page has no picture yet that could go along. */
  function beginNudge(): EditGesture {
    const selection = gesture?.selection.map(item => transformItem(item, gesture.matrix)) ?? selectedOn(page);
    return { ...beginGesture('move', [0, 0], selection), dragged: !gesture, isNudge: true };
  }

  async function sendNudge(): Promise<void> {
    const ended = endNudge();
    if (ended) await finish(ended, 'Nudge selection');
  }

  function endNudge(): EditGesture | undefined {
    const own = nudge.current;
    nudge.current = undefined;
    clearTimeout(own?.timer);
    own?.release();
    return own?.gesture;
  }

  function cancelNudge(): boolean {
    const isPending = endNudge() !== undefined;
    if (isPending) setGesture(undefined);
    return isPending;
  }

  async function finish(ended: EditGesture, label = labelOf(ended)): Promise<void> {
    if (ended.kind === 'rubber' || isIdentity(ended.matrix) || ended.selection.length === 0) {
      if (ended.kind === 'rubber' && ended.dragged) host.ctx.selection.set(bandSelection(ended, candidates));
      return setGesture(undefined);
    }
    // It stays where it was let go until the edit is made, or it would jump back for a moment.
    const landing = { ...ended, guides: [] };
    setGesture(landing);
    await (ended.rule?.apply(ended.matrix) ?? transformSelection(page, ended.matrix, label, ended.selection));
    setGesture(shown => (shown === landing ? undefined : shown));
  }

  return {
    gesture,
    cancel: () => cancel(),
    /** For a key, likewise. */
    cancelByKey: () => press.current?.gesture && cancel(),
    onArrow,
    sendNudge,
    /** Answers whether there was one. */
    cancelNudge,
    onPointerDown(event: PointerEvent<HTMLElement>) {
      const isHeld = (event.target as HTMLElement).dataset.handle || isOnSelected(event.currentTarget, event);
      if (event.pointerType !== 'touch' || isHeld) void onPointerDown(event);
      else finger.current = event.pointerId;
    },
    /**
     * A finger may be about to scroll the pages, or to stop them. Only its tap is a press, and that ends with a click, or asks for a menu
     * when it takes long. Answers whether it was one.
     */
    onTap(event: MouseEvent<HTMLElement>): boolean {
      const tap = event as PointerEvent<HTMLElement>;
      // A tool may have taken the tap's beginning, and be gone since.
      if (event.target !== event.currentTarget || tap.nativeEvent.pointerId !== finger.current) return false;
      void onPointerDown(tap);
      press.current!.keys.clicks = event.detail || 1;
      follow(tap, true);
      return true;
    },
    onPointerMove: (event: PointerEvent) => follow(event, false),
    onPointerUp: (event: PointerEvent) => follow(event, true),
  };
}

/** There a finger moves it, and scrolls no page. But who has selected a scanned page still has to get on. */
export function isOnSelected(
  surface: Element,
  { target, clientX, clientY }: Pick<Touch, 'target' | 'clientX' | 'clientY'>,
): boolean {
  const frame = surface.querySelector(':scope > .edit-frame')?.getBoundingClientRect();
  if (!frame || target !== surface || frame.height > surface.clientHeight / 2) return false;
  return contains([frame.left, frame.top, frame.right, frame.bottom], [clientX, clientY]);
}

function labelOf({ kind }: EditGesture): string {
  if (kind === 'move') return 'Move selection';
  return kind === 'rotate' ? 'Rotate selection' : 'Resize selection';
}

async function gestureOfPress(page: PageGeometry, press: Press, handle: string | undefined) {
  if (!(await isSettled(page))) return undefined;
  if (!handle) return activateUnder(page, press);
  const { point, shift } = press;
  const selected = selectedOn(page);
  if (selected.length === 0) return undefined;
  if (handle === 'rotate') return beginGesture('rotate', point, selected);
  const rules = [...host.providers.values()].map(provider => {
    const own = itemsOf(provider, selected);
    return own.length > 0 ? provider.beginResize?.(own, page, shift) : undefined;
  });
  if (rules.includes('refused')) return undefined;
  const rule = rules.find(answer => typeof answer === 'object');
  return beginGesture(userHandle(page, boundsOf(selected), handle as ResizeHandle), point, selected, rule);
}

async function activateUnder(page: PageGeometry, { point, shift, outcome }: Press): Promise<EditGesture> {
  const tests = await Promise.all([...host.providers.values()].map(provider => provider.hitTest(page, point)));
  const hits = tests.filter(hit => hit !== null);
  const selected = selectedOn(page);
  const picked = pick(hits, point, selected, shift);
  if (picked) {
    const provider = host.providers.get(picked.winner.providerId)!;
    host.ctx.selection.set(picked.selection);
    announcePress(outcome.promise);
    await provider.onActivate?.(itemsOf(provider, picked.selection), page);
    const above = meantAt(hits, point)!;
    const isTaken = picked.selection.some(item => itemKey(item) === itemKey(above));
    if (!shift && !isTaken) void outcome.promise.then(how => (how === 'click' ? open(page, above) : undefined));
    return beginGesture('move', point, picked.selection);
  }
  if (selected.length > 0 && contains(boundsOf(selected), point)) return beginGesture('move', point, selected);
  const kept = shift ? selected : [];
  host.ctx.selection.set(kept);
  return beginGesture('rubber', point, kept);
}

/**
 * What is selected is dragged by any part of it, but a click means what lies above: with a picture behind the whole page selected,
 * no text would open any more.
 */
async function open(page: PageGeometry, item: SelectionItem): Promise<void> {
  host.ctx.selection.set([item]);
  await activateSelected(page).catch(reportFailure);
}
