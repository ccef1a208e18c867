// Spelling in the page of one window: keeps its marks up to date, and reads and replaces the word at its caret.
import type { PageLine } from '../chromium/PageLine';
import { ignoreGone, type Session } from '../chromium/Pipe';
import type { Dispose, MenuParameters } from '../types';
import type { ChromiumSpellChecker } from './ChromiumSpellChecker';

export class PageSpelling {
  private misspelledWord = '';

  constructor(
    private readonly page: Session,
    private readonly line: PageLine,
    private readonly checker: ChromiumSpellChecker,
  ) {}

  /** Once the page has loaded. */
  followChecker(): Dispose {
    const update = () => void this.line.receiver?.call('setSpellingMarks', this.checker.marks()).catch(ignoreGone);
    update();
    return this.checker.on('marks-changed', update);
  }

  async menuParameters(): Promise<MenuParameters> {
    const field = await this.line.receiver?.ask('fieldAtCaret');
    const parameters = await this.checker.menuParameters(field ?? null);
    this.misspelledWord = parameters.misspelledWord;
    return parameters;
  }

  /** As if it were typed: the field hears its usual events, and can undo it. */
  async replaceMisspelling(text: string): Promise<void> {
    const isSelected = await this.line.receiver?.ask('selectWordAtCaret', this.misspelledWord);
    if (isSelected) await this.page.send('Input.insertText', { text });
  }
}
