// The browser's spell checker. It takes its languages and the user's words only at its start. Later the page can still
// accept more words and hide the marks; other languages, and taking back a word that it began with, wait for the next start.
import { readdirSync, symlinkSync } from 'node:fs';
import { join } from 'node:path';
import type { FieldAtCaret, SpellingMarks } from '../../shared/bridgeMessages';
import { Emitter } from '../Emitter';
import type { MenuParameters, SpellChecker, SpellCheckerEvents } from '../types';
import type { Suggester } from './Suggester';
import { WordList } from './WordList';

interface Events extends SpellCheckerEvents {
  'marks-changed'(): void;
}

export class ChromiumSpellChecker extends Emitter<Events> implements SpellChecker {
  private languages: string[] = [];
  private enabled = false;
  private readonly wordList = new WordList(() => join(this.profile(), 'Default/Custom Dictionary.txt'));
  /** What the running browser has read. */
  private started: { languages: string[]; words: string[] } | undefined;

  constructor(
    private readonly profile: () => string,
    private readonly suggester: Pick<Suggester, 'ask'>,
  ) {
    super();
  }

  setLanguages(codes: string[]): void {
    this.languages = codes;
    this.emit('marks-changed');
  }

  setEnabled(enabled: boolean): void {
    this.enabled = enabled;
    this.emit('marks-changed');
  }

  words(): string[] {
    return this.readableWords();
  }

  addWord(word: string): boolean {
    const isAdded = this.wordList.add(word);
    if (isAdded) this.emit('marks-changed');
    return isAdded;
  }

  removeWord(word: string): void {
    if (this.wordList.remove(word)) this.emit('marks-changed');
  }

  awaitsRestart(): boolean {
    const { started } = this;
    const wanted = this.wanted();
    if (!started || !wanted.length) return false;
    const words = new Set(this.readableWords());
    return String(wanted.toSorted()) !== String(started.languages.toSorted()) || started.words.some(word => !words.has(word));
  }

  /** For a browser that is about to start. It is never told of a language whose dictionary it would have to fetch. */
  preferencesAtStart(): Record<string, unknown> {
    const folder = join(this.profile(), 'Dictionaries');
    const files = namesIn(folder);
    for (const name of files) addEarlierName(folder, name);
    const hasFile = (code: string) => files.some(name => name.startsWith(`${code}-`) && name.endsWith('.bdic'));
    const languages = this.wanted().filter(hasFile);
    for (const code of this.wanted()) if (!hasFile(code)) this.emit('download-begins', code);
    this.started = { languages, words: this.readableWords() };
    return {
      'browser.enable_spellchecking': languages.length > 0,
      'spellcheck.blocked_dictionaries': [],
      'spellcheck.dictionaries': languages,
      'spellcheck.dictionary': '', // stands in for an empty list, and would be the system's language
    };
  }

  marks(): SpellingMarks {
    const known = new Set(this.started?.words);
    return { shown: this.wanted().length > 0, addedWords: this.readableWords().filter(word => !known.has(word)) };
  }

  /** Goes by what the browser marks now, not by what it will mark after the next start. */
  async menuParameters(field: FieldAtCaret | null): Promise<MenuParameters> {
    const { word = '', canCopy = false, hasText = false } = field ?? {};
    const { languages = [], words = [] } = this.started ?? {};
    const { shown, addedWords } = this.marks();
    const isChecked = word && shown && languages.length > 0;
    const suggestions = isChecked ? await this.suggester.ask({ word, languages, accepted: [...words, ...addedWords] }) : null;
    return {
      isEditable: field !== null,
      misspelledWord: suggestions ? word : '',
      suggestions: suggestions ?? [],
      // Only the browser may look into the clipboard.
      can: { cut: canCopy, copy: canCopy, paste: field !== null, selectAll: hasText },
    };
  }

  private wanted(): string[] {
    return this.enabled ? this.languages : [];
  }

  /** A list that we can't read is one that the browser can't read either. */
  private readableWords(): string[] {
    try {
      return this.wordList.all();
    } catch {
      return [];
    }
  }
}

function namesIn(folder: string): string[] {
  try {
    return readdirSync(folder);
  } catch {
    return [];
  }
}

/** Chromium 150 still looks for the English dictionaries as "10-1". Without them it marks nothing, and tries to fetch them. */
function addEarlierName(folder: string, name: string): void {
  if (!name.endsWith('-10-2.bdic')) return;
  try {
    symlinkSync(name, join(folder, name.replace('-10-2.', '-10-1.')));
  } catch {
    // It has that name already. Or it can't get one, and only such a browser goes without.
  }
}
