// Reads what an image file says of itself. MuPDF reports 96 pixels an inch where a file says nothing, and no orientation.
import { TiffFile } from './TiffFile';

export type ImageKind = 'png' | 'jpeg' | 'tiff' | 'webp';

export interface ImageHeader {
  /** Pixels an inch, along the stored rows and columns. */
  resolution?: [x: number, y: number];
  /** The EXIF number, 1 to 8. */
  orientation?: number;
}

const SIGNATURES: [ImageKind, RegExp][] = [
  ['png', /^\x89PNG/],
  ['jpeg', /^\xff\xd8/],
  ['tiff', /^(II\*\0|MM\0\*)/],
  ['webp', /^RIFF....WEBP/s],
];
const JPEG = { jfif: 0xe0, exif: 0xe1, startOfScan: 0xda, padding: 0xff };
const TAG = { orientation: 274, xResolution: 282, yResolution: 283, resolutionUnit: 296 };
const UNITS_PER_INCH = { inch: 1, centimetre: 2.54, metre: 0.0254 };

export function imageKind(bytes: Uint8Array): ImageKind | undefined {
  const start = textAt(viewOf(bytes), 0, Math.min(bytes.length, 12));
  return SIGNATURES.find(([, signature]) => signature.test(start))?.[0];
}

/** One header for each page of the file, as far as they can be read. */
export function imageHeaders(bytes: Uint8Array): ImageHeader[] {
  const view = viewOf(bytes);
  const kind = imageKind(bytes);
  if (kind === 'png') return [readUpToDamage({}, header => readPng(view, header))];
  if (kind === 'jpeg') return [readUpToDamage({}, header => readJpeg(view, header))];
  return kind === 'tiff' ? tiffHeaders(view) : [];
}

function readPng(view: DataView, header: ImageHeader): void {
  for (let at = 8; ; at += view.getUint32(at) + 12) {
    const type = textAt(view, at + 4, 4);
    const data = at + 8;
    if (type === 'IEND') return;
    if (type === 'eXIf') header.orientation = tiffHeaders(viewFrom(view, data))[0]?.orientation;
    if (type === 'pHYs' && view.getUint8(data + 8) === 1) {
      header.resolution = perInch(view.getUint32(data), view.getUint32(data + 4), UNITS_PER_INCH.metre);
    }
  }
}

function readJpeg(view: DataView, header: ImageHeader): void {
  for (let at = 2; view.getUint8(at) === 0xff; at += view.getUint16(at + 2) + 2) {
    while (view.getUint8(at + 1) === JPEG.padding) at++;
    const marker = view.getUint8(at + 1);
    const data = at + 4;
    if (marker === JPEG.startOfScan) return;
    if (marker === JPEG.jfif && textAt(view, data, 5) === 'JFIF\0') {
      const unit = [undefined, UNITS_PER_INCH.inch, UNITS_PER_INCH.centimetre][view.getUint8(data + 7)];
      header.resolution = perInch(view.getUint16(data + 8), view.getUint16(data + 10), unit) ?? header.resolution;
    }
    if (marker === JPEG.exif && textAt(view, data, 5) === 'Exif\0') {
      const [exif] = tiffHeaders(viewFrom(view, data + 6));
      header.orientation ??= exif?.orientation;
      header.resolution ??= exif?.resolution;
    }
  }
}

/** EXIF data are laid out like a TIFF file: a chain of directories, one for each picture. */
function tiffHeaders(view: DataView): ImageHeader[] {
  return readUpToDamage<ImageHeader[]>([], headers => {
    const file = new TiffFile(view);
    for (const directory of file.directories()) {
      const [unit = 2] = file.numbers(directory, TAG.resolutionUnit);
      const fraction = (tag: number) => {
        const at = directory.byTag.get(tag)?.at;
        return at === undefined ? 0 : file.long(at) / file.long(at + 4);
      };
      headers.push({
        orientation: file.numbers(directory, TAG.orientation)[0],
        resolution: perInch(
          fraction(TAG.xResolution),
          fraction(TAG.yResolution),
          [undefined, undefined, UNITS_PER_INCH.inch, UNITS_PER_INCH.centimetre][unit],
        ),
      });
    }
  });
}

/** Rounded to a tenth, since 300 an inch is stored as 11811 a metre. Values that no device has count as none. */
function perInch(x: number, y: number, unitsPerInch: number | undefined): ImageHeader['resolution'] {
  if (!unitsPerInch) return undefined;
  const resolution = [x, y].map(value => Math.round(value * unitsPerInch * 10) / 10) as [number, number];
  return resolution.every(value => value >= 10 && value <= 100_000) ? resolution : undefined;
}

/** What `read` has found until it ended or ran off the end of the file. Whether the picture is sound is for its decoder to say. */
export function readUpToDamage<Found>(found: Found, read: (found: Found) => void): Found {
  try {
    read(found);
  } catch (error) {
    if (!(error instanceof RangeError)) throw error;
  }
  return found;
}

function textAt(view: DataView, at: number, length: number): string {
  return String.fromCharCode(...Array.from({ length }, (_, index) => view.getUint8(at + index)));
}

export function viewOf(bytes: Uint8Array): DataView {
  return new DataView(bytes.buffer, bytes.byteOffset, bytes.length);
}

function viewFrom(view: DataView, at: number): DataView {
  return new DataView(view.buffer, view.byteOffset + at, view.byteLength - at);
}
