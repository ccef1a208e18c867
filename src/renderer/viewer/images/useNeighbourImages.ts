// In the single layout no page lies near the view, so the next and the previous are drawn ahead: turning shows no blank page.
import { useEffect } from 'react';
import { PRIORITY } from '../../engine-client/priorities';
import { blockedPages } from '../../state/notShown';
import { planImages } from './imagePlan';
import { cachedImage, renderImage } from './pageImages';
import type { Scene } from '../layout/scene';
import { usePixelRatio } from './usePixelRatio';

/** Long enough for the current page's calls to be ahead of these, and for a held key to have turned on. */
const WAIT_MS = 150;

export function useNeighbourImages(scene: Scene | undefined): void {
  const pixelRatio = usePixelRatio();
  const info = scene?.tab.layout === 'single' ? scene.tab.info : undefined;
  const { page: current = 0, zoom = 1 } = scene ?? {};

  useEffect(() => {
    if (!info) return;
    const { docId, revision, pages } = info;
    const run = new AbortController();
    const timer = setTimeout(() => {
      for (const page of [pages[current + 1], pages[current - 1]]) {
        if (!page || blockedPages(docId).includes(page.id)) continue;
        const { quick, sharp, tiled } = planImages(page, zoom, pixelRatio);
        const image = { page: { ...page, docId, revision, pageId: page.id }, factor: tiled ? quick : sharp };
        // A failure is told when the page is turned to.
        if (!cachedImage(image)) renderImage(image, PRIORITY.links, run.signal).catch(() => {});
      }
    }, WAIT_MS);
    return () => {
      clearTimeout(timer);
      run.abort();
    };
  }, [info, current, zoom, pixelRatio]);
}
