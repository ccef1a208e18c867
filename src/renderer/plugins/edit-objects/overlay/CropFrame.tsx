// The frame that says what is left of a picture, with its two buttons.
import { Check, X } from 'lucide-react';
import { useEffect, useRef, type PointerEvent } from 'react';
import type { Point, Rect } from '../../../../shared/pageSpaces';
import { pageSize, pctRect, transformRect, type ResizeHandle } from '../../../geometry';
import type { PageGeometry } from '../../../host/types';
import { Button } from '../../../kit/Button';
import { handles, handleStyle, userHandle } from '../../../viewer/edit-overlay/handles';
import { pointOnPage } from '../../../viewer/edit-overlay/pageInput';
import { draggedCrop } from '../objectGeometry';
import type { Crop, ObjectsController } from '../ObjectsController';
import { applyCrop, BAR_RISE, cancelCrop } from '../pictureActions';

/** In pixels, the room that a handle needs beside its edge. */
const HANDLE_REACH = 12;

interface CropFrameProps {
  controller: ObjectsController;
  crop: Crop;
  page: PageGeometry;
  scale: number;
}

export function CropFrame({ controller, crop, page, scale }: CropFrameProps) {
  const frame = useRef<HTMLDivElement>(null);
  const drag = useRef<{ handle: ResizeHandle; rect: Rect<'page'>; start: Point<'page'> }>(undefined);
  const surface = () => frame.current!.closest<HTMLElement>('.edit-overlay')!;
  useEffect(() => surface().focus({ preventScroll: true }), []);

  function onPress(event: PointerEvent, handle: ResizeHandle): void {
    event.currentTarget.setPointerCapture(event.pointerId);
    const start = pointOnPage(page, surface(), scale, event);
    drag.current = { handle: userHandle(page, crop.rect, handle), rect: crop.rect, start };
  }

  function onMove(event: PointerEvent): void {
    if (!drag.current) return;
    const { handle, rect, start } = drag.current;
    const [x, y] = pointOnPage(page, surface(), scale, event);
    controller.set({ crop: { ...crop, rect: draggedCrop(rect, handle, [x - start[0], y - start[1]], crop.item.bounds) } });
  }

  const picture = transformRect(page.pageToView, crop.item.bounds);
  const kept = transformRect(page.pageToView, crop.rect);
  const keptInPicture = kept.map((edge, index) => (edge - picture[index % 2]!) * scale);
  return (
    <div onPointerDown={event => event.stopPropagation()}>
      <div className="crop-shade" style={pctRect(page, picture)}>
        <div
          style={{
            left: keptInPicture[0],
            top: keptInPicture[1],
            width: (kept[2] - kept[0]) * scale,
            height: (kept[3] - kept[1]) * scale,
          }}
        />
      </div>
      <div ref={frame} className="crop-frame" style={pctRect(page, kept)}>
        {handles.map(handle => (
          <div
            key={handle}
            role="button"
            aria-label={`Crop ${handle}`}
            style={handleStyle(page, handle)}
            onPointerDown={event => onPress(event, handle)}
            onPointerMove={onMove}
            onLostPointerCapture={() => (drag.current = undefined)}
          />
        ))}
      </div>
      <div
        className="page-bar crop-bar"
        style={{
          left: Math.max(0, picture[0] * scale),
          top: barTop(picture[1] * scale, picture[3] * scale, pageSize(page)[1] * scale),
          rotate: `${-(page.viewRotation ?? 0)}deg`,
        }}
        onMouseDown={event => event.preventDefault()}
      >
        <Button className="primary" onClick={() => controller.run(() => applyCrop(controller))}>
          <Check />
          Apply crop
        </Button>
        <Button className="quiet" onClick={() => cancelCrop(controller)}>
          <X />
          Cancel crop
        </Button>
      </div>
    </div>
  );
}

/** Above the picture; at the page's top below it, else inside it. It must not cover the handles. All in pixels. */
function barTop(top: number, bottom: number, pageHeight: number): number {
  if (top >= BAR_RISE) return top - BAR_RISE;
  return bottom + BAR_RISE <= pageHeight ? bottom + HANDLE_REACH : Math.max(0, top) + HANDLE_REACH;
}
