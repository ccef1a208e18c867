// Adds content above a page's own, whatever state that content leaves behind.
import type { PDFDocument, PDFObject } from 'mupdf';
import { enclose } from './enclose';
import { ContentsEditor } from './stampedContents';

export interface Appended {
  /** The content stream that holds what was added, and draws nothing else. */
  stream: PDFObject;
  /** Where damaged content has moved. */
  form?: PDFObject;
}

/**
 * Our stamps keep their places before and behind the page's own streams, so that they can be taken off again. `content` has one
 * character per byte.
 */
export function appendContent(pdf: PDFDocument, index: number, content: string): Appended {
  const page = pdf.findPage(index);
  const editor = new ContentsEditor(pdf);
  const contents = editor.read(page);
  const { open, streams, close, form } = enclose(pdf, page, contents.own);
  const stream = editor.stream(`${close}q\n${content}Q\n`);
  editor.write(page, { ...contents, own: [editor.stream(open), ...streams, stream] });
  return { stream, form };
}
