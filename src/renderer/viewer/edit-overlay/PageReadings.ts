// What a provider has read of pages: each is read once for a revision, however many ask. The window says when that takes long,
// and when it can't be done.
import type { OnPage } from '../../../shared/operations/core';
import { pageNotShown, TOO_COMPLEX_TO_EDIT_TEXT } from '../../engine-client/errors';
import type { PageGeometry } from '../../host/types';
import { showWhileLong } from '../../state/longWork';
import { tabFor } from '../../state/store';
import { toast } from '../../state/ui';
import { pageKey } from './selectionItems';

interface Entry<Reading> {
  docId: string;
  revision: number;
  request: Promise<Reading>;
  answer?: Reading;
}

const revisionOf = ({ docId }: OnPage) => tabFor(docId)?.info.revision ?? 0;

/** Each page is told once, however often it comes into view. */
const toldTooComplex = new Set<string>();

function tellTooComplex(page: OnPage): void {
  if (toldTooComplex.has(pageKey(page)) || !tabFor(page.docId)) return;
  toldTooComplex.add(pageKey(page));
  toast(TOO_COMPLEX_TO_EDIT_TEXT);
}

export class PageReadings<Reading> {
  private readonly entries = new Map<string, Entry<Reading>>();

  constructor(private readonly ask: (page: PageGeometry) => Promise<Reading>) {}

  /** An answer that a change has overtaken is not handed on: the page is read again. */
  async read(page: PageGeometry): Promise<Reading> {
    const entry = this.entryOf(page) ?? this.begin(page);
    try {
      entry.answer = await entry.request;
    } catch (error) {
      // A page that is too complex would only hold up the worker again.
      if (pageNotShown(error)) tellTooComplex(page);
      else if (this.entryOf(page) === entry) this.entries.delete(pageKey(page));
      throw error;
    }
    return this.entryOf(page) === entry ? entry.answer : this.read(page);
  }

  /** Nothing while the page is unread. */
  peek(page: OnPage): Reading | undefined {
    return this.entryOf(page)?.answer;
  }

  clear(docId: string): void {
    for (const [key, entry] of this.entries) if (entry.docId === docId) this.entries.delete(key);
  }

  private entryOf(page: OnPage): Entry<Reading> | undefined {
    const entry = this.entries.get(pageKey(page));
    return entry?.revision === revisionOf(page) ? entry : undefined;
  }

  private begin(page: PageGeometry): Entry<Reading> {
    const entry = {
      docId: page.docId,
      revision: revisionOf(page),
      request: showWhileLong('Reading the page for editing…', this.ask(page)),
    };
    this.entries.set(pageKey(page), entry);
    return entry;
  }
}
