// Reads and writes whole files outside MuPDF's heap, which grows and never shrinks.
import type { Document, PDFDocument } from 'mupdf';
import { destroyAfter } from '../destroyAfter';
import { lib, mupdf, outputTaker } from '../library';

/** In bytes, in the C structure of mupdf 1.28.1's buffers. MuPDF reads a document's offsets from there while it writes. */
const LENGTH_IN_BUFFER = 12;
const PERCENT_SIGN = '%'.charCodeAt(0);
const LEAST_ROOM = 2 ** 16;

/** How long the file is from which a document reads: what is written of it is mostly about as long. */
const fileLengths = new WeakMap<object, number>();

/** The document goes on reading from these bytes as long as it is open: nobody may change them or hand them to another thread. */
export function openPdf(bytes: Uint8Array): Document {
  const stream = new mupdf.Stream({
    fileSize: () => bytes.length,
    read(memory, address, length, position) {
      const part = bytes.subarray(position, position + length);
      memory.set(part, address);
      return part.length;
    },
    close() {},
  });
  const document = destroyAfter(stream, () => mupdf.Document.openDocument(stream, 'application/pdf'));
  fileLengths.set(document, bytes.length);
  return document;
}

/** MuPDF's write options by name, such as `encrypt`, `user-password` and `permissions`. */
export type WriteOptions = Record<string, string | number | boolean>;

/** As `pdf.saveToBuffer`. The bytes have a buffer of their own. */
export function writePdf(pdf: PDFDocument, options: WriteOptions): Uint8Array<ArrayBuffer> {
  return write(pdf, options).cut();
}

/** Opens what `writePdf` would answer. */
export function reopenPdf(pdf: PDFDocument, options: WriteOptions): PDFDocument {
  return openPdf(write(pdf, options).bytes) as PDFDocument;
}

function write(pdf: PDFDocument, options: WriteOptions): Output {
  const output = new Output(1.05 * (fileLengths.get(pdf) ?? 0));
  let file: number | undefined;
  let failure: { error: unknown } | undefined;
  outputTaker.take = (buffer, data) => {
    const lengthAt = (buffer + LENGTH_IN_BUFFER) >>> 2;
    // Others are written to at the same time, such as that of an object stream.
    if (file === undefined && lib.HEAPU32[lengthAt] === 0 && data[0] === PERCENT_SIGN) file = buffer;
    if (buffer !== file) return false;
    try {
      if (!failure) output.add(data);
    } catch (error) {
      failure = { error }; // it must not cross MuPDF's own frames
    }
    lib.HEAPU32[lengthAt] = output.length;
    return true;
  };
  try {
    const buffer = pdf.saveToBuffer(options);
    lib.HEAPU32[(buffer.pointer + LENGTH_IN_BUFFER) >>> 2] = 0;
    buffer.destroy();
    if (failure) throw failure.error;
    return output;
  } finally {
    outputTaker.take = undefined;
  }
}

/** Bytes that come one after the other. Room that isn't filled costs no memory. */
class Output {
  length = 0;
  private room: Uint8Array<ArrayBuffer>;

  constructor(expected: number) {
    this.room = new Uint8Array(Math.max(LEAST_ROOM, Math.ceil(expected)));
  }

  add(data: Uint8Array): void {
    if (this.length + data.length > this.room.length) {
      const larger = new Uint8Array(Math.max(2 * this.room.length, this.length + data.length));
      larger.set(this.room.subarray(0, this.length));
      this.room = larger;
    }
    this.room.set(data, this.length);
    this.length += data.length;
  }

  /** A part of the room. */
  get bytes(): Uint8Array {
    return this.room.subarray(0, this.length);
  }

  /** Copies them, and lets go of the room at once where the thread knows how: Node 20 doesn't. */
  cut(): Uint8Array<ArrayBuffer> {
    const { buffer } = this.room;
    if ('transferToFixedLength' in buffer) return new Uint8Array(buffer.transferToFixedLength(this.length));
    return this.room.slice(0, this.length);
  }
}
