// What the scan's listening devices share.
import type { ColorSpace, Device, StrokeState } from 'mupdf';
import { attempt } from '../../../mupdf/attempt';
import { listen, type DeviceCallbacks } from '../../../mupdf/listen';
import { clamp } from '../../../shared/clamp';
import type { Colour } from '../../../shared/word/pageLayout';
import { BLACK } from '../measures/colours';
import { mean } from '../measures/numbers';

/** The package takes null here, whatever its types say. */
export const NO_STROKE = null as unknown as StrokeState;

/** Hands `run` a device with these callbacks. What a callback receives is destroyed when it returns. */
export function withListener(callbacks: DeviceCallbacks, run: (device: Device) => void): void {
  // A callback must copy whatever it wants to keep, since its arguments do not outlive the call,
  // even when it throws.
  const releasing = Object.entries(callbacks).map(([name, callback]) => [
    name,
    (...args: unknown[]) => {
      try {
        return callback(...args);
      } finally {
        // Numbers, null and other arguments without a destroy method pass through the optional
        // calls untouched.
        for (const argument of args) (argument as { destroy?(): void } | undefined)?.destroy?.();
      }
    },
  ]);
  const { device, finish } = listen(Object.fromEntries(releasing));
  try {
    run(device);
  } finally {
    // Runs also when drawing throws, so the device is finished either way.
    finish();
  }
}

export function toRGB(space: ColorSpace, components: number[]): Colour {
  const unit = components.map(component => clamp(component, 0, 1));
  const grey = (level: number): Colour => [level, level, level];
  const [first = 0, second = 0, third = 0, fourth = 0] = unit;

  function convert(): Colour {
    if (space.isRGB() && unit.length >= 3) return [first, second, third];
    if (space.isGray() && unit.length) return grey(first);
    // Black dims what each ink leaves: cyan 0.2 with black 0.5 gives red 0.8 × 0.5 = 0.4.
    if (space.isCMYK() && unit.length >= 4) return [first, second, third].map(ink => (1 - ink) * (1 - fourth)) as Colour;
    // Reads the unclamped lightness, as clamping would turn 50 into 1: 50 becomes grey 0.5, and
    // the two colour axes are dropped.
    if (space.isLab() && unit.length) return grey(components[0]! > 1 ? clamp(components[0]! / 100, 0, 1) : first);
    // More ink is darker: 0.2 and 0.6 average 0.4, so grey 0.6.
    return space.isSubtractive() || space.isDeviceN() ? grey(unit.length ? 1 - mean(unit) : 0) : BLACK;
  }
  // A space with a zero pointer is never queried.
  return (space.pointer && attempt(convert)) || BLACK;
}
