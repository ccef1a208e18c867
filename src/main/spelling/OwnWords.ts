// The words that the user added or ignores. The checker knows no word that is accepted only for a while, so an ignored word
// goes into its word list too, is noted in the choices, and is taken out when the program quits or, after a crash, next starts.
import type { SpellChecker } from '../../desktop/types';
import type { SpellingChoices } from './spellingChoices';

export class OwnWords {
  /** `store` writes the choices. */
  constructor(
    private readonly checker: SpellChecker,
    private readonly choices: Pick<SpellingChoices, 'ignored'>,
    private readonly store: () => Promise<void>,
  ) {}

  /** Those that are there for good. */
  addedWords(): string[] {
    const words = this.checker.words().filter(word => !this.choices.ignored.includes(word));
    return words.sort((a, b) => a.localeCompare(b));
  }

  async addWord(word: string): Promise<void> {
    this.checker.addWord(word);
    if (!this.choices.ignored.includes(word)) return;
    this.choices.ignored = this.choices.ignored.filter(other => other !== word);
    await this.store();
  }

  async ignoreWord(word: string): Promise<void> {
    if (!this.checker.addWord(word)) return;
    this.choices.ignored.push(word);
    await this.store();
  }

  forget(word: string): void {
    this.checker.removeWord(word);
  }

  /** Leaves it to the caller to write the choices. */
  stopIgnoring(): void {
    this.choices.ignored.forEach(word => this.forget(word));
    this.choices.ignored = [];
  }

  /** The choices still name the words, so that the next start makes sure. */
  beforeQuit(): void {
    this.choices.ignored.forEach(word => this.forget(word));
  }
}
