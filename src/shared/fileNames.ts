// What a file name may hold, and which files the program opens. The window shows the same names that the main process writes.
//
//   safePdfName    the name of a PDF file that a tool makes, from a name or a title
//   safeStem       the same from a title whose slashes are no folders, and without its ending
//   exported files have any ending, and words that a refused sign stood between stay apart: `safeFileName` in
//   main/tool-files/exportNames.ts, and services/export/exportNames.ts for the patterns. Both ask `withoutRefused`.

/** Of the pictures that the program opens like documents. */
export const PICTURE_EXTENSIONS = ['png', 'jpg', 'jpeg', 'webp', 'tif', 'tiff'];
const PICTURE_ENDING = new RegExp(`\\.(${PICTURE_EXTENSIONS.join('|')})$`, 'i');

/** In UTF-8 bytes, with the extension and a number. */
export const MAX_FILE_NAME_BYTES = 200;
/** Kept free for the number that `numberedName` adds. */
const NUMBER_ROOM_BYTES = 8;
const MOST_TAIL_BYTES = 48;
const MARK = '…';

const INVISIBLE = /[\u202a-\u202e\u2066-\u2069\u00ad\u200b\u2060\ufeff]/g;
/** White space among the control characters is not refused: it becomes a blank. */
const REFUSED = /(?!\s)[\p{Control}\p{Surrogate}<>:"/\\|?*]/gu;
const DEVICE_NAME = /^(con|prn|aux|nul|conin\$|conout\$|clock\$|(com|lpt)[0-9¹²³])$/i;

/** Whether Windows would take the name for a device, whatever its ending. */
export const isDeviceName = (name: string) => DEVICE_NAME.test(name.split('.')[0]!.trim());
export const utf8Length = (text: string) => new TextEncoder().encode(text).length;
/** Some of these turn the reading round: "Bill<U+202E>fdp.desktop" looks like a PDF file. */
export const withoutInvisible = (text: string) => text.replace(INVISIBLE, '');
export const withoutTrailingDots = (text: string) => text.replace(/[. ]+$/, '');
export const withoutPdfEnding = (name: string) => name.replace(/\.pdf$/i, '');
/** A document that was made from a picture still has the picture's name. */
export const pdfNameOf = (name: string) => name.replace(PICTURE_ENDING, '.pdf');
const withoutLeadingDots = (text: string) => text.replace(/^[. ]+/, '');
const graphemesOf = (text: string) => Array.from(new Intl.Segmenter().segment(text), ({ segment }) => segment);

/** What follows the last slash or backslash. */
export const lastPathPart = (path: string) => path.replace(/^.*[/\\]/s, '');

/** The text without what no file system takes, each white space as one blank. `instead` keeps words apart. */
export function withoutRefused(text: string, instead: '' | ' ' = ''): string {
  return withoutInvisible(text).replace(REFUSED, instead).replace(/\s+/g, ' ');
}

/** The text without what a file name cannot hold, and without `extension` at its end. May be empty. */
function cleanFileStem(input: string, extension?: string): string {
  let stem = withoutTrailingDots(withoutRefused(input.normalize('NFC')));
  if (extension && stem.toLowerCase().endsWith(extension.toLowerCase())) stem = stem.slice(0, -extension.length);
  stem = withoutLeadingDots(withoutTrailingDots(stem));
  return isDeviceName(stem) ? `_${stem}` : stem;
}

/** The leading characters that fit into `budget` bytes together. */
function leadingWithin(characters: string[], budget: number): string[] {
  let used = 0;
  const tooMany = characters.findIndex(character => (used += utf8Length(character)) > budget);
  return tooMany < 0 ? characters : characters.slice(0, tooMany);
}

/** The start of the text, cut between two characters as a reader sees them. */
export function cutToBytes(text: string, budget: number): string {
  return leadingWithin(graphemesOf(text), budget).join('');
}

/** Leaves out the middle of a text that is too long: its end often tells the files of a series apart. */
export function shortenToBytes(text: string, budget: number): string {
  if (utf8Length(text) <= budget) return text;
  const room = budget - utf8Length(MARK);
  const tailBudget = Math.min(MOST_TAIL_BYTES, Math.floor(room / 3));
  const tail = leadingWithin(graphemesOf(text).reverse(), tailBudget).reverse().join('');
  const head = cutToBytes(text.slice(0, text.length - tail.length), room - utf8Length(tail));
  const shortened = withoutTrailingDots(head) + MARK + withoutLeadingDots(tail);
  return shortened === MARK ? '' : shortened;
}

/** Shortens a stem so that the whole name, numbered, takes at most `budget` bytes. */
function fitFileStem(stem: string, budget = MAX_FILE_NAME_BYTES, extension = '.pdf'): string {
  return shortenToBytes(stem, budget - utf8Length(extension) - NUMBER_ROOM_BYTES);
}

/** A stem made of a title, whose slashes are no folders. */
export function safeStem(input: string, fallback: string): string {
  return fitFileStem(cleanFileStem(input)) || fallback;
}

/** A name that ends in ".pdf" and can lead to no other folder. */
export function safePdfName(name: string, budget = MAX_FILE_NAME_BYTES): string {
  return `${fitFileStem(cleanFileStem(lastPathPart(name), '.pdf'), budget) || 'Document'}.pdf`;
}

/** "Report.pdf" with 2 is "Report (2).pdf". */
export function numberedName(name: string, number: number): string {
  return name.replace(/(\.[^.]*)?$/, extension => ` (${number})${extension}`);
}

/** The name itself, then its numbered forms from 2 to `highest`. */
export function* nameAndNumberedForms(name: string, highest = Infinity): Generator<string> {
  yield name;
  for (let number = 2; number <= highest; number++) yield numberedName(name, number);
}

/** The name itself, or its first numbered form that isn't taken. */
export function firstFreeName(wanted: string, isTaken: (name: string) => boolean): string {
  for (const name of nameAndNumberedForms(wanted)) if (!isTaken(name)) return name;
  return wanted;
}

/** Safe names of which no two are the same, whatever their letter case. */
export function batchNames(names: string[], budget = MAX_FILE_NAME_BYTES): string[] {
  const taken = new Set<string>();
  return names.map(requested => {
    const safe = safePdfName(requested, budget);
    const name = firstFreeName(safe, name => taken.has(name.toLowerCase()));
    taken.add(name.toLowerCase());
    return name;
  });
}
