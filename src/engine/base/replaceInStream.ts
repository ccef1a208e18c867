// Changes some words of a text that a stream holds. All other bytes stay as they are, whatever encoding they are in.
import type { PDFObject } from 'mupdf';
import { destroyAfter } from '../../mupdf/destroyAfter';
import { mupdf } from '../../mupdf/library';
import { latinBytes } from './latinText';
import { latin } from './pdfObjects';

/** `change` gets and answers one character per byte. */
export function replaceInStream(stream: PDFObject, change: (text: string) => string): void {
  const text = latin(stream);
  const changed = change(text);
  if (changed !== text) destroyAfter(new mupdf.Buffer(latinBytes(changed)), buffer => stream.writeStream(buffer));
}
