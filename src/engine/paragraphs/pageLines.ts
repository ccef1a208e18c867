// A page's lines as they are copied and marked.
import type { PDFPage } from 'mupdf';
import { readText, TEXT_OPTIONS } from '../../mupdf/text/readText';
import type { TextLine } from '../../shared/operations/core';
import type { PageModel } from '../content/model';
import { seenLines } from './seenLines';

export const pageLines = (page: PDFPage, content: () => PageModel): TextLine[] =>
  readText(page, TEXT_OPTIONS, undefined, () => seenLines(content));
