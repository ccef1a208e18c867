// The user's own words, in the file from which the browser reads them at its start. While it runs, it leaves that file alone.
import { mkdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs';
import { dirname } from 'node:path';

/** The browser ends a list of its own with this line. It also takes a list without one. */
const CHECKSUM_LINE = 'checksum_v1 = ';
/** The browser drops longer words. */
const LONGEST_WORD_BYTES = 99;

export class WordList {
  private loaded: Set<string> | undefined;

  /** `file` is asked late, since the profile may still move. */
  constructor(private readonly file: () => string) {}

  /** Fails while the file is there but can't be read. It is then never written either. */
  all(): string[] {
    return [...this.words()];
  }

  add(word: string): boolean {
    const isOneWord = /^\S+$/.test(word) && Buffer.byteLength(word) <= LONGEST_WORD_BYTES;
    return isOneWord && this.change(words => !words.has(word) && Boolean(words.add(word)));
  }

  remove(word: string): boolean {
    return this.change(words => words.delete(word));
  }

  private words(): Set<string> {
    return (this.loaded ??= new Set(readLines(this.file()).filter(line => line && !line.startsWith(CHECKSUM_LINE))));
  }

  /** A change that can't be written still holds for this run. */
  private change(apply: (words: Set<string>) => boolean): boolean {
    let hasChanged = false;
    try {
      hasChanged = apply(this.words());
      if (hasChanged) writeLines(this.file(), this.all());
    } catch (error) {
      console.error(error);
    }
    return hasChanged;
  }
}

function readLines(file: string): string[] {
  try {
    return readFileSync(file, 'utf8').split(/\r?\n/);
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'ENOENT') return [];
    throw error;
  }
}

function writeLines(file: string, lines: string[]): void {
  mkdirSync(dirname(file), { recursive: true, mode: 0o700 });
  writeFileSync(`${file}.new`, lines.map(line => `${line}\n`).join(''), { mode: 0o600, flush: true });
  renameSync(`${file}.new`, file);
}
