// Unpacks the pictures of a TIFF file whose colours MuPDF would get wrong: those that store the differences between neighbours,
// of 16 bits each or in tiles.
import { destroyAfter } from '../../mupdf/destroyAfter';
import { mupdf } from '../../mupdf/library';
import { LONG, type TiffDirectory, type TiffFile } from './TiffFile';

const TAG = {
  ...{ width: 256, height: 257, bits: 258, packing: 259, bitOrder: 266, samples: 277, planes: 284, predictor: 317 },
  ...{ tileWidth: 322, tileHeight: 323, rowsPerStrip: 278 },
};
const STRIPS = { offsets: 273, lengths: 279 };
const TILES = { offsets: 324, lengths: 325 };
const DIFFERENCES = 2;
const SEPARATE_PLANES = 2;
/** PDF has the same packings under these names. */
const FILTERS: Record<number, string> = { 5: 'LZWDecode', 8: 'FlateDecode', 32946: 'FlateDecode' };

/** A file of this picture alone, not packed. Nothing when MuPDF reads it rightly as it is. */
export function plainTiff(file: TiffFile, directory: TiffDirectory): Uint8Array | undefined {
  const number = (tag: number, otherwise = 0) => file.numbers(directory, tag)[0] ?? otherwise;
  const bits = number(TAG.bits, 1);
  const inTiles = directory.byTag.has(TILES.offsets);
  const filter = FILTERS[number(TAG.packing)];
  const isMisread = number(TAG.predictor) === DIFFERENCES && (bits === 16 || (bits === 8 && inTiles));
  if (!isMisread || !filter || number(TAG.bitOrder, 1) !== 1) return undefined;

  const height = number(TAG.height);
  const columns = number(inTiles ? TAG.tileWidth : TAG.width);
  const rows = inTiles ? number(TAG.tileHeight) : Math.min(number(TAG.rowsPerStrip, height), height);
  const samples = number(TAG.planes) === SEPARATE_PLANES ? 1 : number(TAG.samples, 1);
  const rowLength = (columns * samples * bits) / 8;

  const { offsets, lengths } = inTiles ? TILES : STRIPS;
  const packedLengths = file.numbers(directory, lengths);
  const blocks = file.numbers(directory, offsets).map((offset, index) => {
    const packed = file.bytes.subarray(offset, offset + packedLengths[index]!);
    const block = new Uint8Array(rowLength * rows);
    block.set(unpack(packed, filter).subarray(0, block.length));
    for (let at = 0; at < block.length; at += rowLength)
      addUp(new DataView(block.buffer, at, rowLength), samples, bits, file.littleEndian);
    return block;
  });
  return withPlainBlocks(file, directory, blocks);
}

function unpack(packed: Uint8Array, Filter: string): Uint8Array {
  return destroyAfter(new mupdf.PDFDocument(), scratch =>
    destroyAfter(scratch.addRawStream(packed, { Filter }).readStream(), unpacked => unpacked.asUint8Array().slice()),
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
    const { place } = byTag.get(tag)!;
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
