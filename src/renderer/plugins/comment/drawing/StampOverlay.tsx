// Places the chosen stamp with a click.
import { useState } from 'react';
import type { Point } from '../../../../shared/pageSpaces';
import { pctRect } from '../../../geometry';
import type { PageGeometry } from '../../../host/types';
import { AnnotLayer } from '../../../services/annotations/layer/AnnotLayer';
import { loadStoredImage } from '../../../services/annotations/pictures/signStore';
import { useTools } from '../tools/toolStore';
import { place } from './placing';
import { rectAround } from './shapes';

const STAMP_SIZE = [150, 44] as const;
const WIDEST_PICTURE = 160;

export function StampOverlay({ page }: { page: PageGeometry }) {
  const stamp = useTools(state => state.stamp);
  const [hover, setHover] = useState<Point<'shown'>>();

  async function placeAt(point: Point<'shown'>): Promise<void> {
    const labelled = { type: 'Stamp', contents: stamp.label } as const;
    if ('icon' in stamp)
      return place('stamp', page, { ...labelled, rect: rectAround(point, ...STAMP_SIZE), icon: stamp.icon, color: stamp.color });
    const picture = await loadStoredImage(stamp.imageId);
    if (!picture) return;
    const width = Math.min(WIDEST_PICTURE, picture.width / 2);
    await place('stamp', page, {
      ...labelled,
      rect: rectAround(point, width, (width * picture.height) / picture.width),
      image: picture.png,
    });
  }
  return (
    <AnnotLayer page={page} capture onHover={setHover} onLeave={() => setHover(undefined)} onPlace={placeAt}>
      {hover && (
        <div className="comment-stamp-ghost" style={pctRect(page, rectAround(hover, ...STAMP_SIZE))}>
          {stamp.label}
        </div>
      )}
    </AnnotLayer>
  );
}
