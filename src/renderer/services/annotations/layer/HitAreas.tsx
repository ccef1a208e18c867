// The unseen areas by which annotations are picked. The annotations themselves are part of the page's picture.
import { memo, type MouseEvent, type PointerEvent } from 'react';
import type { Rect } from '../../../../shared/pageSpaces';
import { pctRect } from '../../../geometry';
import type { PageGeometry } from '../../../host/types';
import { openForTyping, select, type Annotation } from '../store/annotationStore';
import { isMovable, titleFor } from '../store/descriptions';
import { PageDrawing } from './PageDrawing';
import type { BeginGesture } from './useAnnotGesture';

const SHORT_SIDE = 8;
const WIDENED_SIDE = 14;

/** Hit on its outline only, so that a press inside an empty shape reaches what lies beneath. */
function strokeHit({ type, interiorColor }: Annotation): boolean {
  return ['Line', 'PolyLine', 'Ink'].includes(type) || (['Square', 'Circle', 'Polygon'].includes(type) && !interiorColor);
}

function padRect([x0, y0, x1, y1]: Rect<'shown'>): Rect<'shown'> {
  const growth = (side: number) => (side < SHORT_SIDE ? (WIDENED_SIDE - side) / 2 : 0);
  const [across, down] = [growth(x1 - x0), growth(y1 - y0)];
  return [x0 - across, y0 - down, x1 + across, y1 + down];
}

interface Props {
  page: PageGeometry;
  items: Annotation[];
  selected?: Annotation;
  begin: BeginGesture;
}

export const HitAreas = memo(function HitAreas({ page, items, selected, begin }: Props) {
  const outlined = items.filter(strokeHit);
  const propsOf = (item: Annotation) => ({
    'data-annot-id': item.id,
    'data-annot-type': item.type,
    'data-movable': isMovable(item),
    'data-selected': item === selected,
    onPointerDown: (event: PointerEvent) => begin(event, item),
    onDoubleClick(event: MouseEvent) {
      event.stopPropagation();
      if (!openForTyping(item)) select(item, { inspector: true });
    },
  });
  return (
    <>
      {items
        .filter(item => !strokeHit(item))
        .map(item => (
          <div
            key={item.id}
            className="annot-hit"
            title={titleFor(item)}
            style={pctRect(page, padRect(item.bounds))}
            {...propsOf(item)}
          />
        ))}
      {outlined.length > 0 && (
        <PageDrawing page={page}>
          {outlined.map(item => (
            <g key={item.id} className="annot-outline" strokeWidth={Math.max(8, (item.borderWidth ?? 1) + 6)} {...propsOf(item)}>
              <title>{titleFor(item)}</title>
              <StrokeShape item={item} />
            </g>
          ))}
        </PageDrawing>
      )}
    </>
  );
});

function StrokeShape({ item: { type, rect, bounds, borderWidth = 1, vertices, line, ink } }: { item: Annotation }) {
  const [x0, y0, x1, y1] = rect ?? bounds;
  const [width, height] = [Math.max(0, x1 - x0 - borderWidth), Math.max(0, y1 - y0 - borderWidth)];
  if (type === 'Circle') return <ellipse cx={(x0 + x1) / 2} cy={(y0 + y1) / 2} rx={width / 2} ry={height / 2} />;
  if (type === 'Line') return line && <polyline points={line.join(' ')} />;
  if (type === 'Polygon' && vertices?.length) return <polygon points={vertices.join(' ')} />;
  if (type === 'PolyLine' && vertices?.length) return <polyline points={vertices.join(' ')} />;
  if (type !== 'Ink') return <rect x={x0 + borderWidth / 2} y={y0 + borderWidth / 2} width={width} height={height} />;
  return ink?.map((stroke, index) =>
    stroke.length === 1 ? (
      <circle key={index} cx={stroke[0]![0]} cy={stroke[0]![1]} r={1} />
    ) : (
      <polyline key={index} points={stroke.join(' ')} />
    ),
  );
}
