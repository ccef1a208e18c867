// The lines of a page as poppler reads them, and what they say that both searches must find, or must not.
import { runReader } from '../frame/JudgedFile';

interface Line {
  /** Lines of one block follow each other. */
  block: number;
  words: string[];
  left: number;
  right: number;
  top: number;
  bottom: number;
}

/** Hebrew and Arabic words come backwards with their boxes, and poppler parts East Asian lines its own way. */
const WORD = /^\p{Script=Latin}{2,}$/u;
/** Of two columns of text. Shorter lines may be cells of a table, which are read across. */
const LEAST_WORDS = 4;
const ENTITIES: Record<string, string> = { amp: '&', lt: '<', gt: '>', quot: '"', apos: "'", '#39': "'" };

export async function theirLines(path: string, password: string, pageIndex: number): Promise<Line[]> {
  const number = String(pageIndex + 1);
  const { output } = await runReader('pdftotext', ['-bbox-layout', '-f', number, '-l', number, '-upw', password, path, '-']);
  const blocks = output.toString().split('<block').slice(1);
  return blocks.flatMap((html, block) =>
    [...html.matchAll(/<line xMin="(.+?)" yMin="(.+?)" xMax="(.+?)" yMax="(.+?)">(.*?)<\/line>/gs)].map(
      ([, left, top, right, bottom, inner]) => ({
        block,
        words: [...inner!.matchAll(/>([^<]+)<\/word>/g)].map(([, word]) =>
          word!.replace(/&([\w#]+);/g, (entity, name: string) => ENTITIES[name] ?? entity),
        ),
        left: Number(left),
        right: Number(right),
        top: Number(top),
        bottom: Number(bottom),
      }),
    ),
  );
}

/** The last word of a line and the first of the next. */
export function phrasesOverLineEnds(lines: Line[]): string[] {
  return lines.flatMap((line, at) => {
    const next = lines[at + 1];
    return next?.block === line.block && next.top > line.top ? phraseOf(line.words.at(-1), next.words[0]) : [];
  });
}

/** Words that stand side by side, but in two columns, and nowhere on the page as neighbours. */
export function wordsAcrossColumns(lines: Line[]): string[] {
  const whole = ` ${lines.flatMap(({ words }) => words).join(' ')} `.toLowerCase();
  return lines
    .flatMap(line => {
      const beside = lines.filter(
        other =>
          other.block !== line.block &&
          other.left > line.right &&
          Math.abs(other.top + other.bottom - line.top - line.bottom) < line.bottom - line.top,
      );
      const next = beside.sort((a, b) => a.left - b.left)[0];
      const areColumns = next && [line, next].every(({ words }) => words.length >= LEAST_WORDS);
      return areColumns ? phraseOf(line.words.at(-1), next.words[0]) : [];
    })
    .filter(phrase => !whole.includes(phrase.toLowerCase()));
}

/** Two neighbours as one word, unless the page has that too. */
export function joinedNeighbours(lines: Line[]): string[] {
  const letters = new Set(lines.flatMap(({ words }) => words.map(word => word.toLowerCase())));
  return lines
    .flatMap(({ words }) => words.slice(1).flatMap((word, at) => phraseOf(words[at], word)))
    .map(phrase => phrase.replace(' ', ''))
    .filter(word => ![...letters].some(other => other.includes(word.toLowerCase())));
}

/** Words whose letters stand so far apart that poppler takes each for a word. An alphabet is none. */
export function spacedOutWords(lines: Line[]): string[] {
  return lines
    .flatMap(({ words }) => words.join(' ').match(/(?<!\S)\p{Lu}(?: \p{Lu}){3,}(?!\S)/gu) ?? [])
    .map(word => word.replaceAll(' ', ''))
    .filter(word => [...word].sort().join('') !== word);
}

function phraseOf(first = '', second = ''): string[] {
  return WORD.test(first) && WORD.test(second) ? [`${first} ${second}`] : [];
}
