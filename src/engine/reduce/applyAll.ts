// Writes what makes a file smaller into a document: new images, less hidden information, fonts cut down.
import type { PDFDocument, PDFObject } from 'mupdf';
import type { ImagePath, ImageReplacement } from '../../shared/operations/optimize';
import type { ReduceSettings } from '../../shared/reduceSettings';
import { get, n } from '../base/pdfObjects';
import { sanitizeDocument } from '../redaction/sanitize/sanitizeDocument';
import { subsetFonts } from './subsetFonts';

const OF_THE_OLD_SAMPLES = ['Filter', 'DecodeParms', 'Decode', 'Alternates', 'Length1'];

/** Answers how many images were written. */
export function applyAll(pdf: PDFDocument, settings: ReduceSettings, replacements: ImageReplacement[]): number {
  const done = new Set<number>();
  const written = replacements.filter(replacement => writeReplacement(pdf, replacement, done));
  const { removeMetadata: metadata, removeThumbnails: thumbnails, removeAttachments: embeddedFiles } = settings;
  if (metadata || thumbnails || embeddedFiles) sanitizeDocument(pdf, { metadata, thumbnails, embeddedFiles });
  if (settings.subsetFonts) subsetFonts(pdf);
  return written.length;
}

/** False when none of its paths leads to an image of the size that it was made from. */
function writeReplacement(pdf: PDFDocument, replacement: ImageReplacement, done: Set<number>): boolean {
  for (const path of replacement.paths) {
    const image = resolveImage(pdf, path);
    if (!image) continue;
    if (done.has(image.asIndirect())) return true;
    if (n(image.get('Width')) !== replacement.origWidth || n(image.get('Height')) !== replacement.origHeight) continue;
    rewrite(image, replacement);
    done.add(image.asIndirect());
    return true;
  }
  return false;
}

function resolveImage(pdf: PDFDocument, { pageIndex, formPath, resName }: ImagePath): PDFObject | undefined {
  if (!(pageIndex >= 0 && pageIndex < pdf.countPages())) return undefined;
  let resources = pdf.findPage(pageIndex).getInheritable('Resources');
  for (const name of formPath) {
    const form = get(resources.get('XObject'), name);
    if (!form.isStream()) return undefined;
    if (form.get('Resources').isDictionary()) resources = form.get('Resources');
  }
  const image = get(resources.get('XObject'), resName);
  return image.isStream() ? image : undefined;
}

function rewrite(image: PDFObject, { width, height, encoding, colorSpace, bytes }: ImageReplacement): void {
  for (const key of OF_THE_OLD_SAMPLES) image.delete(key);
  const entries = { Width: width, Height: height, BitsPerComponent: 8, ColorSpace: colorSpace };
  for (const [key, value] of Object.entries(entries)) image.put(key, value);
  if (encoding === 'jpeg') image.put('Filter', 'DCTDecode');
  image.writeRawStream(bytes);
}
