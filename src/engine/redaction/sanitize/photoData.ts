// What a camera and a photo program write into a JPEG beside its pixels: time, place, owner, a preview of the whole picture.
import type { PDFDocument, PDFObject } from 'mupdf';
import { destroyAfter } from '../../../mupdf/destroyAfter';
import { mupdf } from '../../../mupdf/library';
import { joinBytes } from '../../../shared/joinBytes';
import { dictionariesWith } from '../../base/dictionaries';
import { catalogOf, elements, get, nameOf } from '../../base/pdfObjects';

const JPEG = ['DCTDecode', 'DCT'];
const MARKER = 0xff;
const START_OF_SCAN = 0xda;
/** Exif and XMP; the photo program's resources with IPTC; comments. The colour profile and what tells the colours stay. */
const TELLING_SEGMENTS = [0xe1, 0xed, 0xfe];
const WITHOUT_LENGTH = (marker: number) => marker === 0x01 || (marker >= 0xd0 && marker <= 0xd9);

/** The pictures that carry such data. */
export function photosWithData(pdf: PDFDocument): PDFObject[] {
  return dictionariesWith(pdf, 'Filter').filter(stream => {
    const filters = filtersOf(stream);
    if (!stream.isStream() || !JPEG.includes(filters.at(-1) ?? '')) return false;
    const bytes = jpegOf(stream, filters);
    return withoutPhotoData(bytes).length < bytes.length;
  });
}

/** Without touching the pixels. */
export function removePhotoData(photo: PDFObject): void {
  const filters = filtersOf(photo);
  const bytes = withoutPhotoData(jpegOf(photo, filters));
  if (filters.length > 1) {
    const parameters = get(photo, 'DecodeParms');
    if (parameters.isArray()) photo.put('DecodeParms', parameters.get(filters.length - 1));
    photo.put('Filter', 'DCTDecode');
  }
  photo.writeRawStream(bytes);
}

function filtersOf(stream: PDFObject): string[] {
  const filter = get(stream, 'Filter');
  return (filter.isArray() ? elements(filter) : [filter]).map(nameOf);
}

/** Some programs pack the JPEG once more. */
function jpegOf(photo: PDFObject, filters: string[]): Uint8Array {
  const stored = destroyAfter(photo.readRawStream(), data => data.asUint8Array().slice());
  if (filters.length === 1) return stored;
  return destroyAfter(new mupdf.PDFDocument(), scratch => {
    const outer = destroyAfter(new mupdf.Buffer(stored), buffer =>
      scratch.addRawStream(buffer, { Filter: filters.slice(0, -1) }),
    );
    catalogOf(scratch).put('Data', outer);
    return destroyAfter(outer.readStream(), data => data.asUint8Array().slice());
  });
}

/** Up to the first scan. What can't be read stays as it is. */
export function withoutPhotoData(jpeg: Uint8Array): Uint8Array {
  const kept: Uint8Array[] = [];
  let keptFrom = 0;
  for (let at = 2; jpeg[at] === MARKER;) {
    const marker = jpeg[at + 1]!;
    if (marker === START_OF_SCAN) break;
    if (marker === MARKER || WITHOUT_LENGTH(marker)) {
      at += marker === MARKER ? 1 : 2;
      continue;
    }
    const end = at + 2 + jpeg[at + 2]! * 256 + jpeg[at + 3]!;
    if (!(end > at + 3 && end <= jpeg.length)) break;
    if (TELLING_SEGMENTS.includes(marker)) {
      kept.push(jpeg.subarray(keptFrom, at));
      keptFrom = end;
    }
    at = end;
  }
  return kept.length ? joinBytes([...kept, jpeg.subarray(keptFrom)]) : jpeg;
}
