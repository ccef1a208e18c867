// The marked content around objects: spans that say what their text reads as, the program's own text boxes, and layers.
import type { PDFObject } from 'mupdf';
import { get, isPresent } from '../base/pdfObjects';
import { TEXT_BOX_PREFIX } from '../content/changing/ownMarks';
import type { ContentObject, PageModel } from '../content/model';
import { getPageDetails, type ContentSource, type ObjectDetail } from '../content/pageDetails';
import { name } from '../content/syntax/operands';

/** Marked content with an ActualText entry. */
export interface TextSpan {
  source: ContentSource;
  /** The indexes of its BDC and of its EMC, which may be missing. */
  open: number;
  close: number | undefined;
  /** With the shows that only move the text position. */
  runs: ObjectDetail[];
  isOwnBox: boolean;
}

export function isInOwnBox(object: ContentObject): boolean {
  return spanIdOf(object) !== undefined && object.markedContent.some(tag => tag.startsWith(TEXT_BOX_PREFIX));
}

/** The spans in which the objects lie. */
export function spansAround(model: PageModel, details: readonly ObjectDetail[]): TextSpan[] {
  const { sources, objects } = getPageDetails(model);
  const runsBySpan = new Map<string | undefined, ObjectDetail[]>(details.map(({ object }) => [spanIdOf(object), []]));
  runsBySpan.delete(undefined);
  if (runsBySpan.size === 0) return [];
  for (const detail of objects.values()) runsBySpan.get(spanIdOf(detail.object))?.push(detail);
  return Array.from(runsBySpan, ([id, runs]) => {
    const [, tag, index] = /^p\d+\/(.*)\/marked(\d+)$/s.exec(id!)!;
    const source = sources.find(candidate => candidate.tag === tag)!;
    const open = Number(index);
    return { source, open, close: closingIndex(source, open), runs, isOwnBox: isInOwnBox(runs[0]!.object) };
  });
}

function spanIdOf(object: ContentObject): string | undefined {
  return object.kind === 'text' ? object.actualTextSpan : undefined;
}

function closingIndex({ parsed: { operations } }: ContentSource, open: number): number | undefined {
  let depth = 0;
  for (let index = open; index < operations.length; index++) {
    depth += depthChange(operations[index]!.operator);
    if (depth === 0) return index;
  }
  return undefined;
}

function depthChange(operator: string): number {
  if (operator === 'BMC' || operator === 'BDC') return 1;
  return operator === 'EMC' ? -1 : 0;
}

/** The layers that must be on for the object to show, outermost first: those of marked content, and those of forms. */
export function layersAround({ source, object }: ObjectDetail): PDFObject[] {
  const isMarked = object.markedContent.includes('OC');
  const layersAt = (within: ContentSource, index: number): PDFObject[] => [
    ...(within.parent ? [...layersAt(within.parent.source, within.parent.op), get(within.ref, 'OC')] : []),
    ...(isMarked ? markedLayersAt(within, index) : []),
  ];
  return layersAt(source, object.ops.first).filter(isPresent);
}

function markedLayersAt({ parsed, resources }: ContentSource, index: number): PDFObject[] {
  const open: number[] = [];
  for (let at = 0; at < index; at++) {
    const change = depthChange(parsed.operations[at]!.operator);
    if (change > 0) open.push(at);
    if (change < 0) open.pop();
  }
  return open
    .map(at => parsed.operations[at]!.operands)
    .filter(([tag]) => name(tag) === 'OC')
    .map(([, properties]) => get(get(resources, 'Properties'), name(properties)));
}
