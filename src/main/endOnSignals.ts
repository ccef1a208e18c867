// Ends the program when its terminal closes or the system asks. Nobody is there to answer a question, so unsaved work goes
// into the recovery copies.

const LAST_COPIES_MS = 5000;
/** npm hands on the Ctrl+C that the terminal has sent us too: that is no second one. */
const SAME_SIGNAL_MS = 300;

export function endOnSignals(keepUnsavedWork: () => Promise<void> | undefined, end: () => void): void {
  let firstAt: number | undefined;

  async function onSignal(): Promise<void> {
    if (firstAt !== undefined) return performance.now() - firstAt > SAME_SIGNAL_MS ? end() : undefined;
    firstAt = performance.now();
    setTimeout(end, LAST_COPIES_MS).unref();
    await keepUnsavedWork();
    end();
  }

  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) process.on(signal, onSignal);
}
