// Searches every page for what is to be blacked out.
import type { ArgsOf } from '../../../shared/engineOperations';
import { CANCELLED } from '../../../shared/errorCodes';
import type { RedactFindProgress, RedactionFindResult, RedactionHit } from '../../../shared/operations/redact';
import { destroyAfter } from '../../../mupdf/destroyAfter';
import { isPicture } from '../../core/isPicture';
import { shownLines } from '../../core/shownLines';
import type { EngineContext } from '../../document/context';
import type { OperationRequest } from '../../document/operations';
import { quadsOfRange } from '../textLines';
import { compileSpec } from './compileSpec';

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
      return shown;
    });
    for (const { line, start, end, label } of search(lines)) {
      truncated = hits.length >= Math.min(limit, HIGHEST_LIMIT);
      if (truncated) break;
      const quads = quadsOfRange(lines[line]!, start, end);
      const texts = inContext(lines[line]!.text, start, end);
      if (quads.length) hits.push({ id: `${pageId}:${line}:${start}`, pageId, pageIndex, ...texts, label, quads });
    }
    request.progress({ type: 'redactFindProgress', page: pageIndex + 1, pages, hits: hits.length } satisfies RedactFindProgress);
    await request.yield();
  }
  return { hits, truncated, pictures };
}

function inContext(line: string, start: number, end: number): Pick<RedactionHit, 'before' | 'text' | 'after'> {
  return {
    before: line.slice(Math.max(0, start - CONTEXT_LENGTH), start),
    text: line.slice(start, end),
    after: line.slice(end, end + CONTEXT_LENGTH),
  };
}
