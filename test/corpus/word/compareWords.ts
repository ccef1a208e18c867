// How much of a source's words a laid-out Word file has, on which pages, and whether they flow.
import type { Word } from '../frame/JudgedFile';

const tokensOf = (text: string): string[] =>
  text
    .normalize('NFKC')
    .toLowerCase()
    .match(/[\p{L}\p{N}]+/gu) ?? [];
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

function countFound(wanted: string[], present: string[]): number {
  const left = new Map<string, number>();
  for (const token of present) left.set(token, (left.get(token) ?? 0) + 1);
  return wanted.filter(token => left.get(token) && left.set(token, left.get(token)! - 1)).length;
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
