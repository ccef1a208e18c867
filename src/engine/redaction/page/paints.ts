// The resources with which an object is painted: its font, its patterns and its soft masks. Each of them may hold content.
import type { PDFObject } from 'mupdf';
import { latinBytes } from '../../base/latinText';
import { get, n, subtypeOf } from '../../base/pdfObjects';
import { drawingOf, usedNames, type DrawingCategory } from '../../content/drawings';
import { STROKING_MODES } from '../../content/harden';
import { name } from '../../content/syntax/operands';
import type { ObjectDetail } from '../../content/pageDetails';
import { parseContent } from '../../content/syntax/parseContent';

export interface Paint {
  category: Exclude<DrawingCategory, 'XObject'>;
  name: string;
}

/** A form has none: what it draws has. */
export function paintsOf({ object, before }: ObjectDetail): Paint[] {
  if (object.kind === 'form') return [];
  const isPicture = object.kind === 'image' && !object.isMask;
  const { fill, stroke } =
    object.kind === 'path'
      ? object.paint
      : { fill: !isPicture, stroke: object.kind === 'text' && STROKING_MODES.includes(object.renderMode) };
  const paints: Paint[] = object.kind === 'text' ? [{ category: 'Font', name: object.fontResName }] : [];
  for (const pattern of [fill && patternOf(before.fillCommand), stroke && patternOf(before.strokeCommand)]) {
    if (pattern) paints.push({ category: 'Pattern', name: pattern });
  }
  if (before.maskBBox) for (const state of before.extStates) paints.push({ category: 'ExtGState', name: state });
  return paints;
}

/** The name of the pattern that a colour command chooses, else "". */
export function patternOf(command: string): string {
  return /scn$/i.test(command) ? name(parseContent(latinBytes(command)).operations.at(-1)?.operands.at(-1)) : '';
}

/** Whether a pattern or a soft mask holds text, or a picture of at least so many pixels. `around` are the resources that list it. */
export function holdsContent(resource: PDFObject, around: PDFObject, leastPixels: number, visited = new Set<number>()): boolean {
  const drawing = drawingOf(resource, around);
  if (!drawing) return subtypeOf(resource) === 'Image' && n(get(resource, 'Width')) * n(get(resource, 'Height')) >= leastPixels;
  if (visited.has(drawing.holder.asIndirect())) return false;
  visited.add(drawing.holder.asIndirect());
  const { Font, ...others } = usedNames(drawing);
  const inner = Object.entries(others).flatMap(([category, keys]) =>
    [...keys].map(key => get(get(drawing.resources, category), key)),
  );
  return Font.size > 0 || inner.some(next => holdsContent(next, drawing.resources, leastPixels, visited));
}
