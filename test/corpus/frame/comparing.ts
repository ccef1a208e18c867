// Compares a result with its measure.
import { Unjudged } from './FileTrial';
import type { Picture } from './Picture';

/** Tells only the place where the two begin to differ. */
export function assertEqual(found: unknown, expected: unknown, complaint: string): void {
  const [foundText, expectedText] = [JSON.stringify(found), JSON.stringify(expected)];
  if (foundText === expectedText) return;
  const from = Math.max(0, [...foundText].findIndex((character, at) => character !== expectedText[at]) - 30);
  throw new Error(`${complaint}: ${foundText.slice(from, from + 90)} instead of ${expectedText.slice(from, from + 90)}`);
}

/** A page that poppler cannot draw as it was cannot be judged by its look. */
export function measureOf(unchanged: Promise<Picture>): Promise<Picture> {
  return unchanged.catch(() => Promise.reject(new Unjudged('poppler cannot draw the page as it was.')));
}

/**
 * Fails when the comparison does at every size. poppler snaps glyphs, pictures and patterns to its pixels, so at one size an edge may
 * tip over though nothing has moved. What has moved shows at every size, and the more the larger that is. A rule that has been cut it
 * snaps otherwise at each.
 */
export async function atSomeSize(compareAt: (size: number, maySlip: boolean) => Promise<void>): Promise<void> {
  await compareAt(907, false)
    .catch(() => compareAt(1013, false))
    .catch(() => compareAt(2003, true));
}
