// The frame around the selected annotation, with its handles. During a drag only the frame follows the pointer.
import { pctRect, transformRect, type ResizeHandle } from '../../../geometry';
import type { PageGeometry } from '../../../host/types';
import { handles, handleStyle } from '../../../viewer/edit-overlay/handles';
import type { Annotation } from '../store/annotationStore';
import { isResizable } from '../store/descriptions';
import type { AnnotGesture } from './gesture';
import type { BeginGesture } from './useAnnotGesture';

/** In pixels. */
const ROOM_FOR_EDGE_HANDLES = 40;

interface Props {
  page: PageGeometry;
  scale: number;
  item: Annotation;
  gesture?: AnnotGesture;
  begin: BeginGesture;
}

export function SelectionFrame({ page, scale, item, gesture, begin }: Props) {
  const box = gesture?.moved ? transformRect(gesture.matrix, gesture.box) : item.bounds;
  const hasHandles = isResizable(item) && !(gesture?.moved && !gesture.handle);
  function hasRoom(handle: ResizeHandle): boolean {
    const side = handle === 'n' || handle === 's' ? box[3] - box[1] : box[2] - box[0];
    // The handle that is being dragged holds the pointer, so it stays.
    return handle.length === 2 || handle === gesture?.handle || side * scale >= ROOM_FOR_EDGE_HANDLES;
  }
  return (
    <div className="annot-frame" data-moved={gesture?.moved} style={pctRect(page, box)}>
      {hasHandles && (
        <div className="annot-handles">
          {handles.filter(hasRoom).map(handle => (
            <div
              key={handle}
              data-handle={handle}
              style={handleStyle(page, handle)}
              onPointerDown={event => begin(event, item, handle)}
            />
          ))}
        </div>
      )}
    </div>
  );
}
