// The two grips of an editor: one drags the paragraph, the other changes its width.
import { useRef, type PointerEvent, type RefObject } from 'react';
import type { Point } from '../../../../shared/pageSpaces';
import { eventToP, inverse, pageSize, transformPoint, transformRect, withinReach } from '../../../geometry';
import type { PageGeometry } from '../../../host/types';
import { planLayout } from '../session/planLayout';
import { moveParagraph } from '../session/commitSession';
import type { TextSession } from '../session/TextSession';
import type { TextEditing } from '../TextEditing';
import { frameBox } from './frameGeometry';

/** In points. */
const LONGEST_CLICK = 2;
const LEAST_WIDTH = 20;

export type GripHandlers = ReturnType<typeof useGrips>['moveGrip'];

interface Drag {
  onMove(offset: Point<'shown'>): void;
  onEnd(): void;
}

export function useGrips(
  editing: TextEditing,
  session: TextSession,
  page: PageGeometry,
  layer: RefObject<HTMLElement | null>,
  shownWidth: () => number,
) {
  const drag = useRef<Drag & { start: Point<'shown'> }>(undefined);
  const pointOf = (event: PointerEvent) => eventToP(page, event, layer.current!);

  function grip(begin: () => Drag | undefined) {
    return {
      onPointerDown(event: PointerEvent) {
        const begun = event.button === 0 && session.editing ? begin() : undefined;
        if (!begun) return;
        event.currentTarget.setPointerCapture(event.pointerId);
        drag.current = { ...begun, start: pointOf(event) };
      },
      onPointerMove(event: PointerEvent) {
        if (!drag.current) return;
        const [x, y] = pointOf(event);
        drag.current.onMove([x - drag.current.start[0], y - drag.current.start[1]]);
      },
      onLostPointerCapture() {
        drag.current?.onEnd();
        drag.current = undefined;
      },
    };
  }
  return {
    moveGrip: grip(() => beginMove(editing, session, page)),
    widthGrip: grip(() => beginResize(editing, session, shownWidth())),
  };
}

function beginMove(editing: TextEditing, session: TextSession, page: PageGeometry): Drag | undefined {
  const { engine, ui } = editing.context;
  if (session.paragraph && session.dirty) return void ui.toast('Apply text changes before moving this paragraph.');
  const frame = transformRect(session.toPage, frameBox(session));
  return {
    onMove: offset => editing.update(session, { offset: withinReach(frame, offset, [0, 0, ...pageSize(page)]) }),
    async onEnd() {
      const { docId, pageId, offset, box } = session;
      if (!offset || Math.hypot(...offset) < LONGEST_CLICK) return editing.update(session, { offset: undefined });
      if (!box) return moveParagraph(editing, session, offset);
      const bbox = transformRect<'shown', 'shown'>([1, 0, 0, 1, offset[0], offset[1]], box.bbox);
      // The room of a growing box belongs to its place.
      const grow =
        session.grow &&
        (await engine.call('text.room', { docId, pageId, bbox, size: session.style.size }).catch(() => undefined));
      editing.update(session, { box: { ...box, bbox }, grow, offset: undefined, baseline: undefined, dirty: true });
      planLayout(editing, session);
    },
  };
}

function beginResize(editing: TextEditing, session: TextSession, startWidth: number): Drag {
  const [a, b, c, d] = inverse(session.toPage);
  const [left, top, , bottom] = frameBox(session);
  session.surface?.rememberForUndo();
  return {
    onMove(offset) {
      const [along] = transformPoint<'shown', 'layout'>([a, b, c, d, 0, 0], offset);
      const width = Math.max(LEAST_WIDTH, startWidth + along);
      const box = session.box && { bbox: transformRect(session.toPage, [left, top, left + width, bottom]), autoWidth: false };
      editing.update(session, { width, box, lines: [], edits: [], dirty: true });
    },
    onEnd: () => planLayout(editing, session),
  };
}
