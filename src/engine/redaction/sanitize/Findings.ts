// What sanitising has found. All is found before anything is removed, so that a dry run counts what a run removes.
import type { PDFDocument, PDFObject } from 'mupdf';
import { emptyCounts, type SanitizeKey, type SanitizeOptions } from '../../../shared/sanitizeKinds';
import { get, identityOf, isPresent } from '../../base/pdfObjects';
import type { Leftovers } from '../page/Leftovers';

type Removal = (leftovers: Leftovers) => void;

export class Findings {
  readonly counts = emptyCounts();
  readonly removals: Removal[] = [];
  private readonly entries = new Set<string>();

  constructor(
    readonly pdf: PDFDocument,
    readonly options: SanitizeOptions,
  ) {}

  add(kind: SanitizeKey, count: number, removal: Removal): void {
    this.counts[kind] += count;
    this.removals.push(removal);
  }

  /** A dictionary's entry, if it is there, its kind is chosen, and it has not been met on another way. */
  addEntry(kind: SanitizeKey, dictionary: PDFObject, key: string, count = 1): void {
    if (!this.options[kind] || !isPresent(get(dictionary, key))) return;
    const place = `${identityOf(dictionary)} ${key}`;
    if (!this.entries.has(place)) this.add(kind, count, () => dictionary.delete(key));
    this.entries.add(place);
  }
}
