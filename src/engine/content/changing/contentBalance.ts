// How a page's content nests its saves and text objects, for those who put it between a save and a restore of their own.
import type { PDFObject } from 'mupdf';
import { attempt } from '../../../mupdf/attempt';
import { joinBytes } from '../../../shared/joinBytes';
import { streamBytes } from '../../base/pdfObjects';
import { LINE_FEED } from '../syntax/byteClasses';
import { contentRefs } from '../contentStreams';
import { guessEI } from '../syntax/inlineImage';
import { PageBudget } from '../PageBudget';
import { parseContent, type ContentOperation, type ParsedContent } from '../syntax/parseContent';

export interface ContentBalance {
  /** How many more restores than saves the content has made at its worst point. */
  guards: number;
  /** Saves less restores at its end. */
  depth: number;
  /** A text object is open at its end. */
  inText: boolean;
  /** Only for content that breaks off inside a value, which would swallow whatever follows. */
  missingEnds?: string;
}

/** For content that cannot be read: room for a few stray restores. */
const UNKNOWN: ContentBalance = { guards: 4, depth: 0, inText: false };

export function contentBalance(page: PDFObject): ContentBalance {
  return balanceOf(contentRefs(page));
}

/** The streams are read as one. Entries that are no streams are passed over. */
export function balanceOf(streams: PDFObject[]): ContentBalance {
  const parsed = attempt(() => parseStreams(streams));
  if (!parsed) return UNKNOWN;
  const { operations, missingEnds } = parsed;
  return { ...balanceOfOperations(operations), ...(missingEnds && { missingEnds }) };
}

export function balanceOfOperations(operations: readonly ContentOperation[]): ContentBalance {
  const balance = { guards: 0, depth: 0, inText: false };
  for (const { operator } of operations) {
    if (operator === 'q') balance.depth++;
    else if (operator === 'Q') balance.guards = Math.max(balance.guards, -(--balance.depth));
    else if (operator === 'BT' || operator === 'ET') balance.inText = operator === 'BT';
  }
  return balance;
}

/** What goes before and behind the content, so that it neither undoes the state around it nor leaves any of its own. */
export function wrappingFor({ guards, depth, inText, missingEnds }: ContentBalance): { open: string; close: string } {
  // "n" draws nothing, and takes the broken value as its operand.
  const endings = (missingEnds ? `${missingEnds} n\n` : '') + (inText ? 'ET\n' : '');
  return { open: 'q\n'.repeat(1 + guards), close: endings + 'Q\n'.repeat(1 + guards + depth) };
}

function parseStreams(streams: PDFObject[]) {
  const budget = new PageBudget();
  const pieces = streams
    .filter(stream => stream.isStream())
    .flatMap(stream => [streamBytes(stream, length => budget.spend('bytes', length)), [LINE_FEED]]);
  return parsePastBrokenImages(joinBytes(pieces), budget);
}

/** An inline image whose end is in doubt takes the rest of the content as its data. Readers go on behind the next EI. */
function parsePastBrokenImages(bytes: Uint8Array, budget: PageBudget): Pick<ParsedContent, 'operations' | 'missingEnds'> {
  const parsed = parseContent(bytes, budget);
  const image = parsed.operations.at(-1)?.inlineImage;
  const end = image?.boundary === 'truncated' ? guessEI(image.data, 0, budget) : -1;
  if (!image || end < 0) return parsed;
  budget.spend('bytes', image.data.length);
  const rest = parsePastBrokenImages(image.data.subarray(end + 'EI'.length), budget);
  return { ...rest, operations: parsed.operations.concat(rest.operations) };
}
