// What the rest of the window may ask of the viewer, and know of it.
import { create } from 'zustand';
import type { SearchHit } from '../../shared/operations/core';
import type { Rect } from '../../shared/pageSpaces';
import { bounds } from '../geometry';
import { showPage } from '../state/store';
import { takeBackToast, toast } from '../state/ui';
import type { Size } from './layout/rows';
import type { Reveal, ViewerSize } from './layout/scene';
import { quadBounds } from './quadBounds';

const MARQUEE_HINT = 'Drag a rectangle over the area to zoom.';

interface ViewerState {
  /** Absent while no viewer is on screen. */
  size?: ViewerSize;
  /** The next drag draws a rectangle to zoom to. */
  marquee: boolean;
  reveal?: Reveal;
  /** What was last searched for and shown. */
  found?: { docId: string; hit: SearchHit; mayHaveMoved?: boolean };
  /** Something else is shown in its place. It keeps its layout, and asks for no images. */
  covered?: boolean;
}

export const useViewer = create<ViewerState>(() => ({ marquee: false }));

/** The size that pages are fitted to. */
export function viewerSize(): Size {
  const { size } = useViewer.getState();
  return size ? { width: size.width, height: size.outerHeight } : { width: 900, height: 650 };
}

export function armMarquee(): void {
  const { size, covered } = useViewer.getState();
  if (!size) return;
  if (covered) return toast('Choose another mode first: here a drag moves pages.');
  useViewer.setState({ marquee: true });
  toast(MARQUEE_HINT);
}

export function disarmMarquee(): void {
  useViewer.setState({ marquee: false });
  takeBackToast(MARQUEE_HINT);
}

/** Shows the top of a page, also when it is the current one already. */
export function revealPage(docId: string, index: number): void {
  showPage(docId, index);
  useViewer.setState({ reveal: {} });
}

/** Turns to the hit's page, and scrolls on when the hit is outside the view. */
export function revealHit(docId: string, hit: SearchHit): void {
  const { pageIndex, quads } = hit;
  useViewer.setState({ found: { docId, hit } });
  if (quads.length) revealRect(docId, pageIndex, bounds(quads.map(quadBounds)));
  else showPage(docId, pageIndex);
}

/** After a change of what a page shows. Who works by ear wouldn't notice that a mark lies beside its words. */
export function doubtFound(): void {
  useViewer.setState(({ found }) => ({ found: found && { ...found, mayHaveMoved: true } }));
}

export function revealRect(docId: string, pageIndex: number, rect: Rect<'shown'>): void {
  showPage(docId, pageIndex);
  useViewer.setState({ reveal: { rect } });
}
