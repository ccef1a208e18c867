// Searches every page for what is to be blacked out.
import type { ArgsOf } from '../../../shared/engineOperations';
import { CANCELLED } from '../../../shared/errorCodes';
import type { TextLine } from '../../../shared/operations/core';
import {
  SPELLED_OTHERWISE,
  type RedactFindProgress,
  type RedactionFindResult,
  type RedactionHit,
} from '../../../shared/operations/redact';
import type { Quad } from '../../../shared/pageSpaces';
import { SHOWN_TEXT } from '../../sight/shownText';
import { foundTurned } from '../../search/turnedNumbers';
import { insideRect, quadBounds, quadCenter } from '../../base/quads';
import type { EngineContext } from '../../document/context';
import type { OperationRequest } from '../../document/operations';
import { ALL_LETTERS } from '../allLetters';
import { intersects } from '../areas';
import { COVERED_LETTERS, isCovered } from '../coveredLetters';
import { charsWithin, isBlank, quadsOfRange } from '../textLines';
import { meet, type LineMatch } from './acrossLines';
import { matchesAcrossTurn } from './acrossPages';
import { compileSpec, type PageSearch } from './compileSpec';
import { findCutOff } from './cutOff';
import { DRAWN_OTHERWISE } from './drawnOtherwise';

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
  const otherwise: RedactionHit[] = [];
  let truncated = false;
  /** Pages on which more may stand than was found. */
  const doubts = { broken: 0, outside: 0, blocked: [] as number[] };
  let before: { pageId: number; lines: TextLine[]; found: ReturnType<typeof matchesIn> } | undefined;
  function add(pageId: number, pageIndex: number, matches: ReturnType<typeof matchesIn>): void {
    const covered = matches.length > 0 ? context.reading(docId, pageIndex, COVERED_LETTERS) : [];
    for (const { line, start, end: _, chars, ...found } of matches) {
      const match = chars.every(char => isCovered(char, covered)) ? { ...found, isCovered: true as const } : found;
      const list = match.label === SPELLED_OTHERWISE ? otherwise : hits;
      truncated ||= list.length >= Math.min(limit, HIGHEST_LIMIT);
      if (!truncated) list.push({ id: `${pageId}:${line}:${start}`, pageId, pageIndex, ...match });
    }
  }

  for (let pageIndex = 0; pageIndex < pages && !truncated; pageIndex++) {
    if (request.cancelled()) throw new Error(CANCELLED);
    const pageId = context.pageInfo(docId, pageIndex).id;
    if (context.skipBlocked(docId, pageIndex)) {
      doubts.blocked.push(pageIndex);
      before = undefined;
      continue;
    }
    const shown = context.reading(docId, pageIndex, SHOWN_TEXT);
    const all = context.reading(docId, pageIndex, ALL_LETTERS);
    if (all.standOutside) doubts.outside++;
    if (shown.breaksOff || all.breaksOff) doubts.broken++;
    const lines = spec.kind === 'literal' ? shown.lines : shown.lines.map(withoutSpacing);
    const usual = matchesIn(lines, search);
    if (before) {
      const [ends, starts] = matchesAcrossTurn(before.lines, lines, search);
      const isNew = (found: LineMatch[]) => (part: LineMatch) => !found.some(match => meet(match, part));
      add(before.pageId, pageIndex - 1, inPlace(before.lines, ends.filter(isNew(before.found))));
      add(pageId, pageIndex, inPlace(lines, starts.filter(isNew(usual))));
    }
    const turned = foundTurned(
      lines,
      usual,
      variant => matchesIn(variant, search),
      ({ quads }) => quads,
    );
    const cutOff = findCutOff({ pdf, index: pageIndex, read: reading => context.reading(docId, pageIndex, reading) }, search);
    const isNew = ({ quads }: { quads: Quad<'shown'>[] }) =>
      !usual.some(found => intersects(quadBounds(found.quads[0]!), quadBounds(quads[0]!)));
    const parts = inPlace(cutOff.lines, cutOff.matches).filter(isNew);
    // The same word may stand on the next line, whose box this one may touch.
    const isElsewhere = ({ quads }: { quads: Quad<'shown'>[] }) =>
      ![...usual, ...turned].some(found => insideRect(quadCenter(quads[0]!), quadBounds(found.quads[0]!)));
    const asDrawn = matchesIn(context.reading(docId, pageIndex, DRAWN_OTHERWISE), search).filter(isElsewhere);
    const behind = (count: number) => (match: (typeof parts)[number]) => ({ ...match, line: match.line + count });
    add(pageId, pageIndex, [
      ...usual,
      ...turned,
      ...parts.map(behind(lines.length)),
      ...asDrawn.map(behind(lines.length + cutOff.lines.length)),
    ]);
    before = { pageId, lines, found: usual };
    request.progress({ type: 'redactFindProgress', page: pageIndex + 1, pages, hits: hits.length } satisfies RedactFindProgress);
    await request.yield();
  }
  return { hits, truncated, ...doubts, ...(otherwise.length > 0 && { otherwise }) };
}

/** A pattern knows nothing of letters that are set far apart. */
function withoutSpacing(line: TextLine): TextLine {
  const { chars } = line;
  const kept = chars.filter(({ isDoubtful }) => !isDoubtful);
  return kept.length < chars.length ? { ...line, text: kept.map(({ c }) => c).join(''), chars: kept } : line;
}

const matchesIn = (lines: TextLine[], search: PageSearch) => inPlace(lines, search(lines));

function inPlace(lines: TextLine[], matches: LineMatch[]) {
  return matches.flatMap(({ line, start, end, label }) => {
    const quads = quadsOfRange(lines[line]!, start, end);
    const chars = charsWithin(lines[line]!, start, end).filter(({ c }) => !isBlank(c));
    return quads.length ? { line, start, end, chars, ...inContext(lines[line]!.text, start, end), label, quads } : [];
  });
}

function inContext(line: string, start: number, end: number): Pick<RedactionHit, 'before' | 'text' | 'after'> {
  return {
    before: line.slice(Math.max(0, start - CONTEXT_LENGTH), start),
    text: line.slice(start, end),
    after: line.slice(end, end + CONTEXT_LENGTH),
  };
}
