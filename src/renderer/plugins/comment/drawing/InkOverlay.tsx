// Free-hand drawing. Strokes that follow one another quickly become one annotation.
import { useRef, useState, type PointerEvent } from 'react';
import type { Point } from '../../../../shared/pageSpaces';
import type { PageGeometry } from '../../../host/types';
import { untilTaken, useHeldEdit } from '../../../services/annotations/editors/heldEdits';
import { AnnotLayer } from '../../../services/annotations/layer/AnnotLayer';
import { PageDrawing } from '../../../services/annotations/layer/PageDrawing';
import { createAnnotation, creation } from '../../../services/annotations/store/changes';
import { useUnsavedMark } from '../../../state/unsavedWork';
import { styleOf } from '../tools/toolStore';
import { previewPen } from './placing';
import { inkLine, inkSpec, type InkStroke } from './shapes';

const PAUSE_MILLISECONDS = 900;

export function InkOverlay({ page }: { page: PageGeometry }) {
  const waiting = useRef<InkStroke[]>([]);
  /** Theirs: another colour that is chosen meanwhile is for the next stroke. */
  const penOfWaiting = useRef(styleOf('ink'));
  const isDrawing = useRef(false);
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  /** Also those on their way, until the page's picture has them. */
  const [shown, setShown] = useState<InkStroke[]>([]);

  const specOf = (strokes: InkStroke[]) => inkSpec(strokes, penOfWaiting.current);
  const save = () => commit(isDrawing.current ? waiting.current.length - 1 : undefined);
  async function commit(count = waiting.current.length): Promise<boolean> {
    clearTimeout(timer.current);
    const strokes = waiting.current.splice(0, count);
    if (strokes.length === 0) return true;
    const made = await untilTaken(page.docId, createAnnotation(page, specOf(strokes)).then(Boolean));
    setShown(all => all.filter(stroke => !strokes.includes(stroke)));
    return made;
  }
  useHeldEdit(page.docId, () => commit(), {
    // The stroke under way goes on, and into the next save.
    save,
    unsent() {
      const strokes = waiting.current.filter(stroke => stroke.length > 1);
      return strokes.length ? [creation(page, specOf(strokes))] : [];
    },
  });
  useUnsavedMark(page.docId, shown.length > 0);

  function begin(point: Point<'shown'>, { pressure }: PointerEvent): void {
    clearTimeout(timer.current);
    if (penOfWaiting.current !== styleOf('ink')) void commit();
    penOfWaiting.current = styleOf('ink');
    isDrawing.current = true;
    const stroke = [{ point, pressure }];
    waiting.current.push(stroke);
    setShown(all => [...all, stroke]);
  }
  function extend(_: Point<'shown'>, { pressure }: PointerEvent, points: Point<'shown'>[]): void {
    waiting.current.at(-1)?.push(...points.map(point => ({ point, pressure })));
    setShown(all => [...all]);
  }
  function pause(): void {
    isDrawing.current = false;
    timer.current = setTimeout(commit, PAUSE_MILLISECONDS);
  }

  const style = styleOf('ink');
  return (
    <AnnotLayer
      page={page}
      capture
      onBackgroundDown={begin}
      onBackgroundMove={extend}
      onBackgroundUp={pause}
      onBackgroundCancel={pause}
    >
      <PageDrawing
        page={page}
        {...previewPen(style)}
        fill="none"
        opacity={style.opacity}
        strokeLinecap="round"
        strokeLinejoin="round"
      >
        {shown.map((stroke, index) => (
          <polyline key={index} points={inkLine(stroke).join(' ')} />
        ))}
      </PageDrawing>
    </AnnotLayer>
  );
}
