// Searches every page, and reports hits as they are found.
import { attempt } from '../../mupdf/attempt';
import { CANCELLED } from '../../shared/errorCodes';
import type { SearchArgs, SearchHit, SearchProgress, TextLine } from '../../shared/operations/core';
import type { Quad } from '../../shared/pageSpaces';
import type { EngineContext } from '../document/context';
import type { OperationRequest } from '../document/operations';
import { charsOfMatch, findOnPage, quadsOfEach, type PageChar } from './findOnPage';
import { findText } from './findText';
import { endOf, orderReadOn, readsOnElsewhere } from './readOn';
import { SHOWN_TEXT } from '../sight/shownText';
import { TEXT_ON_INK } from '../sight/textOnInk';
import { findOtherwise } from './spelledOtherwise';
import { foundTurned } from './turnedNumbers';

/** A page that is blocked or cannot be read is reported as skipped; it never fails the search. */
export async function searchDocument(context: EngineContext, args: SearchArgs, request: OperationRequest): Promise<SearchHit[]> {
  const { docId, query } = args;
  const { pdf } = context.get(docId);
  if (!query) return [];
  const report = (progress: SearchProgress) => request.progress(progress);
  const hits: SearchHit[] = [];
  const pages = pdf.countPages();
  const { from, to } = args.range ?? { from: 0, to: pages };

  for (let pageIndex = from; pageIndex < Math.min(to, pages); pageIndex++) {
    if (request.cancelled()) throw new Error(CANCELLED);
    const pageId = context.pageInfo(docId, pageIndex).id;
    const found = context.skipBlocked(docId, pageIndex)
      ? undefined
      : attempt(() => {
          const { lines, overlaid, breaksOff } = context.reading(docId, pageIndex, SHOWN_TEXT);
          const onInk = () => [...context.reading(docId, pageIndex, TEXT_ON_INK).lines, ...lines.slice(lines.length - overlaid)];
          return { breaksOff, ...searchLines(args.onInk ? onInk() : lines, args) };
        });
    if (!found) report({ type: 'searchSkipped', pageId, pageIndex });
    if (found?.breaksOff) report({ type: 'searchBroken', pageId, pageIndex });
    if (found?.otherwise.length) report({ type: 'searchOtherwise', pageId, pageIndex, words: found.otherwise });
    for (const quads of found?.hits ?? []) {
      const hit = { pageId, pageIndex, quads };
      hits.push(hit);
      report({ type: 'searchHit', hit });
    }
    report({ type: 'searchProgress', page: pageIndex + 1, pages });
    await request.yield();
  }
  return hits;
}

function searchLines(lines: TextLine[], args: SearchArgs): { hits: Quad<'shown'>[][]; otherwise: string[] } {
  const listed = (searched: TextLine[]) => searched.flatMap((line, at) => charsOf(line, at, searched[at + 1]));
  const inList = searchChars(listed(lines), args);
  const readOn = searchChars(
    orderReadOn(lines).flatMap(line => charsOf(lines[line]!, line)),
    args,
  );
  const asTyped = [...inList.asTyped, ...readOn.asTyped.filter(readsOnElsewhere)];
  const hits = quadsOfEach(asTyped);
  const places = new Set(asTyped.flat().map(({ quad }) => quad));
  const otherwise = [...inList.otherwise, ...readOn.otherwise.filter(readsOnElsewhere)].filter(
    chars => !chars.some(({ quad }) => quad && places.has(quad)),
  );
  const search = (turned: TextLine[]) => findOnPage(listed(turned), args.query, args);
  return {
    hits: /\p{N}/u.test(args.query) ? [...hits, ...foundTurned(lines, hits, search, quads => quads)] : hits,
    otherwise: [...new Set(otherwise.map(wordsOf))],
  };
}

function searchChars(chars: PageChar[], args: SearchArgs): Record<'asTyped' | 'otherwise', PageChar[][]> {
  const asTyped = findText(chars, args.query, args);
  const otherwise = findOtherwise(chars, args.query, args, asTyped);
  return {
    asTyped: asTyped.map(match => charsOfMatch(chars, match)),
    otherwise: otherwise.map(match => charsOfMatch(chars, match)),
  };
}

const wordsOf = (chars: PageChar[]) =>
  chars
    .map(({ c }) => c)
    .join('')
    .replace(/\s+/g, ' ');

/** Each by name: copying whole records takes five times as long as the search itself. */
function charsOf(shown: TextLine, line: number, next?: TextLine): PageChar[] {
  const end: PageChar = { ...endOf(shown, next), line };
  const chars = shown.chars.map(({ c, quad, bidi, isDoubtful, isRaised, isInvisible }) => {
    return { c, line, quad, bidi, isDoubtful, isRaised, isInvisible };
  });
  return [...chars, end];
}
