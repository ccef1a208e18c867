// The settings' defaults, and an interval that makes sense, which the main process and the window both apply.
import { clamp } from './clamp';
import { RECOVERY_INTERVAL_MAX, RECOVERY_INTERVAL_MIN } from './limits';
import type { AppSettings } from './requests';

const RECOVERY_INTERVAL_DEFAULT = 60;

export const DEFAULT_SETTINGS: AppSettings = {
  theme: 'light',
  defaultZoom: 'fit-width',
  authorName: '',
  /** Whether sums in forms are worked out. No script ever runs; the name is that in stored settings. */
  enableJavaScript: false,
  recoveryIntervalSeconds: RECOVERY_INTERVAL_DEFAULT,
};

/** Takes anything, since the settings file may have been edited by hand. */
export function clampRecoveryInterval(seconds: unknown): number {
  if (typeof seconds !== 'number' || !Number.isFinite(seconds)) return RECOVERY_INTERVAL_DEFAULT;
  return clamp(Math.round(seconds), RECOVERY_INTERVAL_MIN, RECOVERY_INTERVAL_MAX);
}
