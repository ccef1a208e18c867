// A moment as the user reads it, in their own language and time zone.

/** "12 Mar 2026" */
export function formatDay(milliseconds: number): string {
  return keptWhole(new Date(milliseconds).toLocaleDateString(undefined, { dateStyle: 'medium' }));
}

/** "12 Mar 2026, 14:05", from milliseconds or an ISO date. */
export function formatMoment(moment: number | string): string {
  return keptWhole(new Date(moment).toLocaleString(undefined, { dateStyle: 'medium', timeStyle: 'short' }));
}

/** Among English words, a date that runs from right to left would be shown in pieces, and mixed with numbers beside it. */
function keptWhole(date: string): string {
  return /[\u0590-\u08ff\u200f]/.test(date) ? `\u2067${date}\u2069` : date;
}
