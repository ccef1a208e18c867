// What the drawing tools share: the pen of their previews, and the end of a placement.
import type { AnnotationSpec } from '../../../../shared/operations/annots';
import { rgbToHex } from '../../../kit/colors';
import type { PageRef } from '../../../services/annotations/store/annotationStore';
import { createAndSelect } from '../../../services/annotations/store/changes';
import { putAway } from '../tools/commentMode';
import type { ToolId, ToolStyle } from '../tools/toolStore';

export function previewPen({ color, fill, width }: ToolStyle) {
  return { stroke: rgbToHex(color), strokeWidth: width, fill: fill ? rgbToHex(fill) : 'none' };
}

/** Hands the annotation to the select tool and the inspector. The tool goes first: a double-click would place two. */
export async function place(tool: ToolId, page: PageRef, spec: AnnotationSpec): Promise<void> {
  if (!putAway(tool)) return;
  await createAndSelect(page, spec, { inspector: true });
}
