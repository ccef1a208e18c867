// Counts with their noun: "1 page", "2 copies".

export function plural(count: number, one: string, many = `${one}s`): string {
  return `${count} ${count === 1 ? one : many}`;
}

export function pageCountText(count: number): string {
  return plural(count, 'page');
}

export const PAGES_NAMED = 8;

/** "3, 5, 7"; of many, the first. */
export function pageNumbersText(numbers: number[]): string {
  return numbers.slice(0, PAGES_NAMED).join(', ') + (numbers.length > PAGES_NAMED ? ' and more' : '');
}

/** What saving, exporting and printing say, of which none removes anything. */
export function unappliedMarksText(count: number): string {
  const [are, them] = count === 1 ? ['is', 'it'] : ['are', 'them'];
  return `${plural(count, 'redaction mark')} ${are} not applied yet: the words under ${them} can still be read.`;
}

/** What both say of damaged ones. */
export function brokenPagesText(count: number): string {
  return `${pageCountText(count)} could not be read whole`;
}
