// Small documents for the tests of fonts and page content. The PDF library must have been started.
import type { PDFDocument, PDFObject } from 'mupdf';
import { interpretPage, type InterpretOptions } from '../../src/engine/content/interpretPage';
import { flattenObjects, type ContentObject } from '../../src/engine/content/model';
import { getPageDetails } from '../../src/engine/content/pageDetails';
import { mupdf } from '../../src/mupdf/library';
import { pdfOfObjects, stream } from './pdfFile';

export interface ContentSketch {
  /** More fonts beside F1, which is Helvetica. */
  fonts?: string;
  /** More entries of the resources, and of the page. */
  resources?: string;
  entries?: string;
  /** Numbered from 10. */
  objects?: string[];
}

export function openPdf(bytes: Uint8Array): PDFDocument {
  return mupdf.Document.openDocument(bytes, 'application/pdf') as PDFDocument;
}

/** One page of 600 by 800 points, with a content stream for each text (at most five). */
export function documentOf(content: string | string[], sketch: ContentSketch = {}): PDFDocument {
  const { fonts = '', resources = '', entries = '', objects = [] } = sketch;
  const streams = [content].flat();
  const contents = streams.map((_, index) => `${5 + index} 0 R`).join(' ');
  return openPdf(
    pdfOfObjects([
      '<</Type/Catalog/Pages 2 0 R>>',
      `<</Type/Pages/Kids[3 0 R]/Count 1/MediaBox[0 0 600 800]/Resources<</Font<</F1 4 0 R${fonts}>>${resources}>>>>`,
      `<</Type/Page/Parent 2 0 R${contents && `/Contents[${contents}]`}${entries}>>`,
      '<</Type/Font/Subtype/Type1/BaseFont/Helvetica/Encoding/WinAnsiEncoding>>',
      ...Array.from({ length: 5 }, (_, index) => stream(streams[index] ?? '')),
      ...objects,
    ]),
  );
}

/** A document that holds these objects from number 10 on, and a reference to the first. */
export function objectOf(...objects: string[]): { doc: PDFDocument; ref: PDFObject } {
  const doc = documentOf('', { objects });
  return { doc, ref: doc.newIndirect(10) };
}

export function form(content: string, entries = '/BBox[0 0 100 100]'): string {
  return stream(content, `/Type/XObject/Subtype/Form${entries}`);
}

/** X0 draws X1 so many times, X1 draws X2, and so on; the last draws nothing. */
export function formChain(length: number, times: number): ContentSketch {
  const indexes = Array.from({ length }, (_, index) => index);
  return {
    resources: `/XObject<<${indexes.map(index => `/X${index} ${10 + index} 0 R`).join('')}>>`,
    objects: indexes.map(index => form(index + 1 < length ? `/X${index + 1} Do `.repeat(times) : '')),
  };
}

export const IMAGE = stream('\x80', '/Type/XObject/Subtype/Image/Width 1/Height 1/BitsPerComponent 8/ColorSpace/DeviceGray');

export function readContent(content: string | string[], sketch?: ContentSketch, options?: InterpretOptions) {
  const model = interpretPage(documentOf(content, sketch), 0, options);
  const objects = flattenObjects(model.objects);
  const ofKind = <Kind extends ContentObject['kind']>(kind: Kind) =>
    objects.filter((object): object is Extract<ContentObject, { kind: Kind }> => object.kind === kind);
  return { model, objects, details: [...getPageDetails(model).objects.values()], runs: ofKind('text'), paths: ofKind('path') };
}

/** The same value with every number rounded to four places, so that whole results can be compared. */
export function rounded(value: unknown): unknown {
  return JSON.parse(JSON.stringify(value, (_, entry) => (typeof entry === 'number' ? Number(entry.toFixed(4)) : entry)));
}
