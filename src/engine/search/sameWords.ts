// Finds the same words and numbers, whatever signs stand between them: "250 mg" for "250mg", "Huber,Philipp", "P305 + P351", "≥ 0,1 %".
import { LINE_END, withMarks, type Letter, type Match } from './findText';
import { fold, foldQuery } from './foldText';
import { asLatin } from './lookAlikes';

interface Word {
  text: string;
  start: number;
  end: number;
}

/** Numbers with their sign and decimals, words, and the signs that change what a number says. */
const WORDS = /(?:(?<!\S)[-+])?\p{N}+(?:[.,]\p{N}+)*|[\p{L}\p{M}]+|[%‰°<>=±\p{Sc}]/gu;
const SHORTEST = 3;
const MOST_BETWEEN = 3;
/** The number ends a sentence, or counts an entry. */
const NUMBER_ENDS = /\p{N}[^\p{L}\p{N}]*[.)!?;]/u;

export function findSameWords(letters: Letter[], query: string): Match[] {
  const wanted = wordsIn(foldQuery(query, false)).map(({ text }) => text);
  const hasWord = wanted.some(text => !/^\p{N}/u.test(text));
  if (!hasWord || wanted.length < 2 || wanted.join('').length < SHORTEST) return [];
  const page = fold(
    letters.map(({ c }) => c),
    false,
  );
  const words = wordsIn(page.text);
  return words.flatMap((first, at) => {
    const own = first.text === wanted[0] ? words.slice(at, at + wanted.length) : [];
    const isThere = own.length === wanted.length && own.every(({ text }, place) => text === wanted[place]);
    if (!isThere || own.slice(1).some((word, place) => isApart(page.text, own[place]!, word))) return [];
    return { first: page.from[first.start]!, last: withMarks(letters, page.from[own.at(-1)!.end - 1]!) };
  });
}

const isApart = (text: string, before: Word, word: Word) =>
  word.start - before.end > MOST_BETWEEN || NUMBER_ENDS.test(text.slice(before.end - 1, word.start));

function wordsIn(text: string): Word[] {
  return Array.from(text.matchAll(WORDS), ({ index, 0: word }) => ({
    text: Array.from(word, (letter, at) => asLatin(letter, word[at + 1])).join(''),
    start: index,
    end: index + word.length,
  }));
}

/** In a narrow cell, a long word goes on in the next line without a hyphen. Nothing else stands before its end there. */
export function withoutBreaksInWords(letters: Letter[]): Letter[] {
  let isOneWord = true;
  return letters.map((letter, at) => {
    if (letter.c !== LINE_END) {
      isOneWord &&= letter.c.trim() !== '';
      return letter;
    }
    const goesOn = /^[\p{L}\p{N}]/u.test(letters[at - 1]?.c ?? '') && /^[\p{Ll}\p{N}]/u.test(letters[at + 1]?.c ?? '');
    const isBreak = isOneWord && goesOn && !letter.isWithinRow;
    isOneWord = true;
    return isBreak ? { ...letter, c: '' } : letter;
  });
}
