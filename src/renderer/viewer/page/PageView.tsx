// One page of the viewer. Its layers are laid out on the upright page, which is then turned as a whole.
import { useMemo } from 'react';
import type { PageInfo } from '../../../shared/documents';
import type { QuarterTurn } from '../../../shared/pageSpaces';
import { intersects, pageModel, viewMatrix } from '../../geometry';
import { usePageBlocked } from '../../state/notShown';
import { useApp } from '../../state/store';
import { EditOverlay } from '../edit-overlay/EditOverlay';
import { planImages, seenPart } from '../images/imagePlan';
import { usePagePicture } from '../images/usePagePicture';
import { snap } from '../images/usePixelRatio';
import { CSS_DPI, type Area } from '../layout/rows';
import { SearchMarks } from '../text/SearchMarks';
import { TextLayer } from '../text/TextLayer';
import { LinkLayer } from './LinkLayer';
import { PageNotShown } from './PageNotShown';
import { ToolOverlay } from './ToolOverlay';
import { usePageContents } from './usePageContents';
import { usePageMenu } from './usePageMenu';
import './PageView.css';

/**
 * Why a page is there. A `visible` one is in or near the view. A `held` one keeps what it has, for the sake of an editor or of the
 * focus. Of a `selected` one only the text is needed.
 */
export type Presence = 'visible' | 'held' | 'selected';

interface PageViewProps {
  docId: string;
  revision: number;
  page: PageInfo;
  zoom: number;
  rotation: QuarterTurn;
  pixelRatio: number;
  presence: Presence;
  /** The view, in pixels from the corner of the page as it is displayed. */
  viewport: Area;
}

export function PageView({ docId, revision, page, zoom, rotation, pixelRatio, presence, viewport }: PageViewProps) {
  const { id: pageId, width, height } = page;
  const scale = zoom * CSS_DPI;
  const version = useMemo(() => ({ docId, revision, pageId, width, height }), [docId, revision, pageId, width, height]);
  const geometry = useMemo(() => ({ ...pageModel(docId, page), viewRotation: rotation }), [docId, page, rotation]);
  const blocked = usePageBlocked(docId, pageId);
  const editing = useApp(state => state.mode === 'Edit');
  const seen = seenPart(page, viewport, scale, rotation);
  const plan = planImages(page, zoom, pixelRatio);
  const picture = usePagePicture(version, plan, seen, {
    draw: presence === 'visible' && !blocked,
    keep: presence === 'held' && !blocked,
    inView: intersects(seen, [0, 0, width, height]),
  });
  const { lines, links } = usePageContents(version, !blocked);
  const { onContextMenu, menu } = usePageMenu();
  const notShown = blocked ? 'too-complex' : picture.failed;
  const isLoading = !notShown && presence === 'visible' && (!picture.painted || picture.slow);
  // Turned by whole pixels of the display, or the image would blur.
  const turn = viewMatrix(snap(width * scale, pixelRatio), snap(height * scale, pixelRatio), rotation);

  return (
    <div
      className="page"
      role="group"
      // A screen reader would be silent about a scan, as if the page were missing.
      aria-label={`Page ${page.index + 1}${lines && !lines.some(({ text }) => text.trim()) ? ' without text' : ''}`}
      aria-busy={!notShown && !picture.sharp}
      style={{ width: width * scale, height: height * scale, transform: rotation ? `matrix(${turn.join()})` : undefined }}
      onContextMenu={onContextMenu}
    >
      <div className="page-picture" aria-hidden={!isLoading}>
        <canvas ref={picture.canvas} aria-hidden />
        {isLoading && <LoadingNotice number={page.index + 1} slow={picture.slow} />}
        <div ref={picture.tiles} className="page-tiles" aria-hidden />
      </div>
      {!blocked && <TextLayer version={version} page={geometry} lines={lines} scale={scale} />}
      {notShown && <PageNotShown docId={docId} pageId={pageId} reason={notShown} />}
      <SearchMarks page={geometry} />
      {!blocked && <LinkLayer page={geometry} links={links} />}
      {editing && !notShown && presence !== 'selected' && <EditOverlay page={geometry} scale={scale} />}
      {!notShown && presence !== 'selected' && <ToolOverlay page={geometry} scale={scale} />}
      {menu}
    </div>
  );
}

function LoadingNotice({ number, slow }: { number: number; slow: boolean }) {
  return (
    <div className="page-loading">
      <div className="page-note">
        <p>Loading page {number}</p>
        {slow && <p role="status">This is taking longer than usual.</p>}
      </div>
    </div>
  );
}
