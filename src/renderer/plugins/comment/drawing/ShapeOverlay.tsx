// Rectangles, ellipses, lines and arrows, each made by one drag.
import type { Quad } from '../../../../shared/pageSpaces';
import { bounds } from '../../../geometry';
import type { PageGeometry } from '../../../host/types';
import { AnnotLayer } from '../../../services/annotations/layer/AnnotLayer';
import { PageDrawing } from '../../../services/annotations/layer/PageDrawing';
import { quadBounds } from '../../../viewer/quadBounds';
import { styleOf } from '../tools/toolStore';
import { place, previewPen } from './placing';
import { constrain, rectOf, shapeSpec, snapAngle, type ShapeTool } from './shapes';
import { useDrag, type Drag } from './useDrag';

/** Between words and the line around them, in points. */
const ROOM = 3;

export function ShapeOverlay({ page, tool }: { page: PageGeometry; tool: ShapeTool }) {
  const { drag, handlers } = useDrag(
    ({ from, to }) => void place(tool, page, shapeSpec(tool, from, to, styleOf(tool))),
    tool === 'rect' || tool === 'ellipse' ? constrain : snapAngle,
  );
  function drawAround(words: Quad<'shown'>[]): void {
    const [x0, y0, x1, y1] = bounds(words.map(quadBounds));
    void place(tool, page, shapeSpec(tool, [x0 - ROOM, y0 - ROOM], [x1 + ROOM, y1 + ROOM], styleOf(tool)));
  }
  return (
    <AnnotLayer page={page} capture onFound={tool === 'rect' || tool === 'ellipse' ? drawAround : undefined} {...handlers}>
      {drag && (
        <PageDrawing page={page} {...previewPen(styleOf(tool))}>
          <Preview tool={tool} {...drag} />
        </PageDrawing>
      )}
    </AnnotLayer>
  );
}

function Preview({ tool, from, to }: Drag & { tool: ShapeTool }) {
  const [x0, y0, x1, y1] = rectOf(from, to);
  const [width, height] = [x1 - x0, y1 - y0];
  if (tool === 'rect')
    return <rect x={x0} y={y0} width={width} height={height} strokeDasharray={styleOf(tool).dashed ? '4 3' : undefined} />;
  if (tool === 'ellipse') return <ellipse cx={x0 + width / 2} cy={y0 + height / 2} rx={width / 2} ry={height / 2} />;
  return <polyline points={[from, to].join(' ')} />;
}
