// Most PNG pictures can go into a PDF just as they are stored: both pack pixels in the same way. A poster of 100 MB is then
// added at once, where decoding it takes 400 MB of MuPDF's heap, and packing it anew half a minute.
import type { PDFDocument, PDFObject } from 'mupdf';
import { destroyAfter } from '../../mupdf/destroyAfter';
import { mupdf } from '../../mupdf/library';
import { crc32 } from '../../shared/crc32';
import { joinBytes } from '../../shared/joinBytes';

const SIGNATURE_BYTES = 8;
/** Number of channels by PNG's kinds of colour. Those with transparency are packed another way. */
const CHANNELS: Record<number, number> = { 0: 1, 2: 3, 3: 1 };
const PALETTE = 3;
/** Of PDF's ways to tell a pixel from its neighbours, that in which each row names its own, as in PNG. */
const PNG_PREDICTOR = 15;
/** These change how the pixels are to be read. */
const NEEDS_DECODING = ['tRNS', 'iCCP'];

interface Chunk {
  type: string;
  data: Uint8Array;
}

/** Nothing for a picture that is damaged, or stored in another way than a PDF could hold it. Fails where there is none. */
export function addStoredPng(pdf: PDFDocument, bytes: Uint8Array): PDFObject | undefined {
  const chunks = readChunks(bytes);
  const header = chunks?.find(({ type }) => type === 'IHDR')?.data;
  if (!chunks || !header || chunks.some(({ type }) => NEEDS_DECODING.includes(type))) return undefined;
  const view = new DataView(header.buffer, header.byteOffset, header.length);
  const [Width, Height] = [view.getUint32(0), view.getUint32(4)];
  const [BitsPerComponent, kind, , , interlacing] = header.subarray(8);
  const Colors = CHANNELS[kind!];
  if (!Colors || interlacing) return undefined;

  const colours = chunks.find(({ type }) => type === 'PLTE')?.data;
  if (kind === PALETTE && !colours) return undefined;
  const space = kind === PALETTE ? palette(pdf, colours!) : pdf.newName(Colors === 3 ? 'DeviceRGB' : 'DeviceGray');
  const pixels = joinBytes(chunks.filter(({ type }) => type === 'IDAT').map(({ data }) => data));
  // MuPDF would make a blank page of it.
  if (!pixels.length) throw new Error('the file holds no picture');
  const entries = {
    Type: 'XObject',
    Subtype: 'Image',
    ...{ Width, Height, BitsPerComponent, ColorSpace: space },
    Filter: 'FlateDecode',
    DecodeParms: { Predictor: PNG_PREDICTOR, Colors, BitsPerComponent, Columns: Width },
  };
  return destroyAfter(new mupdf.Buffer(pixels), buffer => pdf.addRawStream(buffer, entries));
}

function palette(pdf: PDFDocument, colours: Uint8Array): PDFObject {
  const space = pdf.newArray();
  for (const part of ['Indexed', 'DeviceRGB']) space.push(pdf.newName(part));
  space.push(pdf.newInteger(colours.length / 3 - 1));
  space.push(pdf.newByteString([...colours]));
  return space;
}

/** Nothing when the file breaks off or a checksum is wrong. */
function readChunks(bytes: Uint8Array): Chunk[] | undefined {
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.length);
  const chunks: Chunk[] = [];
  for (let at = SIGNATURE_BYTES; at + 12 <= bytes.length;) {
    const length = view.getUint32(at);
    const end = at + 8 + length;
    if (end + 4 > bytes.length || crc32(bytes.subarray(at + 4, end)) !== view.getUint32(end)) return undefined;
    const type = String.fromCharCode(...bytes.subarray(at + 4, at + 8));
    if (type === 'IEND') return chunks;
    chunks.push({ type, data: bytes.subarray(at + 8, end) });
    at = end + 4;
  }
  return undefined;
}
