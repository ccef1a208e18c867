// What the drawing tools make of the pointer's way.
import type { AnnotationSpec } from '../../../../shared/operations/annots';
import type { Point, Rect } from '../../../../shared/pageSpaces';
import { isRealPressure, meanPressure, smoothStroke } from '../../../services/annotations/pictures/strokes';
import type { ToolStyle } from '../tools/toolStore';

type Place = Point<'shown'>;
export type ShapeTool = 'rect' | 'ellipse' | 'line' | 'arrow';
export type PolyTool = 'polyline' | 'polygon' | 'cloud';
export type InkStroke = { point: Place; pressure: number }[];

/** A shorter drag counts as a click, which makes a shape of a usual size. */
const LEAST_DRAG = 3;
const EIGHTH_TURN = Math.PI / 4;

export const distance = (a: Place, b: Place) => Math.hypot(b[0] - a[0], b[1] - a[1]);

export function rectOf(a: Place, b: Place): Rect<'shown'> {
  return [Math.min(a[0], b[0]), Math.min(a[1], b[1]), Math.max(a[0], b[0]), Math.max(a[1], b[1])];
}

export function rectAround([x, y]: Place, width: number, height: number): Rect<'shown'> {
  return [x - width / 2, y - height / 2, x + width / 2, y + height / 2];
}

/** The far corner of a square. */
export function constrain([x, y]: Place, to: Place): Place {
  const [dx, dy] = [to[0] - x, to[1] - y];
  const side = Math.max(Math.abs(dx), Math.abs(dy));
  return [dx < 0 ? x - side : x + side, dy < 0 ? y - side : y + side];
}

export function snapAngle(from: Place, to: Place): Place {
  const angle = Math.round(Math.atan2(to[1] - from[1], to[0] - from[0]) / EIGHTH_TURN) * EIGHTH_TURN;
  const length = distance(from, to);
  return [from[0] + length * Math.cos(angle), from[1] + length * Math.sin(angle)];
}

function outline({ color, width, opacity, dashed }: ToolStyle) {
  return { color, borderWidth: width, opacity, borderStyle: dashed ? 'Dashed' : 'Solid' } as const;
}

export function shapeSpec(tool: ShapeTool, from: Place, to: Place, style: ToolStyle): AnnotationSpec {
  const isClick = Math.abs(to[0] - from[0]) < LEAST_DRAG && Math.abs(to[1] - from[1]) < LEAST_DRAG;
  const area = { rect: isClick ? rectAround(from, 80, 50) : rectOf(from, to), interiorColor: style.fill, ...outline(style) };
  const end: Place = distance(from, to) < LEAST_DRAG ? [from[0] + 80, from[1]] : to;
  const line: AnnotationSpec = { type: 'Line', line: [from, end], ...outline(style) };
  switch (tool) {
    case 'rect':
      return { type: 'Square', ...area };
    case 'ellipse':
      return { type: 'Circle', ...area };
    case 'line':
      return line;
    case 'arrow':
      return { ...line, intent: 'LineArrow', lineEndings: { start: 'None', end: 'OpenArrow' } };
  }
}

/** Nothing of too few vertices. */
export function polySpec(tool: PolyTool, vertices: Place[], style: ToolStyle): AnnotationSpec | undefined {
  if (vertices.length < (tool === 'polyline' ? 2 : 3)) return undefined;
  const polygon: AnnotationSpec = { type: 'Polygon', vertices, interiorColor: style.fill, ...outline(style) };
  const specs: Record<PolyTool, AnnotationSpec> = {
    polyline: { type: 'PolyLine', vertices, ...outline(style) },
    polygon,
    cloud: { ...polygon, borderEffect: 'Cloudy', intent: 'PolygonCloud' },
  };
  return specs[tool];
}

export function inkLine(stroke: InkStroke): Place[] {
  const points = stroke.map(sample => sample.point);
  const [x, y] = points[0]!;
  return points.length === 1
    ? [
        [x, y],
        [x + 0.5, y + 0.5],
      ]
    : points;
}

export function inkSpec(strokes: InkStroke[], { color, width, opacity }: ToolStyle): AnnotationSpec {
  const samples = strokes.flat();
  const isPen = samples.some(sample => isRealPressure(sample.pressure));
  const borderWidth = isPen ? Math.max(0.5, width * (0.6 + 0.8 * meanPressure(samples))) : width;
  return { type: 'Ink', ink: strokes.map(stroke => smoothStroke(inkLine(stroke))), color, borderWidth, opacity };
}
