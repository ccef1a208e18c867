// How a page's content nests its saves and text objects, for those who put it between a save and a restore of their own.
import type { PDFObject } from 'mupdf';
import { attempt } from '../../../mupdf/attempt';
import { contentRefs, parseStreams, type JoinedContent } from '../contentStreams';
import { PageBudget } from '../PageBudget';
import { guessEI } from '../syntax/inlineImage';
import { parseContent, type ContentOperation, type ParsedContent } from '../syntax/parseContent';

export interface ContentBalance {
  /** How many more restores than saves the content has made at its worst point. */
  guards: number;
  /** Saves less restores at its end. */
  depth: number;
  /** A text object is open at its end. */
  inText: boolean;
  /** Sections of marked content that are open at its end. One of a hidden layer would hide whatever follows. */
  openMarks: number;
}

/** For content that cannot be read: room for a few stray restores. */
const UNKNOWN: ContentBalance = { guards: 4, depth: 0, inText: false, openMarks: 0 };

export function contentBalance(page: PDFObject): ContentBalance {
  return balanceOf(contentRefs(page));
}

export function balanceOf(streams: PDFObject[]): ContentBalance {
  return surveyContent(streams).balance;
}

/** The streams are read as one. Entries that are no streams are passed over. */
export function surveyContent(streams: PDFObject[]): { balance: ContentBalance; content?: JoinedContent } {
  const survey = attempt(() => {
    const budget = new PageBudget();
    const readable = streams.filter(stream => stream.isStream());
    const content = parseStreams(readable, budget);
    return { balance: balanceOfOperations(pastBrokenImages(content.parsed, budget)), content };
  });
  return survey ?? { balance: UNKNOWN };
}

export function balanceOfOperations(operations: readonly ContentOperation[]): ContentBalance {
  const balance = { guards: 0, depth: 0, inText: false, openMarks: 0 };
  for (const { operator } of operations) {
    if (operator === 'q') balance.depth++;
    else if (operator === 'Q') balance.guards = Math.max(balance.guards, -(--balance.depth));
    else if (operator === 'BT' || operator === 'ET') balance.inText = operator === 'BT';
    else if (operator === 'BMC' || operator === 'BDC') balance.openMarks++;
    else if (operator === 'EMC') balance.openMarks = Math.max(0, balance.openMarks - 1);
  }
  return balance;
}

/** What goes before and behind the content, so that it neither undoes the state around it nor leaves any of its own. */
export function wrappingFor({ guards, depth, inText, openMarks }: ContentBalance): { open: string; close: string } {
  const endings = (inText ? 'ET\n' : '') + 'EMC\n'.repeat(openMarks);
  return { open: 'q\n'.repeat(1 + guards), close: endings + 'Q\n'.repeat(1 + guards + depth) };
}

/** An inline image whose end is in doubt takes the rest of the content as its data. Readers go on behind the next EI. */
function pastBrokenImages({ operations }: ParsedContent, budget: PageBudget): ContentOperation[] {
  const image = operations.at(-1)?.inlineImage;
  const end = image?.boundary === 'truncated' ? guessEI(image.data, 0, budget) : -1;
  if (!image || end < 0) return operations;
  budget.spend('bytes', image.data.length);
  return operations.concat(pastBrokenImages(parseContent(image.data.subarray(end + 'EI'.length), budget), budget));
}
