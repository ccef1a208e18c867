// Measures the scene around an open editor, and keeps its bar in a free place.
import { useEffect, useEffectEvent, useRef, useState, type CSSProperties, type RefObject } from 'react';
import type { Point } from '../../../../shared/pageSpaces';
import { toolbarDock } from '../../../frame/toolbarDock';
import { pageSize } from '../../../geometry';
import type { PageGeometry } from '../../../host/types';
import { textNodes } from '../editor/editorNodes';
import { frameGeometry } from '../editor/frameGeometry';
import type { TextSession } from '../session/TextSession';
import type { TextEditing } from '../TextEditing';
import { boxAt, grown, toScreen, uprightPosition, type Box, type Size } from './boxes';
import { barStillFits, placeBar, type BarPlace, type BarScene } from './placeBar';

/** In pixels. */
const VIEWER_MARGIN = 4;
const PARAGRAPH_MARGIN = 2;

type ElementRef = RefObject<HTMLElement | null>;
interface BarSetting {
  editing: TextEditing;
  session: TextSession;
  page: PageGeometry;
  scale: number;
  layer: ElementRef;
  frame: ElementRef;
  editor: ElementRef;
}

interface Shapes {
  row: Size;
  column: Size;
}

export type PlacedBar = ReturnType<typeof useBarPlace>;

export function useBarPlace(setting: BarSetting) {
  const { session, page, scale, layer, frame } = setting;
  const ref = useRef<HTMLDivElement>(null);
  const shapes = useRef<Shapes>({ row: { width: 172, height: 36 }, column: { width: 36, height: 100 } });
  const [placed, setPlaced] = useState<{ key: string; place: BarPlace }>();
  const request = useRef(0);
  const place = placed?.place;
  const turn = page.viewRotation ?? 0;

  const placeBarNow = useEffectEvent(() => {
    if (!ref.current || !session.editing || session.offset) return;
    const { offsetWidth: width, offsetHeight: height } = ref.current;
    if (place?.slot !== 'docked') shapes.current[place?.column ? 'column' : 'row'] = { width, height };
    const geometry = frameGeometry(session);
    const key = [scale, turn, geometry.at, geometry.grows || geometry.width].join();
    const scene = measureScene(setting, shapes.current);
    if (placed?.key === key && barStillFits(scene, placed.place)) return;
    const next = { key, place: placeBar(scene) };
    if (JSON.stringify(next) !== JSON.stringify(placed)) setPlaced(next);
  });

  function placeSoon(): void {
    cancelAnimationFrame(request.current);
    request.current = requestAnimationFrame(() => placeBarNow());
  }

  useEffect(() => placeBarNow());
  useEffect(() => {
    const viewer = layer.current!.closest('.viewer');
    const observer = new ResizeObserver(placeSoon);
    for (const element of [frame.current, viewer]) if (element) observer.observe(element);
    viewer?.addEventListener('scroll', placeSoon);
    return () => {
      observer.disconnect();
      viewer?.removeEventListener('scroll', placeSoon);
      cancelAnimationFrame(request.current);
    };
  }, []);

  const offset: Point<'shown'> = session.offset ?? [0, 0];
  const style: CSSProperties = place
    ? {
        ...uprightPosition(place, shapes.current[place.column ? 'column' : 'row'], turn, layerSize(page, scale)),
        translate: `${offset[0] * scale}px ${offset[1] * scale}px`,
        rotate: `${-turn}deg`,
      }
    : { visibility: 'hidden' };
  return { ref, place, style, placeSoon };
}

function layerSize(page: PageGeometry, scale: number): Size {
  const [width, height] = pageSize(page);
  return { width: width * scale, height: height * scale };
}

function measureScene({ editing, session, page, scale, layer, frame, editor }: BarSetting, shapes: Shapes): BarScene {
  const origin = layer.current!.getBoundingClientRect();
  const onScreen = (rect: DOMRect): Box => boxAt(rect.left - origin.left, rect.top - origin.top, rect);
  const viewer = layer.current!.closest('.viewer');
  const otherPages = [...(viewer?.querySelectorAll('.page-box') ?? [])].filter(box => !box.contains(layer.current));
  const otherParagraphs = (editing.readings.peek(page)?.paragraphs ?? [])
    .filter(({ bbox }) => bbox.join() !== session.paragraph?.bbox.join())
    .map(({ bbox: [x0, y0, x1, y1] }) => ({ left: x0 * scale, top: y0 * scale, right: x1 * scale, bottom: y1 * scale }))
    .map(box => toScreen(grown(box, PARAGRAPH_MARGIN), page.viewRotation ?? 0, layerSize(page, scale)));
  return {
    frame: onScreen(frame.current!.getBoundingClientRect()),
    row: shapes.row,
    column: session.notice ? undefined : shapes.column,
    visible: viewer ? grown(onScreen(innerArea(viewer)), -VIEWER_MARGIN) : onScreen(origin),
    blocked: [...otherPages.map(box => onScreen(box.getBoundingClientRect())), ...otherParagraphs],
    ownText: textRects(editor.current!).map(onScreen),
    rtl: session.paragraph?.direction === 'rtl',
    dock: Boolean(toolbarDock()?.parentElement?.checkVisibility()),
  };
}

/** Without borders and scroll bars. */
function innerArea(viewer: Element): DOMRect {
  const { left, top } = viewer.getBoundingClientRect();
  return new DOMRect(left + viewer.clientLeft, top + viewer.clientTop, viewer.clientWidth, viewer.clientHeight);
}

function textRects(editor: HTMLElement): DOMRect[] {
  const range = new Range();
  return textNodes(editor).flatMap(text => {
    range.selectNodeContents(text);
    return [...range.getClientRects()].filter(rect => rect.width > 0.5);
  });
}
