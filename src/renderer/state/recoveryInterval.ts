// The intervals between recovery copies that the settings offer.
import { plural } from '../../shared/plural';
import { clampRecoveryInterval } from '../../shared/settings';

export const RECOVERY_INTERVAL_CHOICES = [15, 30, 60, 120, 300, 600, 1800];

/** In seconds, ascending. A current value that is none of the usual ones is among them too. */
export function recoveryIntervalChoices(current: number): number[] {
  return [...new Set([...RECOVERY_INTERVAL_CHOICES, clampRecoveryInterval(current)])].sort((a, b) => a - b);
}

export function recoveryIntervalLabel(seconds: number): string {
  return seconds < 60 || seconds % 60 !== 0 ? plural(seconds, 'second') : plural(seconds / 60, 'minute');
}
