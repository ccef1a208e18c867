// Lists as they stand in a sentence.

export const inWords = (items: string[]) => new Intl.ListFormat('en-GB').format(items);

/** Of pages by their indexes: "page 3", "pages 2, 4–7 and 9". */
export function pagesText(indexes: number[]): string {
  const numbers = [...new Set(indexes)].sort((a, b) => a - b).map(index => index + 1);
  const runs: number[][] = [];
  for (const number of numbers) {
    if (runs.at(-1)?.at(-1) === number - 1) runs.at(-1)!.push(number);
    else runs.push([number]);
  }
  const named = runs.flatMap(run => (run.length > 2 ? `${run[0]}–${run.at(-1)}` : run.map(String)));
  return `${numbers.length === 1 ? 'page' : 'pages'} ${inWords(named)}`;
}
