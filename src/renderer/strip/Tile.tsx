// One page in the strip.
import { memo } from 'react';
import { PageTile, type TileState } from '../services/pages/list/PageTile';
import { Thumbnail } from '../services/pages/thumbnails/Thumbnail';
import { keepForRecentFiles } from './keepForRecentFiles';
import type { TilePlace } from './tileLayout';

interface TileProps extends TileState {
  place: TilePlace;
  bucket: number;
  /** The file whose entry among the recent files shows this page. */
  handle?: string;
  /** Only a tile near the view holds pixels. */
  near: boolean;
  current: boolean;
}

export const Tile = memo(function Tile({ place, bucket, handle, near, current, ...state }: TileProps) {
  const onShown = (key: string, canvas: HTMLCanvasElement) => handle && keepForRecentFiles(handle, key, canvas);
  return (
    <PageTile
      {...state}
      aria-current={current ? 'page' : undefined}
      style={{ top: place.top, height: place.height }}
      paper={place.paper}
      thumbnail={near && <Thumbnail docId={state.docId} page={state.page} bucket={bucket} surface="strip" onShown={onShown} />}
    />
  );
});
