// The resources with which an object is painted: its font, its patterns, or a shading. Each of them may hold content.
import type { PDFObject } from 'mupdf';
import { latinBytes } from '../../base/latinText';
import { get, latin, subtypeOf } from '../../base/pdfObjects';
import { DRAWING_CATEGORIES, drawingOf, usedNames } from '../../content/drawings';
import { STROKING_MODES } from '../../content/harden';
import type { ObjectDetail } from '../../content/pageDetails';
import { name } from '../../content/syntax/operands';
import { parseContent } from '../../content/syntax/parseContent';
import { SHOWS } from './removeGlyphs';

/** A drawing with more curves and lines may be outlined letters or a signature. */
const MOST_PLAIN_SEGMENTS = 40;
const SEGMENTS = new Set(['l', 'c', 'v', 'y']);

export interface Paint {
  category: 'Font' | 'Pattern' | 'Shading';
  name: string;
}

/** A form has none: what it draws has. */
export function paintsOf({ object, before }: ObjectDetail): Paint[] {
  if (object.kind === 'form') return [];
  if (object.kind === 'shading') return [{ category: 'Shading', name: object.resName }];
  const isPicture = object.kind === 'image' && !object.isMask;
  const { fill, stroke } =
    object.kind === 'path'
      ? object.paint
      : { fill: !isPicture, stroke: object.kind === 'text' && STROKING_MODES.includes(object.renderMode) };
  const paints: Paint[] = object.kind === 'text' ? [{ category: 'Font', name: object.fontResName }] : [];
  for (const pattern of [fill && patternOf(before.fillCommand), stroke && patternOf(before.strokeCommand)]) {
    if (pattern) paints.push({ category: 'Pattern', name: pattern });
  }
  return paints;
}

/** The name of the pattern that a colour command chooses, else "". */
export function patternOf(command: string): string {
  return /scn$/i.test(command) ? name(parseContent(latinBytes(command)).operations.at(-1)?.operands.at(-1)) : '';
}

/** Whether a pattern holds text, a picture or a detailed drawing. `around` are the resources that list it. */
export function holdsContent(resource: PDFObject, around: PDFObject, visited = new Set<number>()): boolean {
  const drawing = drawingOf(resource, around);
  if (!drawing) return subtypeOf(resource) === 'Image';
  if (visited.has(drawing.holder.asIndirect())) return false;
  visited.add(drawing.holder.asIndirect());
  const operators = parseContent(latinBytes(latin(drawing.holder))).operations.map(({ operator }) => operator);
  if (operators.some(operator => operator === 'BI' || SHOWS.has(operator))) return true;
  if (operators.filter(operator => SEGMENTS.has(operator)).length > MOST_PLAIN_SEGMENTS) return true;
  const used = usedNames(drawing);
  const inner = DRAWING_CATEGORIES.flatMap(category =>
    [...used[category]].map(key => get(get(drawing.resources, category), key)),
  );
  return inner.some(next => holdsContent(next, drawing.resources, visited));
}
