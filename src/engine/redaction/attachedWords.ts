// Looks for redacted words in attached files that can be read, such as the data of an electronic invoice.
import type { PDFDocument, PDFObject } from 'mupdf';
import { attempt } from '../../mupdf/attempt';
import { destroyAfter } from '../../mupdf/destroyAfter';
import { openPdf } from '../../mupdf/saving/wholeFiles';
import { withoutInvisible } from '../../shared/fileNames';
import type { AttachedWords } from '../../shared/operations/redact';
import { UNNAMED } from '../attachments/embeddedFiles';
import { fileSize } from '../attachments/fileSize';
import { embeddedStream, fileName } from '../attachments/fileSpec';
import { dictionariesWith } from '../base/dictionaries';
import { latinText } from '../base/latinText';
import { streamBytes } from '../base/pdfObjects';
import { WITH_UNSEEN_TEXT } from './allLetters';
import { lastNamesIn, withoutInitials } from './lastNames';
import { inWords, namesAmong } from './namesAnyOf';

/** Larger ones would take too long. */
const [MOST_BYTES, MOST_PAGES] = [2 ** 24, 200];
/** Of a number, and of one with the words around it. */
const [FEWEST_DIGITS, MOST_SIGNS] = [4, 60];

type FileKind = 'text' | 'pdf';

/** Every attached file of this kind that holds some of the words, with those. Of the others nobody knows: they may be packed, or hold pictures. */
export function attachedWords(pdf: PDFDocument, covered: string[], kind: FileKind): AttachedWords[] {
  const phrases = [...new Map(covered.map(name => [name.toLowerCase(), name])).values()];
  const sought = [...phrases.map(asPhrase), ...lastNamesIn(covered).map(asLastName)];
  return dictionariesWith(pdf, 'EF').flatMap(spec => {
    const text = attempt(() => readText(spec, kind));
    const read = text && { text, words: inWords(text), apart: inWords(withoutInitials(text)) };
    const found = read ? sought.filter(({ isIn }) => isIn(read)).map(({ name }) => name) : [];
    const names = found.filter(name => !found.some(other => other.length > name.length && other.includes(name)));
    return names.length ? { file: withoutInvisible(fileName(spec, '')) || UNNAMED, names } : [];
  });
}

interface ReadText {
  text: string;
  words: string;
  /** The same words, without the initials that are glued to some. */
  apart: string;
}

interface Sought {
  name: string;
  isIn(read: ReadText): boolean;
}

function asPhrase(name: string): Sought {
  const isNamed = namesAmong([name], { endings: true });
  const number = numberPattern(name);
  return { name, isIn: ({ text, words }) => isNamed(words) || number?.test(text) === true };
}

function asLastName(name: string): Sought {
  const isNamed = namesAmong([name]);
  return { name, isIn: ({ words, apart }) => isNamed(words) || isNamed(apart) };
}

/** Data has no blanks in account numbers, and other signs in amounts: "DE02 1203" is "DE021203" there, and "1.250,00" is "1250.00". */
function numberPattern(phrase: string): RegExp | undefined {
  const signs = phrase.replace(/[.,]00?$/, '').match(/[\p{L}\p{N}]/gu) ?? [];
  if (signs.length > MOST_SIGNS || signs.filter(sign => /\d/.test(sign)).length < FEWEST_DIGITS) return undefined;
  return new RegExp(`(?<![\\p{L}\\p{N}])${signs.join("[ .,/()\u00a0\u202f’'-]{0,2}")}(?:[.,]0+)?(?![\\p{L}\\p{N}])`, 'iu');
}

/** Nothing for a file of another kind. */
function readText(spec: PDFObject, kind: FileKind): string | undefined {
  const stream = embeddedStream(spec);
  if (!stream || fileSize(stream, new Map()) > MOST_BYTES) return undefined;
  const bytes = streamBytes(stream);
  const isPdf = latinText(bytes.subarray(0, 1024)).includes('%PDF-');
  if (isPdf !== (kind === 'pdf')) return undefined;
  return isPdf ? textOfPdf(bytes) : plainText(bytes);
}

function textOfPdf(bytes: Uint8Array): string | undefined {
  return destroyAfter(openPdf(bytes), document => {
    const pdf = document.asPDF();
    if (!pdf || pdf.needsPassword()) return undefined;
    const indexes = Array.from({ length: Math.min(MOST_PAGES, pdf.countPages()) }, (_, index) => index);
    const read = (index: number) =>
      destroyAfter(pdf.loadPage(index), page => destroyAfter(page.toStructuredText(WITH_UNSEEN_TEXT), text => text.asText()));
    return indexes.map(index => attempt(() => read(index)) ?? '').join('\n');
  });
}

function plainText(bytes: Uint8Array): string | undefined {
  const start = latinText(bytes.subarray(0, 1024));
  const mark = start.startsWith('\xff\xfe') ? 'utf-16le' : start.startsWith('\xfe\xff') ? 'utf-16be' : undefined;
  if (!mark && start.includes('\0')) return undefined;
  const stated = /^[^>]*\bencoding=["']([\w-]+)/.exec(start)?.[1];
  const decoded = [mark, 'utf-8', stated, 'windows-1252'].map(
    name => name && attempt(() => new TextDecoder(name, { fatal: true }).decode(bytes)),
  );
  return withoutMarkup(decoded.find(text => text !== undefined) ?? '');
}

const SIGNS: Record<string, string> = { amp: '&', lt: '<', gt: '>', quot: '"', apos: "'" };

/** Of a tag, what its attributes say stays. Line breaks keep apart what stood in different places. */
function withoutMarkup(text: string): string {
  const code = (digits: string, base: number) => attempt(() => String.fromCodePoint(parseInt(digits, base))) ?? ' ';
  return text
    .replace(/<[^<>!][^<>]*>/g, tag => `\n\n\n${(tag.match(/"[^"]*"|'[^']*'/g) ?? []).join('\n\n\n')}\n\n\n`)
    .replace(/&#x([\da-f]+);/gi, (_, digits: string) => code(digits, 16))
    .replace(/&#(\d+);/g, (_, digits: string) => code(digits, 10))
    .replace(/&(amp|lt|gt|quot|apos);/g, (_, name: string) => SIGNS[name]!)
    .replace(/\\u([\da-f]{4})/gi, (_, digits: string) => code(digits, 16));
}
