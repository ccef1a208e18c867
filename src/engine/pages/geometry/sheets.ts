// Makes a new file in which several pages are drawn side by side on each sheet.
import type { PDFDocument, PDFObject } from 'mupdf';
import { destroyAfter } from '../../../mupdf/destroyAfter';
import { saveThrowAway } from '../../../mupdf/saving/save';
import { withoutPdfEnding } from '../../../shared/fileNames';
import { joinBytes } from '../../../shared/joinBytes';
import { NO_COMMENTS } from '../../../shared/operations/annots';
import type { PageFile } from '../../../shared/operations/pages';
import { sheetLayout, type SheetLayout, type SheetOptions } from '../../../shared/pages/sheetLayout';
import type { BoxFonts } from '../../annots/drawing/BoxFonts';
import { bakeAnnotations } from '../../annots/flattenAnnots';
import type { Rect } from '../../base/geometry';
import { latinBytes } from '../../base/latinText';
import { catalogOf, isPresent, pageRefs, streamBytes } from '../../base/pdfObjects';
import { contentBalance, wrappingFor } from '../../content/changing/contentBalance';
import { contentRefs } from '../../content/contentStreams';
import { LINE_FEED } from '../../content/syntax/byteClasses';
import { matrixString, numbersString, roundNumber } from '../../content/syntax/numberText';
import { widgetsOf } from '../../forms/fieldTree';
import { flattenForm } from '../../forms/flattenForm';
import { assemble } from '../copying/assemble';
import { SourceDocument } from '../copying/SourceDocument';
import { appendPages } from '../structure/pageTree';
import { cropBox, pageRotation, pageToVisual, sizeOf, visualSize, visualSizeInPoints } from './pageBoxes';

/** The pages are copied first, with their layers and without what only other pages draw. The sheets then take the copies' place. */
export function nUp(source: PDFDocument, indices: number[], options: SheetOptions, fonts: BoxFonts): PageFile {
  const { perSheet, name = 'Document', annotations = true, border = false } = options;
  const layout = sheetLayout(visualSizeInPoints(source.findPage(indices[0]!)), options);
  return destroyAfter(assemble([{ source: new SourceDocument(source), indices }], { bookmarks: 'none', labels: false }), pdf => {
    const pages = pageRefs(pdf);
    if (annotations) bakeShown(pdf, fonts);
    const sheets = Array.from({ length: Math.ceil(pages.length / perSheet) }, (_, sheet) =>
      addSheet(pdf, pages.slice(sheet * perSheet, (sheet + 1) * perSheet), layout, border),
    );
    catalogOf(pdf).delete('AcroForm');
    catalogOf(pdf).get('Pages').put('Kids', []);
    appendPages(pdf, sheets);
    return { name: `${withoutPdfEnding(name)} - ${perSheet}-up.pdf`, pageCount: sheets.length, bytes: saveThrowAway(pdf).buffer };
  });
}

/** Fields are drawn with their form. A redaction mark on a sheet would pass for a redaction, with the text still under it. */
function bakeShown(pdf: PDFDocument, fonts: BoxFonts): void {
  // The fields first: a signature lies upon the field that it was placed on.
  if (widgetsOf(pdf).length > 0) flattenForm(pdf, fonts);
  bakeAnnotations(pdf, fonts, () => true, NO_COMMENTS);
}

function addSheet(pdf: PDFDocument, pages: PDFObject[], { size, cells }: SheetLayout, border: boolean): PDFObject {
  const forms = Object.fromEntries(pages.map((page, place) => [`P${place}`, asForm(pdf, page)]));
  const content = pages.map((page, place) => drawInCell(`P${place}`, page, cells[place]!, border));
  return pdf.addPage([0, 0, roundNumber(size[0]), roundNumber(size[1])], 0, { XObject: forms }, content.join(''));
}

function drawInCell(name: string, page: PDFObject, cell: Rect, border: boolean): string {
  const [width, height] = visualSize(page);
  const [cellWidth, cellHeight] = sizeOf(cell);
  const scale = Math.min(cellWidth / width, cellHeight / height);
  const x = cell[0] + (cellWidth - scale * width) / 2;
  const y = cell[1] + (cellHeight - scale * height) / 2;
  const frame = border ? `q 0.5 w 0.6 G ${numbersString([x, y, scale * width, scale * height])} re S Q\n` : '';
  return `q ${matrixString([scale, 0, 0, scale, x, y])} cm /${name} Do Q\n${frame}`;
}

/** The content is wrapped, since some readers let a form's stray restores undo its place on the sheet. */
function asForm(pdf: PDFDocument, page: PDFObject): PDFObject {
  const { open, close } = wrappingFor(contentBalance(page));
  const content = contentRefs(page).flatMap(stream => [streamBytes(stream), [LINE_FEED]]);
  const crop = cropBox(page);
  return pdf.addStream(joinBytes([latinBytes(open), ...content, latinBytes(close)]), {
    Type: 'XObject',
    Subtype: 'Form',
    BBox: crop,
    Matrix: pageToVisual(pageRotation(page), crop),
    Resources: page.get('Resources'),
    ...(isPresent(page.get('Group')) && { Group: page.get('Group') }),
  });
}
