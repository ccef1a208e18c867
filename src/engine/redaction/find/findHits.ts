// Searches every page for what is to be blacked out.
import type { ArgsOf } from '../../../shared/engineOperations';
import { CANCELLED } from '../../../shared/errorCodes';
import type { TextLine } from '../../../shared/operations/core';
import type { RedactFindProgress, RedactionFindResult, RedactionHit } from '../../../shared/operations/redact';
import { destroyAfter } from '../../../mupdf/destroyAfter';
import { isPicture } from '../../core/isPicture';
import { shownLines } from '../../core/shownLines';
import { liesWithin, turnedNumbers } from '../../core/turnedNumbers';
import type { EngineContext } from '../../document/context';
import type { OperationRequest } from '../../document/operations';
import { quadsOfRange } from '../textLines';
import { compileSpec, type PageSearch } from './compileSpec';

const DEFAULT_LIMIT = 5000;
const HIGHEST_LIMIT = 20_000;
const CONTEXT_LENGTH = 32;

export async function findHits(
  context: EngineContext,
  { docId, spec, limit = DEFAULT_LIMIT }: ArgsOf<'redact.find'>,
  request: OperationRequest,
): Promise<RedactionFindResult> {
  const search = compileSpec(spec);
  const { pdf } = context.get(docId);
  const pages = pdf.countPages();
  const hits: RedactionHit[] = [];
  let truncated = false;
  let pictures = 0;

  for (let pageIndex = 0; pageIndex < pages && !truncated; pageIndex++) {
    if (request.cancelled()) throw new Error(CANCELLED);
    const pageId = context.pageInfo(docId, pageIndex).id;
    if (context.skipBlocked(docId, pageIndex)) continue;
    const lines = destroyAfter(pdf.loadPage(pageIndex), page => {
      const shown = shownLines(page);
      if (isPicture(page, shown)) pictures++;
      return spec.kind === 'literal' ? shown : shown.map(withoutSpacing);
    });
    const usual = matchesIn(lines, search);
    const turned = turnedNumbers(lines).flatMap(line => matchesIn([line], search));
    const places = usual.map(({ quads }) => quads);
    for (const { line, start, ...match } of [...usual, ...turned.filter(({ quads }) => !liesWithin(quads, places))]) {
      truncated = hits.length >= Math.min(limit, HIGHEST_LIMIT);
      if (truncated) break;
      hits.push({ id: `${pageId}:${line}:${start}`, pageId, pageIndex, ...match });
    }
    request.progress({ type: 'redactFindProgress', page: pageIndex + 1, pages, hits: hits.length } satisfies RedactFindProgress);
    await request.yield();
  }
  return { hits, truncated, pictures };
}

/** A pattern knows nothing of letters that are set far apart. */
function withoutSpacing(line: TextLine): TextLine {
  const { chars } = line;
  const kept = chars.filter(({ isDoubtful }) => !isDoubtful);
  return kept.length < chars.length ? { ...line, text: kept.map(({ c }) => c).join(''), chars: kept } : line;
}

function matchesIn(lines: TextLine[], search: PageSearch) {
  return search(lines).flatMap(({ line, start, end, label }) => {
    const quads = quadsOfRange(lines[line]!, start, end);
    return quads.length ? { line, start, ...inContext(lines[line]!.text, start, end), label, quads } : [];
  });
}

function inContext(line: string, start: number, end: number): Pick<RedactionHit, 'before' | 'text' | 'after'> {
  return {
    before: line.slice(Math.max(0, start - CONTEXT_LENGTH), start),
    text: line.slice(start, end),
    after: line.slice(end, end + CONTEXT_LENGTH),
  };
}
