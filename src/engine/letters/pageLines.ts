// A page's lines as they are copied and marked.
import type { PDFDocument, PDFPage } from 'mupdf';
import { readText, TEXT_OPTIONS } from '../../mupdf/text/readText';
import type { TextLine } from '../../shared/operations/core';
import type { PageModel } from '../content/model';
import { seenLines } from '../paragraphs/seenLines';
import { shapedLettersOn } from './shapedLetters';

export const pageLines = (page: PDFPage, content: () => PageModel, of?: { pdf: PDFDocument; index: number }): TextLine[] =>
  readText(page, TEXT_OPTIONS, undefined, () => seenLines(content), of && shapedLettersOn(of.pdf, of.index));
