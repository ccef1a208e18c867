// One page in the grid. Under the pointer it has buttons that act on it alone.
import { RotateCcw, RotateCw, Trash2 } from 'lucide-react';
import { memo, useState, type SyntheticEvent } from 'react';
import { shallow } from 'zustand/shallow';
import { IconButton } from '../../../kit/Button';
import { deletePages, rotatePages } from '../../../services/pages/commands/pageCommands';
import { PageTile, type TileState } from '../../../services/pages/list/PageTile';
import { Thumbnail } from '../../../services/pages/thumbnails/Thumbnail';
import { paperSize } from './gridLayout';

interface TileProps extends TileState {
  left: number;
  top: number;
  thumbWidth: number;
  bucket: number;
  /** Only a tile near the view holds pixels. */
  near: boolean;
}

function Tile({ left, top, thumbWidth, bucket, near, ...state }: TileProps) {
  const { docId, page } = state;
  const [hovered, setHovered] = useState(false);
  return (
    <PageTile
      {...state}
      style={{ left, top }}
      paper={paperSize(page, thumbWidth)}
      thumbnail={near && <Thumbnail docId={docId} page={page} bucket={bucket} surface="grid" />}
      // Under a finger they would come just in time to be tapped unseen.
      onPointerEnter={({ pointerType }) => setHovered(pointerType !== 'touch')}
      onPointerLeave={() => setHovered(false)}
    >
      {hovered && <TileActions pageId={page.id} />}
    </PageTile>
  );
}

const goNoFurther = (event: SyntheticEvent) => event.stopPropagation();

function TileActions({ pageId }: { pageId: number }) {
  return (
    // The focus stays where it is, and so does the selection.
    <div className="tile-actions" onMouseDown={press => press.preventDefault()} onClick={goNoFurther} onDoubleClick={goNoFurther}>
      <IconButton label="Rotate this page left" className="small" tabIndex={-1} onClick={() => rotatePages(-90, [pageId])}>
        <RotateCcw />
      </IconButton>
      <IconButton label="Rotate this page right" className="small" tabIndex={-1} onClick={() => rotatePages(90, [pageId])}>
        <RotateCw />
      </IconButton>
      <IconButton label="Delete this page" className="small" tabIndex={-1} onClick={() => deletePages([pageId])}>
        <Trash2 />
      </IconButton>
    </div>
  );
}

/** Every change brings a new record of every page; a tile shows only this much of it. */
function drawnFrom({ page: { id, index, width, height, label }, ...others }: TileProps) {
  return { ...others, id, index, width, height, label };
}

export const MemoTile = memo(Tile, (before, now) => shallow(drawnFrom(before), drawnFrom(now)));
