// Judges one word at a time, and suggests better ones. It has the same word lists from which the browser's dictionaries are made.
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { parentPort, workerData } from 'node:worker_threads';
import { brotliDecompressSync } from 'node:zlib';
import { loadModule, type Hunspell } from 'hunspell-asm';

export interface Question {
  word: string;
  languages: string[];
  /** The user's own words. */
  accepted: string[];
}
/** Null for a word that is right. */
export type Suggestions = string[] | null;

const folder = workerData as string;
const library = await loadModule({ timeout: 60_000 });
const loaded = new Map<string, Hunspell>();

function create(rules: Uint8Array, words: Uint8Array): Hunspell {
  const [rulesPath, wordsPath] = [library.mountBuffer(rules), library.mountBuffer(words)];
  const hunspell = library.create(rulesPath, wordsPath);
  library.unmount(rulesPath);
  library.unmount(wordsPath);
  return hunspell;
}

function hunspellFor(language: string): Hunspell {
  const read = (ending: string) => brotliDecompressSync(readFileSync(join(folder, `${language}.${ending}.br`)));
  if (!loaded.has(language)) loaded.set(language, create(read('aff'), read('dic')));
  return loaded.get(language)!;
}

/** The browser leaves a word alone unless it is in the script of one of its languages. */
function isInScriptOf(language: string, word: string): boolean {
  return (language === 'ru' ? /\p{Script=Cyrillic}/u : /\p{Script=Latin}/u).test(word);
}

/** Only those that are a slip of the finger away: in so short a list, the nearest word may be far off. */
function nearOwnWords(word: string, accepted: string[]): string[] {
  if (!accepted.length) return [];
  const letters = [...new Set(accepted.join(''))].join('');
  const hunspell = create(Buffer.from(`SET UTF-8\nMAXNGRAMSUGS 0\nNOSPLITSUGS\nTRY ${letters}\n`), Buffer.from('1\n'));
  try {
    for (const own of accepted) hunspell.addWord(own);
    return hunspell.suggest(word).filter(suggestion => accepted.includes(suggestion));
  } finally {
    hunspell.dispose();
  }
}

/** The best of each list, then the second best of each. */
function takeTurns(lists: string[][]): string[] {
  const ranked = lists.flatMap(list => list.map((suggestion, rank) => ({ suggestion, rank })));
  return ranked.sort((a, b) => a.rank - b.rank).map(({ suggestion }) => suggestion);
}

function answer({ word: typed, languages, accepted }: Question): Suggestions {
  // As the browser reads it. Text from a PDF is full of ligatures.
  const word = typed.normalize('NFKC').replaceAll('’', "'");
  const fitting = languages.filter(language => isInScriptOf(language, word));
  // Like the browser, this takes a word whose parts are all right.
  const isRightIn = (hunspell: Hunspell) => hunspell.spell(word) || word.split(/['.:]/).every(part => hunspell.spell(part));
  if (!fitting.length || accepted.includes(typed) || fitting.some(language => isRightIn(hunspellFor(language)))) return null;
  const suggestions = takeTurns(fitting.map(language => hunspellFor(language).suggest(word)));
  return [...new Set([...nearOwnWords(word, accepted), ...suggestions])];
}

parentPort!.on('message', (question: Question) => parentPort!.postMessage(answer(question)));
