// A page that is one picture in Word: a picture of text, or what nobody could lay out.
import type { PDFDocument } from 'mupdf';
import { destroyAfter } from '../../../mupdf/destroyAfter';
import { recordPage } from '../../../mupdf/drawing/draw';
import type { Box, PageLayout, WordPicture } from '../../../shared/word/pageLayout';
import { height, width } from '../../base/boxes';
import { translate } from '../../base/geometry';
import { render } from '../scan/renders';
import { singleBand } from './bands';
import { fitIntoWord } from './fitIntoWord';

/**
 * The page takes its size from the picture's box, which therefore has to cover the whole page and
 * start at the origin.
 */
export const layoutOfPicture = (index: number, picture: WordPicture): PageLayout => ({
  index,
  width: width(picture.bbox),
  height: height(picture.bbox),
  scanned: true,
  bands: [singleBand([picture])],
});

/** Needs nothing but the page's drawing. */
export function pageAsPicture(pdf: PDFDocument, index: number): PageLayout {
  return destroyAfter(pdf.loadPage(index), page => {
    // Bounds need not start at zero. With [10, 20, 605, 862] the box becomes [0, 0, 595, 842], and
    // the drawing is moved by -10 and -20 to match it.
    const [left, top, right, bottom] = page.getBounds();
    const bbox: Box = [0, 0, right - left, bottom - top];
    const drawn = destroyAfter(recordPage(page, {}), recorded => render(recorded, translate(-left, -top), bbox, 'jpg'));
    const picture: WordPicture = { type: 'picture', id: 1, bbox, page: true, ...drawn };
    // The flag is set here and not in layoutOfPicture, so a layout made by calling that function
    // directly doesn't carry it.
    return { ...fitIntoWord(layoutOfPicture(index, picture)), notLaidOut: true };
  });
}
