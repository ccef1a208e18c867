// Keeps the scene, the scrolling element and the tab in step.
import { useEffect, useLayoutEffect, useRef, useState, type RefObject } from 'react';
import { flushSync } from 'react-dom';
import { setView, showPage } from '../../state/store';
import type { DocumentTab } from '../../state/types';
import { useViewer } from '../viewerHandle';
import { nextScene, rested, RUSH_MS, scrolled, type Scene } from './scene';

/** Changes the scene and draws it at once, so that the next frame has the rows that it shows. */
export type ChangeScene = (change: (scene: Scene) => Scene) => void;

function watchSize(element: HTMLElement): () => void {
  const observer = new ResizeObserver(([entry]) => {
    const { width, height } = entry!.contentRect;
    if (!width || !height) return;
    const size = { width: Math.floor(width), height, outerHeight: Math.floor(entry!.borderBoxSize[0]!.blockSize) };
    useViewer.setState({ size });
  });
  observer.observe(element);
  return () => {
    observer.disconnect();
    useViewer.setState({ size: undefined, marquee: false });
  };
}

/** There is no scene until the element has been measured. */
export function useScene(tab: DocumentTab, scroller: RefObject<HTMLElement | null>, presenting: boolean) {
  const size = useViewer(state => state.size);
  const reveal = useViewer(state => state.reveal);
  const [last, setScene] = useState<Scene>();
  const isCurrent = last?.tab === tab && last.size === size && last.reveal === reveal;
  const scene = size && !isCurrent ? nextScene(last, { tab, size, reveal, presenting }) : last;
  if (scene !== last) setScene(scene);
  const change: ChangeScene = next => flushSync(() => setScene(now => now && next(now)));

  useLayoutEffect(() => watchSize(scroller.current!), [scroller]);

  /** The offsets that the scene knows of. A scroll event that finds them unchanged was not the user's. */
  const known = useRef({ left: 0, top: 0 });
  const left = scene?.left ?? 0;
  const offset = scene ? scene.top - scene.origin : 0;
  useLayoutEffect(() => {
    // Setting an offset, even the same one, would cut a smooth scroll short.
    if (Math.abs(known.current.left - left) < 0.01 && Math.abs(known.current.top - offset) < 0.01) return;
    const element = scroller.current!;
    element.scrollTo(left, offset);
    known.current = { left: element.scrollLeft, top: element.scrollTop };
  }, [scroller, left, offset]);

  useLayoutEffect(() => {
    if (!scene) return;
    const { docId } = scene.tab.info;
    if (scene.page !== scene.tab.page) showPage(docId, scene.page);
    if (scene.zoom !== scene.tab.zoom) setView(docId, { zoom: scene.zoom });
  }, [scene]);

  useEffect(() => {
    if (!scene?.rushing) return;
    const timer = setTimeout(() => setScene(now => now && { ...now, rushing: false }), RUSH_MS);
    return () => clearTimeout(timer);
  }, [scene?.rushing, scene?.leaptAt]);

  function onScroll() {
    const { scrollLeft, scrollTop } = scroller.current!;
    const before = known.current;
    known.current = { left: scrollLeft, top: scrollTop };
    if (scrollTop !== before.top) change(now => scrolled(now, scrollLeft, scrollTop, performance.now()));
    else if (scrollLeft !== before.left) change(now => ({ ...now, left: scrollLeft }));
  }

  return { scene, change, onScroll, onScrollEnd: () => change(rested) };
}
