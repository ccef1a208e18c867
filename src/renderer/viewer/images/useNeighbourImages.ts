// Draws ahead what turning the page will show, forwards and back: so it comes neither blank nor blurred.
import { useEffect } from 'react';
import { PRIORITY } from '../../engine-client/priorities';
import { blockedPages } from '../../state/notShown';
import { rowOfPage, rowsBetween } from '../layout/rows';
import type { Scene } from '../layout/scene';
import { useViewer } from '../viewerHandle';
import { planImages } from './imagePlan';
import { cachedImage, renderImage } from './pageImages';
import { afterPageImages } from './rightOfWay';
import { usePixelRatio } from './usePixelRatio';

/** Long enough for the current page's calls to be ahead of these, and for a held key to have turned on. */
const WAIT_MS = 150;

/** The indices of the pages in view after one turn forwards, then those that a turn back brings. */
function neighbours({ rows, size, page, tab }: Scene): number[] {
  if (tab.layout === 'single') return [page + 1, page - 1];
  const shown = rowOfPage(rows, page)?.pages;
  if (!shown) return [];
  const [next, previous] = [rowOfPage(rows, shown.at(-1)!.index + 1), rowOfPage(rows, shown[0]!.index - 1)];
  const ahead = next ? rowsBetween(rows, next.top, next.top + size.height) : [];
  return [...ahead, previous].flatMap(row => row?.pages.map(({ index }) => index) ?? []);
}

export function useNeighbourImages(scene: Scene | undefined): void {
  const pixelRatio = usePixelRatio();
  const info = scene?.tab.info;
  const zoom = scene?.zoom ?? 1;
  const covered = useViewer(state => state.covered);
  const wanted = scene && !scene.rushing && !covered ? neighbours(scene).join() : '';

  useEffect(() => {
    if (!info || !wanted) return;
    const { docId, revision, pages } = info;
    const run = new AbortController();

    async function drawAhead(): Promise<void> {
      for (const page of wanted.split(',').map(index => pages[Number(index)])) {
        await afterPageImages();
        if (run.signal.aborted) return;
        if (!page || blockedPages(docId).includes(page.id)) continue;
        const { quick, sharp, tiled } = planImages(page, zoom, pixelRatio);
        const image = { page: { ...page, docId, revision, pageId: page.id }, factor: tiled ? quick : sharp };
        // A failure is told when the page is turned to.
        if (!cachedImage(image)) await renderImage(image, PRIORITY.links, run.signal).catch(() => {});
      }
    }

    const timer = setTimeout(drawAhead, WAIT_MS);
    return () => {
      clearTimeout(timer);
      run.abort();
    };
  }, [info, wanted, zoom, pixelRatio]);
}
