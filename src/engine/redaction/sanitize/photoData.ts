// What a camera and a photo program write into a JPEG beside its pixels: time, place, owner, a preview of the whole picture.
import type { PDFDocument, PDFObject } from 'mupdf';
import { destroyAfter } from '../../../mupdf/destroyAfter';
import { mupdf } from '../../../mupdf/library';
import { joinBytes } from '../../../shared/joinBytes';
import { dictionariesWith } from '../../base/dictionaries';
import { catalogOf, elements, get, nameOf } from '../../base/pdfObjects';
import { SPACE } from '../../content/syntax/byteClasses';
import { decodeUnmarkedText } from '../../fonts/pdfText';

const JPEG = ['DCTDecode', 'DCT'];
const MARKER = 0xff;
const END_OF_PICTURE = 0xd9;
const START_OF_SCAN = 0xda;
const COMMENT = 0xfe;
const isRestart = (marker: number) => marker >= 0xd0 && marker <= 0xd7;
const isOfPrograms = (marker: number) => marker >= 0xe0 && marker <= 0xef;
/** What programs write tells of the picture's making, but for these: they tell the size and the colours. */
const KEPT = /^(JFIF|ICC_PROFILE|Adobe)/;
/** Behind its end a phone may store a second picture or a film. Fewer bytes only fill up. */
const LEAST_BEHIND = 16;

/** The pictures that carry such data. */
export function photosWithData(pdf: PDFDocument, isMeant = (data: Uint8Array[]) => data.length > 0): PDFObject[] {
  return dictionariesWith(pdf, 'Filter').filter(stream => {
    const filters = filtersOf(stream);
    return stream.isStream() && JPEG.includes(filters.at(-1) ?? '') && isMeant(splitJpeg(jpegOf(stream, filters)).photoData);
  });
}

/** Those whose data hold a text, in whatever encoding: a zero ends one, or stands beside each of its letters. */
export function photosNaming(pdf: PDFDocument, isWanted: (text: string) => boolean): PDFObject[] {
  const readings = (data: Uint8Array) => [data.map(byte => byte || SPACE), data.filter(byte => byte > 0)];
  return photosWithData(pdf, data => data.flatMap(readings).some(text => isWanted(decodeUnmarkedText(text))));
}

/** Without touching the pixels. */
export function removePhotoData(photo: PDFObject): void {
  const filters = filtersOf(photo);
  const { picture } = splitJpeg(jpegOf(photo, filters));
  if (filters.length > 1) {
    const parameters = get(photo, 'DecodeParms');
    if (parameters.isArray()) photo.put('DecodeParms', parameters.get(filters.length - 1));
    photo.put('Filter', 'DCTDecode');
  }
  photo.writeRawStream(joinBytes(picture));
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

/** What can't be read counts as the picture. */
function splitJpeg(jpeg: Uint8Array): { picture: Uint8Array[]; photoData: Uint8Array[] } {
  const kept: Uint8Array[] = [];
  const photoData: Uint8Array[] = [];
  let keptFrom = 0;
  for (let at = 2; jpeg[at] === MARKER;) {
    const marker = jpeg[at + 1]!;
    if (marker === END_OF_PICTURE) {
      if (jpeg.length - at - 2 < LEAST_BEHIND) break;
      photoData.push(jpeg.subarray(at + 2));
      return { picture: [...kept, jpeg.subarray(keptFrom, at + 2)], photoData };
    }
    if (marker === MARKER || marker === 0x01) {
      at += marker === MARKER ? 1 : 2;
      continue;
    }
    const end = at + 2 + jpeg[at + 2]! * 256 + jpeg[at + 3]!;
    if (!(end > at + 3 && end <= jpeg.length)) break;
    const name = String.fromCharCode(...jpeg.subarray(at + 4, Math.min(end, at + 16)));
    if (marker === COMMENT || (isOfPrograms(marker) && !KEPT.test(name))) {
      kept.push(jpeg.subarray(keptFrom, at));
      photoData.push(jpeg.subarray(at, end));
      keptFrom = end;
    }
    at = marker === START_OF_SCAN ? endOfScan(jpeg, end) : end;
  }
  return { picture: [...kept, jpeg.subarray(keptFrom)], photoData };
}

/** Where the next marker stands that belongs to no pixels. */
function endOfScan(jpeg: Uint8Array, from: number): number {
  let at = jpeg.indexOf(MARKER, from);
  while (at >= 0 && (jpeg[at + 1] === 0 || isRestart(jpeg[at + 1]!))) at = jpeg.indexOf(MARKER, at + 2);
  return at < 0 ? jpeg.length : at;
}
