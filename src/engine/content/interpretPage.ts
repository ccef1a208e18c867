// Turns a page's content into objects.
import type { PDFDocument } from 'mupdf';
import type { PageModel } from './model';
import { passPageGate } from './pageGate';

export interface InterpretOptions {
  fallback?: boolean;
  maxFormDepth?: number;
}

export function interpretPage(doc: PDFDocument, pageIndex: number, _options: InterpretOptions = {}): PageModel {
  passPageGate(doc, pageIndex);
  return { pageIndex, objects: [] };
}
