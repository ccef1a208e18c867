// What the pointer does to the view as a whole: panning, and zooming by wheel or by a rectangle.
import { useEffect, useEffectEvent, useRef, useState, type MouseEvent, type PointerEvent, type RefObject } from 'react';
import { hasStayed, isSecondClick } from '../../kit/presses';
import { setView, useApp } from '../../state/store';
import type { Area, Position } from '../layout/rows';
import { centreOf, panned, type Scene, type ZoomAnchor } from '../layout/scene';
import type { ChangeScene } from '../layout/useScene';
import { clampZoom, stepZoom } from '../layout/zoomSteps';
import { disarmMarquee, useViewer } from '../viewerHandle';
import { wheelSteps } from './wheelSteps';

const MIDDLE_BUTTON = 1;
const NARROWEST_MARQUEE = 10;

/** Positions count from the viewer's corner; `corner` is the view's at the press. */
type Drag = { kind: 'pan'; from: Position; corner: Position } | { kind: 'marquee'; from: Position };

function areaBetween(a: Position, b: Position): Area {
  return { x: Math.min(a.x, b.x), y: Math.min(a.y, b.y), width: Math.abs(a.x - b.x), height: Math.abs(a.y - b.y) };
}

export function useViewerPointer(
  scroller: RefObject<HTMLElement | null>,
  scene: Scene | undefined,
  change: ChangeScene,
  hand: boolean,
) {
  const drag = useRef<Drag>(undefined);
  const [marquee, setMarquee] = useState<Area>();
  const [panning, setPanning] = useState(false);

  function positionOf({ clientX, clientY }: { clientX: number; clientY: number }): Position {
    const { left, top } = scroller.current!.getBoundingClientRect();
    return { x: clientX - left, y: clientY - top };
  }

  function zoomAround({ tab, zoom: current }: Scene, zoom: number, anchor: ZoomAnchor) {
    if (zoom === current) return;
    change(now => ({ ...now, anchor }));
    setView(tab.info.docId, { zoom, fit: undefined });
  }

  const [stepOf] = useState(wheelSteps);
  const onWheel = useEffectEvent((wheel: WheelEvent) => {
    if (!wheel.ctrlKey && !wheel.metaKey) return;
    wheel.preventDefault();
    const direction = stepOf(wheel);
    const pointer = positionOf(wheel);
    if (scene && direction) zoomAround(scene, stepZoom(scene.zoom, direction), { from: pointer, to: pointer });
  });
  // React's own wheel listeners are passive.
  useEffect(() => {
    const element = scroller.current!;
    const listener = (wheel: WheelEvent) => onWheel(wheel);
    element.addEventListener('wheel', listener, { passive: false });
    return () => element.removeEventListener('wheel', listener);
  }, [scroller]);

  function onPointerDownCapture(press: PointerEvent<HTMLElement>) {
    if (!scene || !press.currentTarget.contains(press.target as Node)) return;
    const from = positionOf(press);
    if (press.button === MIDDLE_BUTTON || (hand && press.button === 0)) {
      drag.current = { kind: 'pan', from, corner: { x: scene.left, y: scene.top } };
      setPanning(true);
    } else if (press.button === 0 && useViewer.getState().marquee) drag.current = { kind: 'marquee', from };
    else return;
    press.preventDefault();
    press.stopPropagation();
    press.currentTarget.setPointerCapture(press.pointerId);
    scroller.current!.focus({ preventScroll: true });
  }

  function onPointerMove(move: PointerEvent) {
    if (!drag.current) return;
    const { from } = drag.current;
    const to = positionOf(move);
    if (drag.current.kind === 'marquee') return setMarquee(areaBetween(from, to));
    const { corner } = drag.current;
    change(now => panned(now, corner.x + from.x - to.x, corner.y + from.y - to.y));
  }

  function onPointerUp(release: PointerEvent) {
    // Linux pastes with this button what is selected anywhere, here into the paragraph that is just being opened.
    if (release.button === MIDDLE_BUTTON) release.preventDefault();
    if (!scene || drag.current?.kind !== 'marquee') return;
    const { x, y, width, height } = areaBetween(drag.current.from, positionOf(release));
    if (width <= NARROWEST_MARQUEE) return;
    const anchor = { from: { x: x + width / 2, y: y + height / 2 }, to: centreOf(scene.size) };
    zoomAround(scene, clampZoom((scene.zoom * scene.size.width) / width), anchor);
  }

  /** The hand tool takes the presses of the whole page, but links are still followed, and fields filled in. */
  function onClick(click: MouseEvent) {
    const { clientX, clientY, target, currentTarget } = click;
    if (!useApp.getState().hand || !hasStayed() || isSecondClick(click) || target !== currentTarget) return;
    const { classList } = scroller.current!;
    classList.remove('hand');
    const below = document.elementFromPoint(clientX, clientY);
    classList.add('hand');
    const control = below?.closest<HTMLElement>('.page-link, .forms-layer :is(input, select, textarea)');
    control?.focus({ preventScroll: true });
    if (control instanceof HTMLSelectElement) control.showPicker();
    else control?.click();
  }

  function onLostPointerCapture() {
    if (drag.current?.kind === 'marquee') disarmMarquee();
    drag.current = undefined;
    setMarquee(undefined);
    setPanning(false);
  }

  return { marquee, panning, handlers: { onPointerDownCapture, onPointerMove, onPointerUp, onLostPointerCapture, onClick } };
}
