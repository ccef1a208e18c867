// Cuts paragraphs that hold more than one: at blank lines, after short lines and at hard breaks.
import type { Span, WordLine, WordParagraph } from '../../../../shared/word/pageLayout';
import { width } from '../../measures/boxes';
import { neighbours } from '../../measures/groups';
import { largest, smallest } from '../../measures/numbers';
import { CJK, ENDS_IN_HYPHEN, FIGURES, hasInk, lineText, wordCount } from '../../measures/texts';
import type { NextId } from '../../scan/primitives';
import {
  beginsSentence,
  cutParagraph,
  emsToSpare,
  endOf,
  endsSentence,
  farAligned,
  isPlainText,
  lineAlign,
  startAligned,
  startOf,
  withOwnLeading,
} from './lineMeasures';

const MOST_ADDRESS_WORDS = 5;
const MOST_CONTACT_WORDS = 7;
/** A telephone number or a mail address. */
const ENDS_IN_CONTACT = /(\d[\d ()/-]{6,}|\S@\S+\.\p{L}+)$/u;
/** In steps between the lines of one paragraph. */
const WIDEST_STEP = 1.25;
/** A postcode before its town, or behind it. */
const TOWN = /^(\p{Lu}{1,2}-)?\d{4,6} \p{Lu}|\p{Lu}{2} \d{5}$/u;
const BEGINS_WITH_TICK_BOX = /^\s*[☐☑☒]/;

/**
 * Word processors draw a space on each empty line. The distance to the next paragraph stands for those. Each tick box
 * begins a paragraph as well, in which later lines stand under the text.
 */
export function splitAtBlankLines(paragraph: WordParagraph, nextId: NextId): WordParagraph[] {
  const isInked = (line: WordLine) => line.runs.some(hasInk);
  const isCutBefore = (line: WordLine, above: WordLine) =>
    isInked(line) !== isInked(above) ||
    BEGINS_WITH_TICK_BOX.test(lineText(line)) ||
    (BEGINS_WITH_TICK_BOX.test(lineText(above)) && line.bbox[0] < above.bbox[0] + 2);
  const parts = cutParagraph(paragraph, isCutBefore, nextId);
  return parts.filter(({ lines }) => lines.some(isInked));
}

export function splitAtShortLines(paragraph: WordParagraph, nextId: NextId): WordParagraph[] {
  const { lines, rtl, align, size, bbox } = paragraph;
  if (lines.length < 3 || !isPlainText(paragraph) || (align !== 'justified' && align !== startAligned(rtl))) return [paragraph];
  const edge = largest(lines.map(line => endOf(line, rtl)));

  function endsShort(line: WordLine): boolean {
    const shortfall = edge - endOf(line, rtl);
    if (align === 'justified') return shortfall > Math.max(3 * size, 0.1 * width(bbox));
    return shortfall > 0.4 * width(bbox) && /[.!?:؟。"'”’)»]$/.test(lineText(line).trim());
  }
  return cutParagraph(paragraph, (line, above) => endsShort(above) && beginsSentence(line), nextId);
}

/** Paragraphs whose last line happens to be full are parted by their distance alone. */
export function splitAtWideSteps(paragraph: WordParagraph, nextId: NextId): WordParagraph[] {
  const steps = neighbours(paragraph.lines).map(([above, line]) => line.baseline - above.baseline);
  if (steps.length < 2 || !isPlainText(paragraph)) return [paragraph];
  const widest = Math.max(smallest(steps), 0.9 * paragraph.size) * WIDEST_STEP;
  const isCutBefore = (line: WordLine, above: WordLine) =>
    line.baseline - above.baseline > widest && endsSentence(above) && beginsSentence(line);
  return cutParagraph(paragraph, isCutBefore, nextId).map(withOwnLeading);
}

/** Cuts after a line on which the next word would have fitted easily. `area` is the paragraph's column or cell. */
export function splitAtHardBreaks(source: WordParagraph, [x0, x1]: Span, nextId: NextId): WordParagraph[] {
  if (source.field) return cutParagraph(source, () => true, nextId);
  if (source.lines.length < 2 || !isPlainText(source)) return [source];
  const paragraph = { ...source, align: lineAlign(source) };
  const { align, rtl } = paragraph;
  if (align === 'centre') return splitCentred(paragraph, nextId);

  const [areaStart, areaEnd] = rtl ? [-x1, -x0] : [x0, x1];
  if (holdsContacts(paragraph)) return cutParagraph(paragraph, () => true, nextId);
  const isAddress = align !== 'justified' && readsLikeAddress(paragraph);
  const boundary = isAddress ? areaEnd : boundaryOf(paragraph, areaEnd);
  function roomOn(line: WordLine): number {
    if (align === farAligned(rtl)) return startOf(line, rtl) - areaStart;
    return ENDS_IN_HYPHEN.test(lineText(line).trimEnd()) ? 0 : boundary - endOf(line, rtl);
  }
  return cutParagraph(paragraph, (line, above) => (emsToSpare(roomOn(above), above, line) ?? 0) > (isAddress ? 0 : 2), nextId);
}

/** A few words in each line, and none that goes on in small letters. Such lines end near one edge only by chance. */
function readsLikeAddress(paragraph: WordParagraph, mostWords = MOST_ADDRESS_WORDS): boolean {
  const texts = paragraph.lines.map(line => lineText(line).trim());
  const isShort = (text: string) => wordCount(text) <= mostWords && !CJK.test(text);
  return texts.every(isShort) && !texts.slice(1).some(text => /^\p{Ll}+(?![\p{Ll}.@:])/u.test(text));
}

/** Ways to reach someone, and the lines of an address, stand each by itself, also where these happen to be equally long. */
function holdsContacts(paragraph: WordParagraph): boolean {
  const texts = paragraph.lines.map(line => lineText(line).trim());
  const contacts = texts.filter(text => ENDS_IN_CONTACT.test(text));
  if (texts.slice(1).some(text => TOWN.test(text)) && readsLikeAddress(paragraph)) return true;
  return contacts.length >= 2 && readsLikeAddress(paragraph, MOST_CONTACT_WORDS);
}

/** Centred lines do not show their room, but it is at least that of the longest. */
function splitCentred(paragraph: WordParagraph, nextId: NextId): WordParagraph[] {
  const roomOn = (line: WordLine) => width(paragraph.bbox) - width(line.bbox);
  return cutParagraph(paragraph, (line, above) => (emsToSpare(roomOn(above), above, line) ?? 0) > 1, nextId);
}

/** Figures below each other in a cell are a column, and no text that flows. */
export function splitFigures(paragraph: WordParagraph, nextId: NextId): WordParagraph[] {
  const isColumn = isPlainText(paragraph) && paragraph.lines.every(line => FIGURES.test(lineText(line)));
  return isColumn ? cutParagraph({ ...paragraph, align: lineAlign(paragraph) }, () => true, nextId) : [paragraph];
}

/** Lines that end steadily near one edge were wrapped there, however wide their area is, unless each is a sentence. */
function boundaryOf({ lines, rtl, bbox }: WordParagraph, areaEnd: number): number {
  const ends = lines.map(line => endOf(line, rtl));
  const ownEdge = largest(ends);
  if (neighbours(lines).every(([line, next]) => endsSentence(line) && beginsSentence(next))) return Math.max(ownEdge, areaEnd);
  const nearEdge = ends.slice(0, -1).filter(end => ownEdge - end <= Math.max(1, 0.15 * width(bbox)));
  return nearEdge.length >= 2 ? ownEdge : Math.max(ownEdge, areaEnd);
}
