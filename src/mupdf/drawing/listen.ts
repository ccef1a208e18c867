// Walks what a page draws. A failure that crossed MuPDF's own frames would skip its clean-up, and a few of those destroy it.
import type { Device, Shade, StrokeState } from 'mupdf';
import { destroyAfter } from '../destroyAfter';
import { lib, mupdf } from '../library';

/** The package does not export this type; its device has a second constructor, which takes a pointer. */
export type DeviceCallbacks = typeof Device extends { new (callbacks: infer Callbacks): Device; new (pointer: never): Device }
  ? Callbacks
  : never;

/** The package takes null here, whatever its types say. */
export const NO_STROKE = null as unknown as StrokeState;

export interface Listener {
  device: Device;
  /** Ends the device, and fails with the first failure of a callback. */
  finish(): void;
}

/** A device whose callbacks may throw. After a failure no callback is called again. */
export function listen(callbacks: DeviceCallbacks): Listener {
  let failure: { error: unknown } | undefined;

  const guarded = Object.entries(callbacks).map(([name, callback]) => [
    name,
    (...args: unknown[]) => {
      // The package wraps a shading without taking a reference, and drops one when the wrapper goes.
      if (name === 'fillShade') lib._wasm_keep_shade((args[0] as Shade).pointer);
      try {
        return failure ? 0 : callback(...args);
      } catch (error) {
        failure = { error };
        return 0;
      }
    },
  ]);

  const device = new mupdf.Device(Object.fromEntries(guarded));
  return {
    device,
    finish() {
      destroyAfter(device, () => device.close());
      if (failure) throw failure.error;
    },
  };
}

/** Hands `run` a device with these callbacks. What a callback receives is destroyed when it returns. */
export function withListener(callbacks: DeviceCallbacks, run: (device: Device) => void): void {
  const releasing = Object.entries(callbacks).map(([name, callback]) => [
    name,
    (...args: unknown[]) => {
      try {
        return callback(...args);
      } finally {
        for (const argument of args) (argument as { destroy?(): void } | undefined)?.destroy?.();
      }
    },
  ]);
  const { device, finish } = listen(Object.fromEntries(releasing));
  try {
    run(device);
  } finally {
    finish();
  }
}
