// The words that the user added or ignores. The checker knows no word that is accepted only for a while, so an ignored word
// goes into its word list too, is noted in the choices, and is taken out when the program quits or, after a crash, next starts.
import type { SpellChecker } from '../../desktop/types';
import type { SpellingChoices } from './spellingChoices';

const WORD_LIST_WAIT_MS = 1000;
const TIDY_DELAY_MS = 1500;

export class OwnWords {
  /** Ignored in the last run, and not yet known to be out of the word list. */
  private readonly stale: Set<string>;
  private tidy: NodeJS.Timeout | undefined;

  /** `store` writes the choices. */
  constructor(
    private readonly checker: SpellChecker,
    private readonly choices: Pick<SpellingChoices, 'ignored'>,
    private readonly store: () => Promise<void>,
  ) {
    this.stale = new Set(choices.ignored);
  }

  /** Those that are there for good. */
  async addedWords(): Promise<string[]> {
    const words = (await this.wordListInTime()) ?? [];
    return words.filter(word => !this.choices.ignored.includes(word)).sort((a, b) => a.localeCompare(b));
  }

  async addWord(word: string): Promise<void> {
    this.checker.addWord(word);
    this.stale.delete(word);
    if (this.choices.ignored.includes(word)) await this.dropFromChoices([word]);
  }

  async ignoreWord(word: string): Promise<void> {
    if (!this.checker.addWord(word)) return;
    this.stale.delete(word);
    if (this.choices.ignored.includes(word)) return;
    this.choices.ignored.push(word);
    await this.store();
  }

  forget(words: Iterable<string>): void {
    for (const word of words) this.checker.removeWord(word);
  }

  /** Leaves it to the caller to write the choices. */
  stopIgnoring(): void {
    this.forget(this.choices.ignored);
    this.choices.ignored = [];
    this.stale.clear();
  }

  /** Before any text is checked. */
  async tidyEarly(): Promise<void> {
    if (!this.stale.size) return;
    if (await this.wordListInTime()) this.forget(this.stale);
    this.tidySoon();
  }

  /** Once more after the languages have loaded: a system that keeps a word list of its own hears of a removal only then. */
  tidySoon(): void {
    clearTimeout(this.tidy);
    if (this.stale.size) this.tidy = setTimeout(() => this.tidyNow(), TIDY_DELAY_MS).unref();
  }

  /** The choices still name the words, so that the next start makes sure. */
  beforeQuit(): void {
    clearTimeout(this.tidy);
    this.forget(this.choices.ignored);
  }

  private async tidyNow(): Promise<void> {
    const wordList = await this.checker.words().catch(() => null);
    if (!wordList || !this.stale.size) return;
    const words = [...this.stale];
    this.stale.clear();
    this.forget(words);
    await this.dropFromChoices(words);
  }

  private dropFromChoices(words: string[]): Promise<void> {
    this.choices.ignored = this.choices.ignored.filter(word => !words.includes(word));
    return this.store();
  }

  /** Null when it fails or doesn't come. */
  private wordListInTime(): Promise<string[] | null> {
    const tooLate = new Promise<null>(resolve => setTimeout(resolve, WORD_LIST_WAIT_MS, null).unref());
    return Promise.race([this.checker.words().catch(() => null), tooLate]);
  }
}
