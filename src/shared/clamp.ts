// Keeps a number between two limits.

/** `low` wins where the limits cross. */
export function clamp(value: number, low: number, high: number): number {
  return Math.max(low, Math.min(value, high));
}
