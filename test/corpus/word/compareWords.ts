// How much of a source's words a laid-out Word file has, on which pages, and whether they flow.
import type { Word } from '../frame/JudgedFile';

/** Chinese and Japanese lines break anywhere, so there each letter counts by itself. */
const TOKEN = /[\u3040-\u30ff\u3400-\u9fff]|(?:(?![\u3040-\u30ff\u3400-\u9fff])[\p{L}\p{N}])+/gu;

const tokensOf = (text: string): string[] => text.normalize('NFKC').toLowerCase().match(TOKEN) ?? [];
const tokensOn = (words: Word[] = []) => words.flatMap(({ text }) => tokensOf(text));

/** A share of nothing is not a number. */
export function compareWords(source: Word[][], result: Word[][], paragraphs: string[]): Record<string, number> {
  const wanted = tokensOn(source.flat());
  const onOwnPage = source.reduce((count, words, page) => count + countFound(tokensOn(words), tokensOn(result[page])), 0);
  const seams = source.flatMap(wrappedSeams);
  const flowing = paragraphs.map(text => ` ${tokensOf(text).join(' ')} `).join('\n');
  return {
    'words found': countFound(wanted, tokensOn(result.flat())) / wanted.length,
    'words on their own page': onOwnPage / wanted.length,
    'files that keep their page count': Number(source.length === result.length),
    'wrapped lines that go on in one paragraph': seams.filter(seam => flowing.includes(` ${seam} `)).length / seams.length,
  };
}

/** A word that the source divides at a line's end counts as both of its parts. */
function countFound(wanted: string[], present: string[]): number {
  const left = new Map<string, number>();
  for (const token of present) left.set(token, (left.get(token) ?? 0) + 1);
  function take(token: string): boolean {
    const count = left.get(token) ?? 0;
    if (count) left.set(token, count - 1);
    return count > 0;
  }
  const missing = wanted.map(token => !take(token));
  let found = missing.filter(isMissing => !isMissing).length;
  for (let index = 1; index < wanted.length; index++) {
    if (!(missing[index - 1] || missing[index]) || !take(wanted[index - 1]! + wanted[index]!)) continue;
    found += Number(missing[index - 1]) + Number(missing[index]);
    missing[index - 1] = missing[index] = false;
  }
  return found;
}

/** The two words around each line end in mid-sentence: no sign ends the line, and a small letter begins the one below. */
function wrappedSeams(words: Word[]): string[] {
  return words.slice(1).flatMap(({ text, box }, index) => {
    const last = words[index]!;
    const [step, lineHeight] = [box[3] - last.box[3], box[3] - box[1]];
    const isWrapped = box[2] < last.box[0] && step > 0.5 * lineHeight && step < 2 * lineHeight;
    const goesOn = /[\p{L},]$/u.test(last.text) && /^\p{Ll}/u.test(text) && tokensOf(last.text).length > 0;
    return isWrapped && goesOn ? `${tokensOf(last.text).at(-1)} ${tokensOf(text)[0]}` : [];
  });
}
