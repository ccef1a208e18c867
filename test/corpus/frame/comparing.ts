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
