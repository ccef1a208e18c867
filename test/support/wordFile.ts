// Converts a document to Word as the dialog does, and reads the file back without the builder that wrote it.
import { inflateRawSync } from 'node:zlib';
import type { DocumentInfo } from '../../src/shared/documents';
import type { EngineCaller } from './engineCaller';

const END_RECORD_BYTES = 22;
const DIRECTORY_HEADER_BYTES = 46;
const LOCAL_HEADER_BYTES = 30;
const ENTITIES: Record<string, string> = { amp: '&', lt: '<', gt: '>', quot: '"', apos: "'" };
const FORBIDDEN = /[\0-\x08\x0b\x0c\x0e-\x1f\ufffe\uffff]|&(?!(amp|lt|gt|quot|apos|#x?[\da-f]+);)|="(NaN|-?Infinity|undefined)"/i;

export async function convertToWord(
  call: EngineCaller['call'],
  { docId, pages }: Pick<DocumentInfo, 'docId' | 'pages'>,
  title = 'Test',
) {
  const layouts = [];
  for (const { id } of pages) layouts.push(await call('word.page', { docId, pageId: id }));
  return { layouts, ...(await call('word.build', { docId, pages: layouts, title })) };
}

/** The files in the package, by name. Fails when one of its XML parts is not well formed. */
export function unpackWordFile(bytes: ArrayBuffer): Map<string, Buffer> {
  const zip = Buffer.from(bytes);
  const end = zip.length - END_RECORD_BYTES;
  const parts = new Map<string, Buffer>();
  for (let header = zip.readUInt32LE(end + 16); header < end;) {
    const [nameLength = 0, ...otherLengths] = [28, 30, 32].map(offset => zip.readUInt16LE(header + offset));
    const name = zip.toString('utf8', header + DIRECTORY_HEADER_BYTES, header + DIRECTORY_HEADER_BYTES + nameLength);
    const local = zip.readUInt32LE(header + 42);
    const start = local + LOCAL_HEADER_BYTES + zip.readUInt16LE(local + 26) + zip.readUInt16LE(local + 28);
    const stored = zip.subarray(start, start + zip.readUInt32LE(header + 20));
    parts.set(name, zip.readUInt16LE(header + 10) ? inflateRawSync(stored) : stored);
    if (/\.(xml|rels)$/.test(name)) assertWellFormed(name, parts.get(name)!.toString());
    header += otherLengths.reduce((sum, length) => sum + length, DIRECTORY_HEADER_BYTES + nameLength);
  }
  return parts;
}

function assertWellFormed(name: string, xml: string): void {
  const forbidden = FORBIDDEN.exec(xml);
  if (forbidden)
    throw new Error(`${name} holds ${JSON.stringify(xml.slice(Math.max(0, forbidden.index - 30), forbidden.index + 30))}`);
  const open: string[] = [];
  for (const [, closing, tag, empty] of xml.matchAll(/<(\/?)([\w:.-]+)[^<>]*?(\/?)>/g)) {
    if (closing && open.pop() !== tag) throw new Error(`${name} closes ${tag} out of turn`);
    if (!closing && !empty) open.push(tag!);
  }
  if (open.length) throw new Error(`${name} leaves ${open.at(-1)} open`);
}

/** The paragraphs of one XML part that hold text. */
export function wordParagraphs(part: Buffer | string = ''): { text: string; xml: string }[] {
  const paragraphs = (part.toString().match(/<w:p>.*?<\/w:p>/gs) ?? []).map(xml => {
    const pieces = [...xml.matchAll(/<w:t(?: [^>]*)?>(.*?)<\/w:t>|<w:tab\/>/gs)].map(([, text = '\t']) => text);
    return { xml, text: pieces.join('').replace(/&(\w+);/g, (entity, name: string) => ENTITIES[name] ?? entity) };
  });
  return paragraphs.filter(({ text }) => text);
}
