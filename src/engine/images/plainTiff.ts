// Unpacks the pictures of a TIFF file that MuPDF would get wrong or refuse: those that store the differences between neighbours, of
// 16 bits each or in tiles; photos of four colours, or with transparency; and those that store one colour after the other.
import { destroyAfter } from '../../mupdf/destroyAfter';
import { mupdf } from '../../mupdf/library';
import { joinBytes } from '../../shared/joinBytes';
import { LONG, type TiffDirectory, type TiffFile } from './TiffFile';

const TAG = {
  ...{ width: 256, height: 257, bits: 258, packing: 259, bitOrder: 266, samples: 277, planes: 284, predictor: 317 },
  ...{ tileWidth: 322, tileHeight: 323, rowsPerStrip: 278, jpegTables: 347 },
};
const STRIPS = { offsets: 273, lengths: 279 };
const TILES = { offsets: 324, lengths: 325 };
const DIFFERENCES = 2;
const SEPARATE_PLANES = 2;
const JPEG = 7;
/** PDF has the same packings under these names. */
const FILTERS: Record<number, string | null> = {
  1: null,
  5: 'LZWDecode',
  [JPEG]: 'DCTDecode',
  8: 'FlateDecode',
  32773: 'RunLengthDecode',
  32946: 'FlateDecode',
};
/** A JPEG begins and ends with a mark of this length. */
const MARK_BYTES = 2;

/** A file of this picture alone, not packed. Nothing when MuPDF reads it rightly as it is. */
export function plainTiff(file: TiffFile, directory: TiffDirectory): Uint8Array | undefined {
  const number = (tag: number, otherwise = 0) => file.numbers(directory, tag)[0] ?? otherwise;
  const bits = number(TAG.bits, 1);
  const inTiles = directory.byTag.has(TILES.offsets);
  const packing = number(TAG.packing, 1);
  const filter = FILTERS[packing];
  const samples = number(TAG.samples, 1);
  const hasPlanes = samples > 1 && number(TAG.planes) === SEPARATE_PLANES;
  const hasDifferences = number(TAG.predictor) === DIFFERENCES && (filter === 'LZWDecode' || filter === 'FlateDecode');
  const isMisread = hasPlanes || (hasDifferences && (bits === 16 || inTiles)) || (packing === JPEG && samples === 4);
  if (!isMisread || filter === undefined || (bits !== 8 && bits !== 16) || number(TAG.bitOrder, 1) !== 1) return undefined;

  const height = number(TAG.height);
  const columns = number(inTiles ? TAG.tileWidth : TAG.width);
  const rows = inTiles ? number(TAG.tileHeight) : Math.min(number(TAG.rowsPerStrip, height), height);
  const samplesInBlock = hasPlanes ? 1 : samples;
  const rowLength = (columns * samplesInBlock * bits) / 8;

  const { offsets, lengths } = inTiles ? TILES : STRIPS;
  const packedLengths = file.numbers(directory, lengths);
  const tables = directory.byTag.get(TAG.jpegTables);
  const blocks = file.numbers(directory, offsets).map((offset, index) => {
    let packed = file.bytes.subarray(offset, offset + packedLengths[index]!);
    if (packing === JPEG && tables) {
      const shared = file.bytes.subarray(tables.at, tables.at + tables.count - MARK_BYTES);
      packed = joinBytes([shared, packed.subarray(MARK_BYTES)]);
    }
    const block = new Uint8Array(rowLength * rows);
    block.set(unpack(packed, filter).subarray(0, block.length));
    if (!hasDifferences) return block;
    for (let at = 0; at < block.length; at += rowLength)
      addUp(new DataView(block.buffer, at, rowLength), samplesInBlock, bits, file.littleEndian);
    return block;
  });
  return withPlainBlocks(file, directory, hasPlanes ? joinPlanes(blocks, samples, bits / 8) : blocks);
}

/** The blocks of all planes, one plane after the other, as blocks in which each pixel's samples lie side by side. */
function joinPlanes(blocks: Uint8Array[], planes: number, size: number): Uint8Array[] {
  const count = blocks.length / planes;
  return blocks.slice(0, count).map(({ length }, index) => {
    const joined = new Uint8Array(length * planes);
    for (let plane = 0; plane < planes; plane++) {
      const block = blocks[plane * count + index]!;
      for (let at = 0; at < length; at++) {
        const byte = at % size;
        joined[(at - byte) * planes + plane * size + byte] = block[at]!;
      }
    }
    return joined;
  });
}

function unpack(packed: Uint8Array, Filter: string | null): Uint8Array {
  // The file's colours, whichever they are, lie in its JPEGs as they are.
  const entries = { Filter, DecodeParms: { ColorTransform: 0 } };
  return destroyAfter(new mupdf.PDFDocument(), scratch =>
    destroyAfter(scratch.addRawStream(packed, entries).readStream(), unpacked => unpacked.asUint8Array().slice()),
  );
}

/** Each sample was stored as its difference from that of the pixel before. */
function addUp(row: DataView, samples: number, bits: number, littleEndian: boolean): void {
  const size = bits / 8;
  const step = samples * size;
  for (let at = step; at < row.byteLength; at += size) {
    if (size === 1) row.setUint8(at, row.getUint8(at) + row.getUint8(at - step));
    else row.setUint16(at, row.getUint16(at, littleEndian) + row.getUint16(at - step, littleEndian), littleEndian);
  }
}

/** The file with the blocks, which are of one length, behind it. No other picture is reached in it. */
function withPlainBlocks(
  { bytes: packed, littleEndian }: TiffFile,
  { at, next, byTag }: TiffDirectory,
  blocks: Uint8Array[],
): Uint8Array {
  const length = blocks[0]?.length ?? 0;
  const firstBlock = packed.length + 2 * 4 * blocks.length;
  const bytes = new Uint8Array(firstBlock + blocks.length * length);
  bytes.set(packed);
  const written = new DataView(bytes.buffer);
  written.setUint32(4, at, littleEndian);
  written.setUint32(next, 0, littleEndian);

  let end = packed.length;
  function put(tag: number, values: number[]): void {
    const place = byTag.get(tag)?.place;
    if (place === undefined) return; // then it holds what is put here
    written.setUint16(place + 2, LONG, littleEndian);
    written.setUint32(place + 4, values.length, littleEndian);
    const isInside = values.length === 1;
    if (!isInside) written.setUint32(place + 8, end, littleEndian);
    values.forEach((value, index) => written.setUint32((isInside ? place + 8 : end) + 4 * index, value, littleEndian));
    if (!isInside) end += 4 * values.length;
  }
  const { offsets, lengths } = byTag.has(TILES.offsets) ? TILES : STRIPS;
  put(TAG.packing, [1]);
  put(TAG.predictor, [1]);
  put(TAG.planes, [1]);
  put(
    lengths,
    blocks.map(() => length),
  );
  put(
    offsets,
    blocks.map((_, index) => firstBlock + index * length),
  );
  blocks.forEach((block, index) => bytes.set(block, firstBlock + index * length));
  return bytes;
}
