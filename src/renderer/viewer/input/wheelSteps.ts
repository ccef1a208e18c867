// Turns wheel events into zoom steps: one for each notch of a mouse, one for every few of a touchpad's small deltas.

/** By `deltaMode`: pixels, lines, pages. */
const PIXELS_PER_UNIT = [1, 33, 300];
const NOTCH = 30;
const ENOUGH = 60;
const PAUSE_MS = 300;

type Turn = Pick<WheelEvent, 'deltaY' | 'deltaMode' | 'timeStamp'>;

/** The answered function tells of each event whether to zoom in (1), out (-1) or not yet (0). */
export function wheelSteps(): (turn: Turn) => 1 | -1 | 0 {
  let sum = 0;
  let lastTime = -Infinity;
  return ({ deltaY, deltaMode, timeStamp }) => {
    const delta = deltaY * (PIXELS_PER_UNIT[deltaMode] ?? 1);
    if (!delta) return 0;
    if (timeStamp - lastTime > PAUSE_MS || Math.sign(sum) !== Math.sign(delta)) sum = 0;
    lastTime = timeStamp;
    sum += delta;
    if (Math.abs(delta) < NOTCH && Math.abs(sum) < ENOUGH) return 0;
    sum = 0;
    return delta < 0 ? 1 : -1;
  };
}
