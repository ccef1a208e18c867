// One page in the strip: its thumbnail and its number.
import { memo, useEffect, useLayoutEffect, useRef, useState } from 'react';
import type { PageInfo } from '../../shared/documents';
import { useOrganize } from '../services/pages/store';
import { usePageBlocked } from '../state/notShown';
import { cachedThumb, renderThumb, thumbKey } from '../services/pages/thumbnails/thumbnails';
import { emptyCanvas, paintCanvas } from '../viewer/images/canvas';
import { NotShownMark } from '../viewer/page/PageNotShown';
import { keepForRecentFiles } from './keepForRecentFiles';
import type { TilePlace } from './tileLayout';

interface ThumbnailProps {
  docId: string;
  page: PageInfo;
  bucket: number;
  /** The file whose entry among the recent files shows this page. */
  handle?: string;
}
interface TileProps extends ThumbnailProps {
  place: TilePlace;
  pageCount: number;
  /** Only a tile near the view holds pixels. */
  near: boolean;
  selected: boolean;
  current: boolean;
  focused: boolean;
}

function Thumbnail({ docId, page: { id, width, height }, bucket, handle }: ThumbnailProps) {
  const canvas = useRef<HTMLCanvasElement>(null);
  const fingerprint = useOrganize(state => state.fingerprints[docId]?.[id]);
  const blocked = usePageBlocked(docId, id);
  const [shownKey, setShownKey] = useState<string>();

  useLayoutEffect(() => {
    if (blocked || fingerprint === undefined) return;
    const key = thumbKey(docId, fingerprint, bucket);
    const run = new AbortController();
    const show = (image: ImageBitmap | undefined) => {
      if (!image || run.signal.aborted) return;
      paintCanvas(canvas.current!, image);
      setShownKey(key);
    };
    const cached = cachedThumb(key);
    if (cached) show(cached);
    else renderThumb(docId, id, { width, height }, bucket, fingerprint, run.signal, 'strip').then(show, () => {});
    return () => run.abort();
  }, [docId, id, width, height, bucket, fingerprint, blocked]);

  useEffect(() => {
    if (handle && shownKey) keepForRecentFiles(handle, shownKey, canvas.current!);
  }, [handle, shownKey]);

  useLayoutEffect(() => {
    const element = canvas.current!;
    return () => emptyCanvas(element);
  }, []);

  return <canvas ref={canvas} hidden={!shownKey} aria-hidden />;
}

export const Tile = memo(function Tile({ place, pageCount, near, selected, current, focused, ...thumbnail }: TileProps) {
  const { docId, page } = thumbnail;
  const number = page.index + 1;
  const label = page.label && page.label !== String(number) ? page.label : undefined;
  return (
    <li
      role="option"
      aria-label={label ? `Page ${number}, labelled ${label}` : `Page ${number}`}
      aria-selected={selected}
      aria-current={current ? 'page' : undefined}
      aria-posinset={number}
      aria-setsize={pageCount}
      tabIndex={focused ? 0 : -1}
      data-index={page.index}
      style={{ top: place.top, height: place.height }}
    >
      <div className="paper" style={place.paper}>
        {near && <Thumbnail {...thumbnail} />}
        <NotShownMark docId={docId} pageId={page.id} />
      </div>
      <div className="caption">
        <span className="number">{number}</span>
        {label && (
          <span className="cut" title={label}>
            {label}
          </span>
        )}
      </div>
    </li>
  );
});
