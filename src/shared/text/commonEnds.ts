// Finds what an edit has left alone.

/** How many UTF-16 units two texts share at their starts, and how many of the rest at their ends. No character is cut in two. */
export function commonEnds(before: string, after: string): { prefix: number; suffix: number } {
  const shorter = Math.min(before.length, after.length);
  const isSecondHalf = (at: number) => /[\udc00-\udfff]/.test(before[at] ?? '');
  let prefix = 0;
  while (prefix < shorter && before[prefix] === after[prefix]) prefix++;
  if (prefix > 0 && isSecondHalf(prefix)) prefix--;
  let suffix = 0;
  while (prefix + suffix < shorter && before.at(-1 - suffix) === after.at(-1 - suffix)) suffix++;
  if (suffix > 0 && isSecondHalf(before.length - suffix)) suffix--;
  return { prefix, suffix };
}
