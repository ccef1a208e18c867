// Thai, Lao, Burmese and Khmer have no blanks between their words, and break lines there all the same.

export const UNSPACED = /[\u0e00-\u0eff\u1000-\u109f\u1780-\u17ff]/;

const WORDS = new Intl.Segmenter(undefined, { granularity: 'word' });

/** The places between two such words that nothing parts. */
export function unspacedEnds(text: string): number[] {
  if (!UNSPACED.test(text)) return [];
  const starts = Array.from(WORDS.segment(text), ({ index }) => index);
  return starts.filter(at => at > 0 && UNSPACED.test(text[at - 1]!) && UNSPACED.test(text[at]!));
}
