// Adds content above a page's own, whatever state that content leaves behind.
import type { PDFDocument } from 'mupdf';
import { enclose } from './enclose';
import { ContentsEditor } from './stampedContents';

/** Our stamps keep their places before and behind the page's own streams, so that they can be taken off again. */
export function appendContent(pdf: PDFDocument, index: number, content: string): void {
  const page = pdf.findPage(index);
  const editor = new ContentsEditor(pdf);
  const contents = editor.read(page);
  const { open, streams, close } = enclose(pdf, page, contents.own);
  const [before, after] = [open, `${close}q\n${content}Q\n`].map(text => pdf.addStream(text, {}));
  editor.write(page, { ...contents, own: [before!, ...streams, after!] });
}
