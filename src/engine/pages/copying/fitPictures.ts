// The size of the pages that picture files become.
import type { PDFDocument, PDFObject } from 'mupdf';
import type { PageSize } from '../../../shared/operations/pages';
import { latin } from '../../base/pdfObjects';
import { fmt, roundNumber } from '../../content/syntax/numberText';
import { LONGEST_SIDE, mediaBox, sizeOf, visualSizeInPoints } from '../geometry/pageBoxes';
import type { AssemblePart } from './assemble';

/**
 * A photo would become a page of a square metre amid sheets of paper: one that is larger than the page before it, or else the one
 * behind, gets a page of that size. `beside` is the page of the document next to which they all come.
 */
export function fitPhotos(parts: AssemblePart[], beside?: PDFObject): void {
  parts.forEach(({ source, isPhoto }, position) => {
    if (!isPhoto) return;
    const pageAt = (part: AssemblePart | undefined, index: number) => part && part.source.pages[part.indices.at(index)!];
    const isPaper = (part: AssemblePart) => !part.isPhoto && part.indices.length > 0;
    const before = pageAt(parts.slice(0, position).findLast(isPaper), -1);
    const behind = pageAt(parts.slice(position).find(isPaper), 0);
    const neighbour = before ?? beside ?? behind;
    if (!neighbour) return;
    const [width, height] = visualSizeInPoints(neighbour);
    for (const page of source.pages) {
      const [photoWidth, photoHeight] = sizeOf(mediaBox(page));
      if (photoWidth > width || photoHeight > height) fitPicturePage(page, [width, height]);
    }
  });
}

/** The page before a run of pages, or else behind it; the run's own first page when there are no others. */
export function pageBeside(pdf: PDFDocument, start: number, end: number): PDFObject {
  return pdf.findPage([start - 1, end].find(index => index >= 0 && index < pdf.countPages()) ?? start);
}

/** Centres the picture on a page of the size `fitTo`. Without one, a page is only made as small as readers need it. */
export function fitPicturePage(page: PDFObject, fitTo: PageSize | undefined): void {
  const [width, height] = sizeOf(mediaBox(page));
  const scale = fitTo ? Math.min(fitTo[0] / width, fitTo[1] / height) : Math.min(1, LONGEST_SIDE / Math.max(width, height));
  if (!fitTo && scale === 1) return;
  const size = fitTo ?? [width * scale, height * scale];
  const [left, bottom] = [(size[0] - width * scale) / 2, (size[1] - height * scale) / 2];
  // Three decimals of a scale would be off by points on a large photograph.
  const factor = scale.toFixed(8);
  const content = page.get('Contents');
  content.writeStream(`q ${factor} 0 0 ${factor} ${fmt(left)} ${fmt(bottom)} cm ${latin(content)} Q`);
  page.put('MediaBox', [0, 0, ...size.map(roundNumber)]);
}
