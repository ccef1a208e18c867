// A spell checker that only keeps what it was told. `emit` raises its events.
import { Emitter } from '../Emitter';
import type { SpellChecker, SpellCheckerEvents } from '../types';

export class FakeSpellChecker extends Emitter<SpellCheckerEvents> implements SpellChecker {
  languages: string[] = [];
  enabled = false;
  readonly wordList = new Set<string>();

  setLanguages(codes: string[]): void {
    this.languages = codes;
  }

  setEnabled(enabled: boolean): void {
    this.enabled = enabled;
  }

  words(): string[] {
    return [...this.wordList];
  }

  addWord(word: string): boolean {
    const isNew = !this.wordList.has(word);
    this.wordList.add(word);
    return isNew;
  }

  removeWord(word: string): void {
    this.wordList.delete(word);
  }

  awaitsRestart(): boolean {
    return false;
  }
}
