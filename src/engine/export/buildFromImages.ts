// Makes one PDF of many image files. Only one of them is unpacked at a time.
import type { PDFDocument } from 'mupdf';
import { copier } from '../../mupdf/objects/copier';
import { destroyAfter } from '../../mupdf/destroyAfter';
import { lacksMemory, mupdf, trapped } from '../../mupdf/library';
import { saveThrowAway } from '../../mupdf/saving/save';
import { scratchDocument } from '../../mupdf/objects/scratchDocument';
import type { ExportedPdf, ImagesToPdfRequest } from '../../shared/operations/export';
import { latin, numbers } from '../base/pdfObjects';
import { openImage } from '../images/openImage';
import { placeImage } from './placeImage';

export async function buildFromImages(
  request: ImagesToPdfRequest,
  onProgress: (done: number, total: number) => void,
): Promise<ExportedPdf & { failed: string[] }> {
  const { images } = request;
  if (!images.length) throw new Error('Choose at least one image.');
  const failed: string[] = [];
  const pdf = scratchDocument();
  try {
    for (const [index, { name, bytes }] of images.entries()) {
      try {
        destroyAfter(await openImage(new Uint8Array(bytes), scratchDocument()), opened => appendPages(pdf, opened, request));
      } catch (error) {
        if (trapped(error) || lacksMemory(error)) throw error;
        failed.push(name);
      }
      mupdf.emptyStore();
      onProgress(index + 1, images.length);
    }
    const pageCount = pdf.countPages();
    if (!pageCount) throw new Error('None of the chosen files could be read as an image.');
    return { bytes: saveThrowAway(pdf).buffer, pageCount, failed };
  } finally {
    pdf.destroy();
  }
}

function appendPages(pdf: PDFDocument, opened: PDFDocument, { pageSize, margin }: ImagesToPdfRequest): void {
  const objects = copier(opened, pdf);
  for (let index = 0, count = opened.countPages(); index < count; index++) {
    const source = opened.findPage(index);
    const [, , width = 0, height = 0] = numbers(source.get('MediaBox'));
    if (!(width > 0 && height > 0)) continue;
    const { page, scale, offset } = placeImage([width, height], pageSize, margin);
    const matrix = [scale, 0, 0, scale, ...offset].map(value => value.toFixed(6)).join(' ');
    const content = `q ${matrix} cm ${latin(source.get('Contents'))} Q`;
    pdf.insertPage(-1, pdf.addPage([0, 0, ...page], 0, objects.copy(source.get('Resources')), content));
  }
}
