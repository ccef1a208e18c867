// Lets what can wait give way to the pages in view. Priorities alone don't: between a page's quick image and the call for its
// sharp one the engine is idle, and would begin something else that nothing can interrupt.

const LONGEST_WAIT_MS = 1500;

let underWay = 0;
const waiting = new Set<() => void>();

/** A turn later, when the image that follows one just finished has been asked for. */
function releaseWhenIdle(): void {
  setTimeout(() => underWay || waiting.forEach(release => release()));
}

export function countAsDrawing<Result>(call: Promise<Result>): Promise<Result> {
  underWay++;
  return call.finally(() => {
    underWay--;
    releaseWhenIdle();
  });
}

/** Settles once the viewer waits for no image, or has waited for long. */
export function afterPageImages(): Promise<void> {
  return new Promise(resolve => {
    const timer = setTimeout(release, LONGEST_WAIT_MS);
    function release() {
      waiting.delete(release);
      clearTimeout(timer);
      resolve();
    }
    waiting.add(release);
    releaseWhenIdle();
  });
}
