const WORDS = new Intl.Segmenter(undefined, { granularity: 'word' });
const TIMES = /\d+(?::\d+)+/g;

/** As browsers have it, but a time such as "13:40" is one word. */
export function wordAround(text: string, offset: number): { start: number; end: number; isWordLike: boolean } | undefined {
  for (const { index, 0: time } of text.matchAll(TIMES)) {
    if (offset >= index && offset < index + time.length) return { start: index, end: index + time.length, isWordLike: true };
  }
  const word = WORDS.segment(text).containing(offset);
  return word && { start: word.index, end: word.index + word.segment.length, isWordLike: !!word.isWordLike };
}
