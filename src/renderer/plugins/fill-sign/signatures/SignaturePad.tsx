// The area in which a signature is drawn with a mouse, a pen or a finger.
import { useLayoutEffect, useRef, type PointerEvent as ReactPointerEvent } from 'react';
import type { RGB } from '../../../../shared/operations/annots';
import { rgbToHex } from '../../../kit/colors';
import { isRealPressure, widthAtPressure, type Stroke, type StrokePoint } from '../../../services/annotations/pictures/strokes';

/** In drawing units, which are pixels unless the dialog is narrower. */
export const PAD = { width: 560, height: 180, penWidth: 2.8 };

export function SignaturePad({ strokes, onChange, color }: { strokes: Stroke[]; onChange(strokes: Stroke[]): void; color: RGB }) {
  const canvas = useRef<HTMLCanvasElement>(null);
  const live = useRef<Stroke & { pointerId: number }>(undefined);
  const redraw = () => paint(canvas.current!, live.current ? [...strokes, live.current] : strokes, color);
  useLayoutEffect(redraw);

  function pointOf({ clientX, clientY, pressure, timeStamp }: PointerEvent): StrokePoint {
    const { left, top, width, height } = canvas.current!.getBoundingClientRect();
    return { x: ((clientX - left) / width) * PAD.width, y: ((clientY - top) / height) * PAD.height, pressure, time: timeStamp };
  }

  function begin({ button, pointerId, nativeEvent }: ReactPointerEvent): void {
    if (button !== 0 || live.current) return;
    canvas.current!.setPointerCapture(pointerId);
    live.current = { pointerId, points: [pointOf(nativeEvent)] };
    redraw();
  }

  function extend({ pointerId, nativeEvent }: ReactPointerEvent): void {
    if (live.current?.pointerId !== pointerId) return;
    const samples = nativeEvent.getCoalescedEvents();
    live.current.points.push(...(samples.length ? samples : [nativeEvent]).map(pointOf));
    redraw();
  }

  function end({ pointerId, type }: ReactPointerEvent): void {
    if (live.current?.pointerId !== pointerId) return;
    const { points } = live.current;
    live.current = undefined;
    if (type === 'pointerup') onChange([...strokes, { points }]);
    else redraw();
  }

  return (
    <div className="signature-paper signature-pad">
      <canvas
        ref={canvas}
        role="img"
        aria-label="Signature drawing area"
        width={Math.round(PAD.width * devicePixelRatio)}
        height={Math.round(PAD.height * devicePixelRatio)}
        onPointerDown={begin}
        onPointerMove={extend}
        onPointerUp={end}
        onPointerCancel={end}
      />
    </div>
  );
}

function widthAt({ pressure }: StrokePoint): number {
  return isRealPressure(pressure) ? widthAtPressure(PAD.penWidth, pressure) : PAD.penWidth;
}

function paint(canvas: HTMLCanvasElement, strokes: Stroke[], color: RGB): void {
  const context = canvas.getContext('2d')!;
  context.reset();
  context.scale(canvas.width / PAD.width, canvas.height / PAD.height);
  context.strokeStyle = context.fillStyle = rgbToHex(color);
  context.lineCap = context.lineJoin = 'round';
  for (const { points } of strokes) {
    let from = points[0]!;
    context.beginPath();
    context.arc(from.x, from.y, widthAt(from) / 2, 0, 2 * Math.PI);
    context.fill();
    for (const to of points.slice(1)) {
      context.beginPath();
      context.moveTo(from.x, from.y);
      context.lineTo(to.x, to.y);
      context.lineWidth = (widthAt(from) + widthAt(to)) / 2;
      context.stroke();
      from = to;
    }
  }
}
