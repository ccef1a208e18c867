// Walks what a page draws without letting a failure cross MuPDF's own frames.
import type { Device } from 'mupdf';
import { lib, mupdf } from './library';

/** A device whose callbacks may throw: nothing crosses MuPDF's own frames; the failure comes out of finish(). */
export function listen(callbacks: Record<string, (...args: any[]) => any>): { device: Device; finish(): void } {
  let failure: { error: unknown } | undefined;
  const safe: Record<string, (...args: any[]) => any> = {};
  for (const [name, f] of Object.entries(callbacks))
    safe[name] = (...args) => {
      if (name === 'fillShade') lib._wasm_keep_shade(args[0].pointer); // the package forgets to
      if (failure) return 0;
      try {
        return f(...args);
      } catch (error) {
        failure = { error };
        return 0;
      }
    };
  const device = new mupdf.Device(safe);
  return {
    device,
    finish() {
      try {
        device.close();
      } finally {
        device.destroy();
      }
      if (failure) throw failure.error;
    },
  };
}
