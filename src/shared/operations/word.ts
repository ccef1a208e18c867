// Operations on the conversion to Word.
import type { PageLayout } from '../word/pageLayout';

/** A .docx file, and how much of each kind it holds. */
export interface WordFile {
  bytes: ArrayBuffer;
  pictures: number;
  tables: number;
  headings: number;
}

export interface WordOperations {
  'word.page'(args: { docId: string; pageId: number }): PageLayout;
  /** Reports `{ done, total }` after each page. */
  'word.build'(args: { docId: string; pages: PageLayout[]; title: string }): WordFile;
}
