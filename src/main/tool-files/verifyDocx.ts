// The read-back check of a Word file: its ZIP directory is whole and names the two entries that every such file has.

const NEEDED_ENTRIES = ['[Content_Types].xml', 'word/document.xml'];

/**
 * The signatures are written as little-endian numbers, as `readUInt32LE` gives them: the bytes
 * `PK\x03\x04` read as 0x04034b50.
 */
const LOCAL_HEADER = 0x04034b50;
const DIRECTORY_HEADER = 0x02014b50;
const END_RECORD = 0x06054b50;
const DIRECTORY_HEADER_BYTES = 46;
const END_RECORD_BYTES = 22;
/**
 * The comment's length is a 16-bit field, which bounds the search for the end record.
 */
const LONGEST_COMMENT_BYTES = 65_535;

/**
 * Reports a bad file by throwing. The reason goes along as `cause`, also when a read outside the
 * buffer fails.
 */
export function verifyDocx(bytes: Buffer): void {
  try {
    const names = zipNames(bytes);
    const missing = NEEDED_ENTRIES.find(name => !names.includes(name));
    if (missing) throw new Error(`${missing} is missing`);
  } catch (error) {
    throw new Error('The Word file could not be written.', { cause: error });
  }
}

function zipNames(zip: Buffer): string[] {
  if (zip.length < END_RECORD_BYTES || zip.readUInt32LE(0) !== LOCAL_HEADER) throw new Error('not a zip archive');
  const end = findEndRecord(zip);
  const count = zip.readUInt16LE(end + 10);
  const names: string[] = [];
  let header = zip.readUInt32LE(end + 16);
  while (names.length < count) {
    const name = header + DIRECTORY_HEADER_BYTES;
    // The position is tested first, so a wild offset from the file is reported as damage before
    // anything is read there.
    if (name > end || zip.readUInt32LE(header) !== DIRECTORY_HEADER) throw new Error('the archive is damaged');
    const nameEnd = name + zip.readUInt16LE(header + 28);
    const extraAndComment = zip.readUInt16LE(header + 30) + zip.readUInt16LE(header + 32);
    names.push(zip.toString('utf8', name, nameEnd));
    // With a header at 4, a name of 19 bytes and a comment of 4, the name runs from 50 to 69 and
    // the next header is at 73.
    header = nameEnd + extraAndComment;
  }
  return names;
}

/** Only the archive's comment may follow it. */
function findEndRecord(zip: Buffer): number {
  const last = zip.length - END_RECORD_BYTES;
  // Searches backwards from the last place where a whole record fits, and never before the start
  // of a short file.
  for (let at = last; at >= Math.max(0, last - LONGEST_COMMENT_BYTES); at--) {
    if (zip.readUInt32LE(at) === END_RECORD) return at;
  }
  throw new Error('the archive is cut short');
}
