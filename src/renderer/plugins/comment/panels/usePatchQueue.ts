// Gathers changes of style, so that a dragged slider or a typed number is one undo step.
import { useRef, useState } from 'react';
import type { AnnotationPatch } from '../../../../shared/operations/annots';
import { untilTaken, useHeldEdit } from '../../../services/annotations/editors/heldEdits';
import { grownRect } from '../../../services/annotations/editors/textBoxes';
import { refOf, type Annotation } from '../../../services/annotations/store/annotationStore';
import { asItIsNow, prepared, updateAnnotation } from '../../../services/annotations/store/changes';
import type { Turn } from '../../../state/DocumentQueue';

/** A text box grows with its letters and its border. */
async function withRoom(item: Annotation, patch: AnnotationPatch): Promise<AnnotationPatch> {
  const needsRoom = item.type === 'FreeText' && (patch.fontSize !== undefined || patch.borderWidth !== undefined);
  return needsRoom ? { ...patch, rect: grownRect(await asItIsNow(item), patch) } : patch;
}

/** For a component that shows one annotation all its life. `pending` is what the store doesn't show yet. */
export function usePatchQueue(item: Annotation) {
  const [pending, setPending] = useState<AnnotationPatch>({});
  const waiting = useRef<AnnotationPatch>(undefined);
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);

  async function flush(): Promise<boolean> {
    clearTimeout(timer.current);
    const patch = waiting.current;
    if (!patch) return true;
    waiting.current = undefined;
    const update = async (turn: Turn) => updateAnnotation(item, await withRoom(item, patch), 'Change comment properties', turn);
    const isTaken = await untilTaken(item.docId, prepared(item.docId, update));
    setPending(waiting.current ?? {});
    return isTaken;
  }
  useHeldEdit(item.docId, flush, {
    async unsent() {
      const patch = waiting.current && (await withRoom(item, waiting.current));
      return patch ? [{ method: 'annots.update', args: { ...refOf(item), patch } }] : [];
    },
  });

  function queue(patch: AnnotationPatch, delay = 0): void {
    waiting.current = { ...waiting.current, ...patch };
    setPending(before => ({ ...before, ...patch }));
    clearTimeout(timer.current);
    timer.current = setTimeout(flush, delay);
  }
  return { pending, queue };
}
