// A page's content as objects: what edits of content, the text editor and the reading of Hebrew and Arabic start from.
import type { PDFDocument } from 'mupdf';
import { interpretPage } from '../content/interpretPage';
import type { ContentObject, PageModel } from '../content/model';
import { tellUntoldLetters } from '../letters/untoldLetters';
import { tellStrikes } from '../paragraphs/tellStrikes';
import { trueTextColours } from '../paragraphs/trueTextColours';
import { trueType3Sizes } from '../paragraphs/trueType3Sizes';
import type { Reading } from './readings';

const BYTES_OF_OBJECT = 3500;
const BYTES_OF_GLYPH = 350;

/** An edit may use it up, inside a change that names the page. */
export const PAGE_MODEL: Reading<PageModel> = {
  name: 'page model',
  of: 'content',
  kept: 'work',
  sizeOf: ({ objects }) => sizeOfObjects(objects),
  make: ({ pdf, index }) => readModel(pdf, index),
};

export function readModel(pdf: PDFDocument, index: number): PageModel {
  const model = interpretPage(pdf, index);
  trueTextColours(pdf, index, model);
  trueType3Sizes(model);
  tellUntoldLetters(pdf, model);
  tellStrikes(model);
  return model;
}

function sizeOfObjects(objects: readonly ContentObject[]): number {
  return objects.reduce((sum, object) => {
    const letters = object.kind === 'text' ? object.glyphs.length * BYTES_OF_GLYPH : 0;
    return sum + BYTES_OF_OBJECT + letters + (object.kind === 'form' ? sizeOfObjects(object.children) : 0);
  }, 0);
}
