// What sanitising has found. All is found before anything is removed, so that a dry run counts what a run removes.
import type { PDFDocument, PDFObject } from 'mupdf';
import { lib } from '../../../mupdf/library';
import { keyPointer } from '../../../mupdf/pageEntries';
import { walkValues } from '../../../mupdf/references';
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

/** Every dictionary of the document that has this key, wherever it stands. */
export function dictionariesWith(pdf: PDFDocument, key: string): PDFObject[] {
  const wanted = keyPointer(pdf, key);
  const found = new Map<number, PDFObject>();
  walkValues(pdf, value => {
    if (!lib._wasm_pdf_dict_get(value, wanted)) return undefined;
    found.set(lib._wasm_pdf_resolve_indirect(value), pdf._fromPDFObjectKeep(value as PDFObject['pointer']));
    return undefined;
  });
  return [...found.values()];
}
