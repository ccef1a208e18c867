// Gathers changes of style, so that a dragged slider or a typed number is one undo step.
import { useRef, useState } from 'react';
import type { AnnotationPatch } from '../../../../shared/operations/annots';
import { untilTaken, useHeldEdit } from '../../../services/annotations/editors/heldEdits';
import { refOf, type AnnotRef } from '../../../services/annotations/store/annotationStore';
import { updateAnnotation } from '../../../services/annotations/store/changes';

/** For a component that shows one annotation all its life. `pending` is what the store doesn't show yet. */
export function usePatchQueue(ref: AnnotRef) {
  const [pending, setPending] = useState<AnnotationPatch>({});
  const waiting = useRef<AnnotationPatch>(undefined);
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);

  async function flush(): Promise<boolean> {
    clearTimeout(timer.current);
    const patch = waiting.current;
    if (!patch) return true;
    waiting.current = undefined;
    const isTaken = await untilTaken(ref.docId, updateAnnotation(ref, patch, 'Change comment properties'));
    setPending(waiting.current ?? {});
    return isTaken;
  }
  useHeldEdit(ref.docId, flush, {
    unsent: () => (waiting.current ? [{ method: 'annots.update', args: { ...refOf(ref), patch: waiting.current } }] : []),
  });

  function queue(patch: AnnotationPatch, delay = 0): void {
    waiting.current = { ...waiting.current, ...patch };
    setPending(before => ({ ...before, ...patch }));
    clearTimeout(timer.current);
    timer.current = setTimeout(flush, delay);
  }
  return { pending, queue };
}
