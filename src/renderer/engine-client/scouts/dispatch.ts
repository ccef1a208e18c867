// The road of a call to the document's worker: straight there, or after scouts have vouched for its pages.
import { fail, post } from '../calls/calls';
import type { ClientDocument } from '../document/ClientDocument';
import { isRisky, knownSafe, pagesCovered } from '../document/expectations';
import type { PendingCall } from '../document/PendingCall';
import { PageNotEditableError } from '../errors';
import { megapixels } from '../limits';
import { DRAWS, PAGE_READS, runsContent, runsTypedPattern, WALKS } from '../operationClasses';
import { refusalOf } from './blockedPages';
import { keepUnsavedWork } from './scouts';
import { checkUnderWay, DRAW, PROBE_MEGAPIXELS, vouch, vouchRead } from './vouching';

/** What a call will do to which pages. */
interface PageCheck {
  kind: string;
  pages: number[];
  safe(pageId: number): boolean;
  run(pageId: number): Promise<void>;
}

/** Only reads are ever held up here, so changes reach the worker in the order in which they are dispatched. */
export function dispatch(doc: ClientDocument, call: PendingCall): void {
  if (!doc.isPending(call)) return;
  if (doc.life === 'reopening') return void doc.restart.waiting.add(call);
  const refusal = refusalOf(doc, call);
  if (refusal instanceof PageNotEditableError) return fail(doc, call, refusal);
  if (doc.life === 'opening' || !runsContent(call)) return post(doc, call);
  if (doc.scouting.comparing) return void doc.scouting.comparing.then(() => dispatch(doc, call));

  const check = checkFor(doc, call);
  const risky = isRisky(doc);
  const doubtful = check.pages.filter(
    pageId =>
      undecided(doc, check, pageId) && (risky || doc.verdicts.isSuspect(pageId) || checkUnderWay(doc, check.kind, pageId)),
  );
  if (doubtful.length || runsTypedPattern(call)) void postAfterCheck(doc, call, { ...check, pages: doubtful });
  else post(doc, call);
}

async function postAfterCheck(doc: ClientDocument, call: PendingCall, check: PageCheck): Promise<void> {
  for (const pageId of check.pages) {
    if (undecided(doc, check, pageId)) await check.run(pageId);
    if (!doc.isPending(call)) return;
  }
  // A pattern can run forever on pages that are safe to read.
  if (runsTypedPattern(call)) await keepUnsavedWork(doc);
  if (!doc.isPending(call)) return;
  const refusal = refusalOf(doc, call);
  if (refusal) fail(doc, call, refusal);
  else if (doc.life === 'reopening') doc.restart.waiting.add(call);
  else post(doc, call);
}

function undecided(doc: ClientDocument, check: PageCheck, pageId: number): boolean {
  return !doc.verdicts.blocked.has(pageId) && !check.safe(pageId);
}

function checkFor(doc: ClientDocument, call: PendingCall): PageCheck {
  const { method, args, pageId } = call;
  if (DRAWS.has(method)) {
    const size = megapixels(args, doc.page(pageId));
    const pages = pageId === undefined ? [] : [pageId];
    return { kind: DRAW, pages, safe: id => knownSafe(doc, id, size), run: id => vouch(doc, id, size) };
  }
  if (WALKS.has(method)) {
    const pages = Array.isArray(args.pageIds) ? (args.pageIds as number[]) : doc.pageIds;
    return {
      kind: DRAW,
      pages,
      safe: id => doc.evidence.drawingOf(id) !== undefined,
      run: id => vouch(doc, id, PROBE_MEGAPIXELS),
    };
  }
  const kind = PAGE_READS.get(method)!;
  const pages = pageId === undefined ? pagesCovered(doc, call) : [pageId];
  return { kind, pages, safe: id => doc.evidence.wasRead(id, kind), run: id => vouchRead(doc, id, kind) };
}
