// What was read of pages, kept until they change. Whoever needs something that takes a walk over a page asks here, so that it is
// read once for all: searches, redaction, the editor, export.
import type { PDFDocument } from 'mupdf';

/** The page at hand. What a reading builds on is asked for by `read`, so that it is kept, too. */
export interface ReadPage {
  pdf: PDFDocument;
  index: number;
  read<Value>(reading: Reading<Value>): Value;
}

/** One way to read a page: a constant of the module that reads. Nobody may change what it has answered. */
export interface Reading<Value> {
  name: string;
  /** `content` is what the page itself draws; `overlays` are its comments, marks and fields, or the page with them. */
  of: 'content' | 'overlays';
  /**
   * How it is kept when there is much of it. `small`: of all pages. `text`: of as many pages as there is room for. `work`: of the
   * pages used last; it may name the page's position.
   */
  kept: 'small' | 'text' | 'work';
  /** About how many bytes the value takes. */
  sizeOf(value: Value): number;
  make(page: ReadPage): Value;
}

export class PageReadings {
  private readonly values = new Map<number, Map<Reading<unknown>, unknown>>();

  obtain<Value>(pdf: PDFDocument, index: number, reading: Reading<Value>): Value {
    const ofPage = this.values.get(index) ?? new Map<Reading<unknown>, unknown>();
    this.values.set(index, ofPage);
    if (!ofPage.has(reading)) {
      ofPage.set(reading, reading.make({ pdf, index, read: other => this.obtain(pdf, index, other) }));
    }
    return ofPage.get(reading) as Value;
  }

  clear(): void {
    this.values.clear();
  }
}
