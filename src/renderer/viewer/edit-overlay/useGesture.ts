// Follows one press on a page from the providers' hit tests to the step that it becomes.
import { useEffect, useRef, useState, type PointerEvent } from 'react';
import type { Point, Rect } from '../../../shared/pageSpaces';
import { contains, type ResizeHandle } from '../../geometry';
import type { PageGeometry, SelectionItem } from '../../host/types';
import { host } from '../../state/host';
import { settleEdits } from '../../state/pendingEdits';
import { itemsOf, selectedOn, transformSelection } from './editSteps';
import { bandSelection, beginGesture, followPointer, isIdentity, pick, type EditGesture } from './gestures';
import { userHandle } from './handles';
import { KeysAhead } from './KeysAhead';
import { pointOnPage } from './pageInput';
import { announcePress, type PressOutcome } from './pressOutcome';
import { boundsOf, itemKey } from './selectionItems';

interface Press {
  /** Where the pointer was last; it may move and be released before the hit tests have answered. */
  point: Point<'page'>;
  shift: boolean;
  released: boolean;
  gesture?: EditGesture;
  targets: Rect<'page'>[];
  end(how: PressOutcome): void;
}

export function useGesture(page: PageGeometry, scale: number, candidates: SelectionItem[]) {
  const press = useRef<Press>(undefined);
  const [gesture, setGesture] = useState<EditGesture>();
  const pointOf = (event: PointerEvent) => pointOnPage(page, event.currentTarget, scale, event);
  useEffect(() => () => press.current?.end('cancelled'), []);

  function cancel(): void {
    press.current?.end('cancelled');
    press.current = undefined;
    setGesture(undefined);
  }

  async function onPointerDown(event: PointerEvent<HTMLElement>): Promise<void> {
    const target = event.target as HTMLElement;
    if (event.button !== 0 || !event.currentTarget.contains(target)) return;
    cancel();
    event.currentTarget.focus({ preventScroll: true });
    event.currentTarget.setPointerCapture(event.pointerId);
    const own: Press = { point: pointOf(event), shift: event.shiftKey, released: false, targets: [], end: announcePress() };
    press.current = own;
    const keys = new KeysAhead();
    const begun = await gestureOfPress(page, own.point, own.shift, target.dataset.handle).catch(() => undefined);
    void keys.passOn();
    if (press.current !== own) return;
    if (!begun) return cancel();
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
    advance(Object.assign(press.current, { point: pointOf(event), shift: event.shiftKey, released }));
  }

  function advance(own: Press): void {
    if (!own.gesture) return;
    const scene = { page: [0, 0, page.width, page.height] as Rect<'page'>, targets: own.targets, scale };
    own.gesture = followPointer(own.gesture, own.point, own.shift, scene);
    if (!own.released) return setGesture(own.gesture);
    press.current = undefined;
    own.end(own.gesture.dragged ? 'drag' : 'click');
    void finish(own.gesture);
  }

  async function finish(ended: EditGesture): Promise<void> {
    if (ended.kind === 'rubber' || isIdentity(ended.matrix) || ended.selection.length === 0) {
      if (ended.kind === 'rubber' && ended.dragged) host.ctx.selection.set(bandSelection(ended, candidates));
      return setGesture(undefined);
    }
    // It stays where it was let go until the edit is made, or it would jump back for a moment.
    const landing = { ...ended, guides: [] };
    setGesture(landing);
    await (ended.rule?.apply(ended.matrix) ?? transformSelection(page, ended.matrix, labelOf(ended), ended.selection));
    setGesture(shown => (shown === landing ? undefined : shown));
  }

  return {
    gesture,
    cancel,
    onPointerDown,
    onPointerMove: (event: PointerEvent) => follow(event, false),
    onPointerUp: (event: PointerEvent) => follow(event, true),
  };
}

function labelOf({ kind }: EditGesture): string {
  if (kind === 'move') return 'Move selection';
  return kind === 'rotate' ? 'Rotate selection' : 'Resize selection';
}

/** What is on its way into the document comes first: it changes what lies under the pointer. */
async function gestureOfPress(page: PageGeometry, point: Point<'page'>, shift: boolean, handle: string | undefined) {
  if (!(await settleEdits(page.docId))) return undefined;
  if (!handle) return pressOnSurface(page, point, shift);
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

async function pressOnSurface(page: PageGeometry, point: Point<'page'>, shift: boolean): Promise<EditGesture> {
  const hits = await Promise.all([...host.providers.values()].map(provider => provider.hitTest(page, point)));
  const selected = selectedOn(page);
  const picked = pick(
    hits.filter(hit => hit !== null),
    selected,
    shift,
  );
  if (picked) {
    const provider = host.providers.get(picked.winner.providerId)!;
    host.ctx.selection.set(picked.selection);
    await provider.onActivate?.(itemsOf(provider, picked.selection), page);
    return beginGesture('move', point, picked.selection);
  }
  if (selected.length > 0 && contains(boundsOf(selected), point)) return beginGesture('move', point, selected);
  const kept = shift ? selected : [];
  host.ctx.selection.set(kept);
  return beginGesture('rubber', point, kept);
}
