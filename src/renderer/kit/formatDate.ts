// A moment as the user reads it, in their own language and time zone.

/** "12 Mar 2026" */
export function formatDay(milliseconds: number): string {
  return new Date(milliseconds).toLocaleDateString(undefined, { dateStyle: 'medium' });
}

/** "12 Mar 2026, 14:05", from milliseconds or an ISO date. */
export function formatMoment(moment: number | string): string {
  return new Date(moment).toLocaleString(undefined, { dateStyle: 'medium', timeStyle: 'short' });
}
