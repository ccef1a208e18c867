// Polylines, polygons and clouds, made by clicking their vertices.
import { useEffect, useEffectEvent, useState } from 'react';
import type { Point } from '../../../../shared/pageSpaces';
import { pctPoint } from '../../../geometry';
import { shortcutForEvent } from '../../../host/shortcuts';
import type { PageGeometry } from '../../../host/types';
import { AnnotLayer } from '../../../services/annotations/layer/AnnotLayer';
import { PageDrawing } from '../../../services/annotations/layer/PageDrawing';
import { styleOf } from '../tools/toolStore';
import { place, previewPen } from './placing';
import { distance, polySpec, type PolyTool } from './shapes';

/** So that the second press of a double-click adds no vertex. */
const SAME_VERTEX = 2;

export function PolyOverlay({ page, tool }: { page: PageGeometry; tool: PolyTool }) {
  const [vertices, setVertices] = useState<Point<'shown'>[]>([]);
  const [hover, setHover] = useState<Point<'shown'>>([0, 0]);
  const last = vertices.at(-1);

  function add(point: Point<'shown'>): void {
    setHover(point);
    if (!last || distance(last, point) > SAME_VERTEX) setVertices([...vertices, point]);
  }
  function finish(): void {
    const spec = polySpec(tool, vertices, styleOf(tool));
    setVertices([]);
    if (spec) void place(tool, page, spec);
  }
  const onKeyDown = useEffectEvent((event: KeyboardEvent) => {
    if (!last) return;
    if (event.key === 'Enter') finish();
    else if (event.key === 'Escape') setVertices([]);
    else if (event.key === 'Backspace' || shortcutForEvent(event) === 'ctrl+z') setVertices(vertices.slice(0, -1));
    else return;
    event.preventDefault();
    // Undo would take back the step before this shape.
    event.stopPropagation();
  });
  useEffect(() => {
    const listener = (event: KeyboardEvent) => onKeyDown(event);
    window.addEventListener('keydown', listener, true);
    return () => window.removeEventListener('keydown', listener, true);
  }, []);

  const points = [...vertices, hover].join(' ');
  return (
    <AnnotLayer page={page} capture onBackgroundDown={add} onHover={last && setHover} onBackgroundDoubleClick={finish}>
      {last && (
        <>
          <PageDrawing page={page} {...previewPen(styleOf(tool))}>
            {tool === 'polyline' ? (
              <polyline points={points} fill="none" />
            ) : (
              <polygon points={points} fillOpacity={0.5} strokeDasharray={tool === 'cloud' ? '2 2' : undefined} />
            )}
            {vertices.map(([x, y], index) => (
              <circle key={index} cx={x} cy={y} r={2} fill="#2873ee" stroke="none" />
            ))}
          </PageDrawing>
          <div className="comment-hint" style={{ ...pctPoint(page, hover), rotate: `${-(page.viewRotation ?? 0)}deg` }}>
            Double-click or press Enter to finish
          </div>
        </>
      )}
    </AnnotLayer>
  );
}
