// Reads the faces of a TrueType or OpenType file, touching no more of it than is asked for.
import { open, type FileHandle } from 'node:fs/promises';
import { LARGEST_FONT } from '../../shared/limits';
import { buildFont, HEADER_BYTES, RECORD_BYTES, type FontTable } from '../../shared/text/buildFont';

export interface FaceName {
  family: string;
  style: string;
}

const MAX_FONT_BYTES = 64 * 2 ** 20;
const MOST_FACES = 512;
const MOST_TABLES = 512;
const SFNT_TAGS = ['\x00\x01\x00\x00', 'OTTO', 'true'];
const COLLECTION_TAG = 'ttcf';

/** The names of all faces, in the file's order. Fails where PDF text can't be set in one of them. */
export function faceNames(path: string): Promise<FaceName[]> {
  return withFile(path, async file => {
    const names: FaceName[] = [];
    for (const offset of (await faceOffsets(file)).offsets) names.push(await nameOf(await readFace(file, offset, true)));
    return names;
  });
}

/** One face as a font of its own. */
export function faceBytes(path: string, index: number): Promise<Buffer> {
  return withFile(path, async file => {
    const { offsets, isCollection } = await faceOffsets(file);
    const offset = offsets[index];
    if (offset === undefined) throw new Error('Font is no longer available.');
    if (isCollection) return readFace(file, offset);
    const { size } = await file.stat();
    checkSize(size);
    return readAt(file, 0, size);
  });
}

async function withFile<T>(path: string, work: (file: FileHandle) => Promise<T>): Promise<T> {
  const file = await open(path, 'r');
  try {
    return await work(file);
  } finally {
    await file.close();
  }
}

async function nameOf(face: Buffer): Promise<FaceName> {
  const font = (await import('fontkit')).create(face);
  if ('fonts' in font) throw new Error('Font collection inside a collection.');
  return { family: font.familyName || font.postscriptName || 'Unknown', style: font.subfamilyName || 'Regular' };
}

async function faceOffsets(file: FileHandle): Promise<{ offsets: number[]; isCollection: boolean }> {
  const header = await readAt(file, 0, HEADER_BYTES);
  if (tagAt(header, 0) !== COLLECTION_TAG) {
    versionOf(header);
    return { offsets: [0], isCollection: false };
  }
  const count = header.readUInt32BE(8);
  if (count < 1 || count > MOST_FACES) throw new Error('Font collection is damaged.');
  const list = await readAt(file, HEADER_BYTES, 4 * count);
  return { offsets: Array.from({ length: count }, (_, index) => list.readUInt32BE(4 * index)), isCollection: true };
}

/** The face whose header lies at `offset`, rebuilt with all its tables, or to tell its name. */
async function readFace(file: FileHandle, offset: number, forName = false): Promise<Buffer> {
  const header = await readAt(file, offset, HEADER_BYTES);
  const version = versionOf(header);
  const count = header.readUInt16BE(4);
  if (count < 1 || count > MOST_TABLES) throw new Error('Font is damaged.');
  const records = await readAt(file, offset + HEADER_BYTES, RECORD_BYTES * count);

  const tables: FontTable[] = [];
  let total = 0;
  for (let record = 0; record < records.length; record += RECORD_BYTES) {
    const tag = tagAt(records, record);
    // Most readers draw no letters, or others, from a PDF file with such outlines.
    if (forName && tag === 'CFF2') throw new Error('Not a font for PDF text.');
    const length = records.readUInt32BE(record + 12);
    total += length;
    checkSize(total, forName ? LARGEST_FONT : undefined);
    if (!forName || tag === 'name') tables.push({ tag, data: await readAt(file, records.readUInt32BE(record + 8), length) });
  }
  return Buffer.from(buildFont(version, tables).buffer);
}

const tagAt = (bytes: Buffer, at: number) => bytes.toString('latin1', at, at + 4);

function versionOf(header: Buffer): string {
  const version = tagAt(header, 0);
  if (!SFNT_TAGS.includes(version)) throw new Error('Not a TrueType or OpenType font.');
  return version;
}

function checkSize(bytes: number, most = MAX_FONT_BYTES): void {
  if (bytes > most) throw new Error('Font file is too large.');
}

async function readAt(file: FileHandle, position: number, length: number): Promise<Buffer> {
  const bytes = Buffer.alloc(length);
  for (let filled = 0; filled < length;) {
    const { bytesRead } = await file.read(bytes, filled, length - filled, position + filled);
    if (!bytesRead) throw new Error('Font file ends too early.');
    filled += bytesRead;
  }
  return bytes;
}
