// The pages around the view, each in its place.
import type { RefObject } from 'react';
import { KeysAhead } from './edit-overlay/KeysAhead';
import { snap, usePixelRatio } from './images/usePixelRatio';
import { areaOfPage, rowsBetween } from './layout/rows';
import type { Scene } from './layout/scene';
import { PageView, type Presence } from './page/PageView';
import { pagesHeld, usePagesSelected } from './pageElements';
import { useViewer } from './viewerHandle';

/** Pages this near to the view are drawn. */
const DRAWING_BAND = 400;
/** Blank pages lie this far around it, for the frames in which scrolling runs ahead of the window's thread. */
const PLACEHOLDER_BAND = 3000;

function pagesWithin({ rows, top, size }: Scene, band: number): number[] {
  return rowsBetween(rows, top - band, top + size.height + band).flatMap(row => row.pages.map(page => page.index));
}

/** By page index, in page order; a page without a presence is a placeholder. */
function presences(
  scene: Scene,
  viewer: HTMLElement | null,
  selected: number[],
  covered?: boolean,
): [number, Presence | undefined][] {
  const found = new Map<number, Presence | undefined>();
  const enter = (indices: number[], presence?: Presence) => indices.forEach(index => found.set(index, presence));
  enter(pagesWithin(scene, PLACEHOLDER_BAND));
  // What is on screen may still be another document.
  const { docId, pages } = scene.tab.info;
  if (viewer?.dataset.docId === docId) {
    enter(selected, 'selected');
    enter(pagesHeld(viewer), 'held');
    const awaited = KeysAhead.pages.map(({ pageId }) => pages.findIndex(page => page.id === pageId));
    enter(awaited, 'held');
  }
  if (!scene.rushing && !covered) {
    const drawn = pagesWithin(scene, DRAWING_BAND);
    // A screen reader goes on to what is there, and only then does the view follow it.
    const next = (drawn.at(-1) ?? 0) + 1;
    if (next < pages.length && !found.get(next)) enter([next], 'selected');
    enter(drawn, 'visible');
  }
  return [...found].sort(([a], [b]) => a - b);
}

export function PageBoxes({ scene, viewer }: { scene: Scene; viewer: RefObject<HTMLElement | null> }) {
  const pixelRatio = usePixelRatio();
  const selected = usePagesSelected();
  const covered = useViewer(state => state.covered);
  const { tab, rows, content, left, top, origin, size, zoom } = scene;
  return presences(scene, viewer.current, selected, covered).map(([index, presence]) => {
    const area = areaOfPage(rows, content.width, index);
    if (!area) return null;
    const page = tab.info.pages[index]!;
    const { x, y, width, height } = area;
    return (
      <div
        key={page.id}
        className="page-box"
        data-page={index + 1}
        style={{ left: snap(x, pixelRatio), top: snap(y - origin, pixelRatio), width, height }}
      >
        {presence ? (
          <PageView
            docId={tab.info.docId}
            revision={tab.info.revision}
            page={page}
            zoom={zoom}
            rotation={tab.rotation}
            pixelRatio={pixelRatio}
            presence={presence}
            viewport={{ x: left - x, y: top - y, width: size.width, height: size.height }}
          />
        ) : (
          <div className="page placeholder" aria-hidden>
            {index + 1}
          </div>
        )}
      </div>
    );
  });
}
