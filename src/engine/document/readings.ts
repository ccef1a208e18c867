// What was read of pages, kept until they change. Whoever needs something that takes a walk over a page asks here, so that it is
// read once for all: searches, redaction, the editor, export.
//
// What was read of a page goes when
// - a change names the page; one of comments, marks and fields alone leaves what was read of the content;
// - Undo, Redo or a jump in the history goes over such a change, or one that names it is taken back;
// - the page is gone, for a new one may get its id.
// What was read of all pages goes with a checkpoint, a repair of the file, and when other layers are shown.
import type { PDFDocument } from 'mupdf';
import type { ChangedPages } from '../../shared/documents';

/** The page at hand. What a reading builds on is asked for by `read`, so that it is kept, too. */
export interface ReadPage {
  pdf: PDFDocument;
  index: number;
  read<Value>(reading: Reading<Value>): Value;
}

/** `content` is what the page itself draws; `overlays` are its comments, marks and fields, or the page with them. */
export type PagePart = 'content' | 'overlays';

/** One way to read a page: a constant of the module that reads. Nobody may change what it has answered. */
export interface Reading<Value> {
  name: string;
  /** One of the content must not build on one of the overlays. */
  of: PagePart;
  /**
   * How it is kept when there is much of it. `small`: of all pages. `text`: of as many pages as there is room for. `work`: of the
   * pages used last; it may name the page's position.
   */
  kept: 'small' | 'text' | 'work';
  /** About how many bytes the value takes, without what it shares with other readings. */
  sizeOf(value: Value): number;
  make(page: ReadPage): Value;
}

/** What a change has altered. With the content, the overlays may be others, too. */
export interface Altered {
  pages: ChangedPages;
  part: PagePart;
}

/** In bytes. A full page of text takes about one megabyte. */
const ROOM = 256 * 2 ** 20;
/** Every open document keeps as much: a few books that were searched would else fill the computer, and the window crashes. */
const ROOM_WITH_LITTLE_MEMORY = 128 * 2 ** 20;
const PAGES_AT_WORK = 8;

interface Kept<Value = unknown> {
  value: Value;
  size: number;
  /** Where the page was. */
  index: number;
}
type OfPage = Map<Reading<unknown>, Kept>;

export class PageReadings {
  /** By page id, in the order in which they were read; those at work, in the order in which they were used. */
  private readonly pages = {
    small: new Map<number, OfPage>(),
    text: new Map<number, OfPage>(),
    work: new Map<number, OfPage>(),
  } satisfies Record<Reading<unknown>['kept'], unknown>;
  private size = 0;

  constructor(private readonly room = usualRoom()) {}

  obtain<Value>(pdf: PDFDocument, pageId: number, index: number, reading: Reading<Value>): Value {
    const known = this.find(pageId, index, reading);
    if (known) return known.value;
    const value = reading.make({ pdf, index, read: other => this.obtain(pdf, pageId, index, other) });
    this.keep(pageId, index, reading, value);
    return value;
  }

  /** What is kept. */
  known<Value>(pageId: number, index: number, reading: Reading<Value>): Value | undefined {
    return this.find(pageId, index, reading)?.value;
  }

  /** For what somebody has read already. */
  keep<Value>(pageId: number, index: number, reading: Reading<Value>, value: Value): void {
    const pages = this.pages[reading.kept];
    const ofPage: OfPage = pages.get(pageId) ?? new Map<Reading<unknown>, Kept>();
    pages.set(pageId, ofPage);
    this.forget(ofPage, reading as Reading<unknown>);
    const size = reading.sizeOf(value);
    ofPage.set(reading as Reading<unknown>, { value, size, index });
    this.size += size;
    this.makeRoom(pageId);
  }

  drop({ pages, part }: Altered): void {
    const all = Object.values(this.pages);
    for (const kind of all) {
      for (const pageId of pages === 'all' ? [...kind.keys()] : pages) {
        const ofPage = kind.get(pageId);
        if (!ofPage) continue;
        for (const reading of [...ofPage.keys()]) if (part === 'content' || reading.of === part) this.forget(ofPage, reading);
        if (!ofPage.size) kind.delete(pageId);
      }
    }
  }

  /** Drops what was read of pages that are gone. */
  retain(pageIds: ReadonlySet<number>): void {
    const gone = Object.values(this.pages).flatMap(kind => [...kind.keys()].filter(pageId => !pageIds.has(pageId)));
    if (gone.length) this.drop({ pages: gone, part: 'content' });
  }

  /** All that would be answered now. */
  *kept(): Generator<{ pageId: number; index: number; reading: Reading<unknown>; value: unknown }> {
    for (const kind of Object.values(this.pages)) {
      for (const [pageId, ofPage] of kind)
        for (const [reading, { value, index }] of ofPage) yield { pageId, index, reading, value };
    }
  }

  private find<Value>(pageId: number, index: number, reading: Reading<Value>): Kept<Value> | undefined {
    const pages = this.pages[reading.kept];
    const ofPage = pages.get(pageId);
    const known = ofPage?.get(reading as Reading<unknown>) as Kept<Value> | undefined;
    if (!ofPage || reading.kept !== 'work') return known;
    pages.delete(pageId);
    pages.set(pageId, ofPage);
    return known?.index === index ? known : undefined;
  }

  /** The page at hand keeps all, however much it is. */
  private makeRoom(pageAtHand: number): void {
    const { small, text, work } = this.pages;
    const others = (kind: Map<number, OfPage>) => [...kind.keys()].filter(pageId => pageId !== pageAtHand);
    const release = (kind: Map<number, OfPage>, pageId: number) => {
      const ofPage = kind.get(pageId)!;
      for (const reading of [...ofPage.keys()]) this.forget(ofPage, reading);
      kind.delete(pageId);
    };
    if (work.size <= PAGES_AT_WORK && this.size <= this.room) return;
    for (const pageId of others(work)) if (work.size > PAGES_AT_WORK || this.size > this.room) release(work, pageId);
    // The last ones first: a search that goes through all pages would else find each of them gone when it comes again.
    for (const kind of [text, small]) {
      for (const pageId of this.size > this.room ? others(kind).reverse() : []) {
        if (this.size > this.room) release(kind, pageId);
      }
    }
  }

  private forget(ofPage: OfPage, reading: Reading<unknown>): void {
    this.size -= ofPage.get(reading)?.size ?? 0;
    ofPage.delete(reading);
  }
}

function usualRoom(): number {
  // In gigabytes, as Chromium rounds it.
  const { deviceMemory = 8 } = (globalThis.navigator ?? {}) as { deviceMemory?: number };
  return deviceMemory < 8 ? ROOM_WITH_LITTLE_MEMORY : ROOM;
}
