// Edits that a person has begun and the document does not hold yet: an open text box, a form field, a nudge on its way.
//
// Whoever lets a person type or draw holds the edit here, and says up to four things about it. The first two ask the document's queue
// for their change before their first `await`: so it comes before what has asked for the text.
//   commit   puts it into the document and ends it. Undo, a change of the pages and closing ask for this.
//   save     puts it into the document and leaves its editor open, caret and all. What only reads the document asks for this:
//            saving, printing, exporting. Where ending the edit closes nothing, leave it out: `commit` is called.
//   unsent   the engine calls that would put in what has been typed so far. A recovery copy has the engine make them for its
//            bytes alone: engine.call('core.snapshot', { docId, unsent: await unsentChanges(docId) }). The document, its history
//            and its revision stay, and the editor hears nothing. Two such copies can have one revision and differ.
//   discard  gives it up. Closing offers this when the engine refuses the edit, which would otherwise hold the document open.
import type { EngineCall } from '../../shared/engineOperations';

/** Puts the edit into the document. Failing, or answering false, means that it is still open; the holder says why. */
export type Commit = () => Promise<boolean | void> | boolean | void;

export interface HoldOptions {
  save?: Commit;
  /** Empty while nothing waits. It may prepare what the calls need, but must change nothing and tell nothing. */
  unsent?: () => EngineCall[] | Promise<EngineCall[]>;
  discard?: () => void;
}

interface Hold extends HoldOptions {
  docId: string;
  commit: Commit;
  running?: { work: Commit; done: Promise<boolean> };
  /** The last try has failed. */
  isRefused?: boolean;
}
const holds = new Set<Hold>();

/** Answers the function that ends the hold, to be called once the edit is committed or given up. */
export function holdEdit(docId: string, commit: Commit, options: HoldOptions = {}): () => void {
  const hold = { docId, commit, ...options };
  holds.add(hold);
  return () => void holds.delete(hold);
}

interface Typing {
  docId: string;
  whenTaken: () => Promise<void> | undefined;
  complete: () => void;
}
const typings = new Set<Typing>();

/** For keys that wait for their editor, and drags that wait for what they move. `whenTaken` answers nothing while there is none; after `complete`, none is added. */
export function holdTyping(docId: string, whenTaken: Typing['whenTaken'], complete: Typing['complete']): () => void {
  const typing = { docId, whenTaken, complete };
  typings.add(typing);
  return () => void typings.delete(typing);
}

/** Nothing when all that was typed has its editor, in this document or in any. */
export function typingUnderWay(docId?: string): Promise<unknown> | undefined {
  const taken = [...typings].flatMap(typing => (typing.docId === (docId ?? typing.docId) && typing.whenTaken()) || []);
  return taken.length > 0 ? Promise.all(taken) : undefined;
}

/** What is typed from now on is meant for something else, which isn't there yet: nothing gets it. */
export function completeTyping(): void {
  for (const typing of typings) typing.complete();
}

/**
 * Has every open editor put what it holds into the document, and end. Each asks for its change at once, and so comes before all that
 * is asked afterwards. False when one was refused; at once true when none is open. The document's queue does this for what needs the text.
 */
export function endEditors(docId: string): Promise<boolean> | true {
  return askEditors(docId, hold => hold.commit);
}

/** As `endEditors`, but they stay open, so that a person can type on. */
export function takeText(docId: string): Promise<boolean> | true {
  return askEditors(docId, hold => hold.save ?? hold.commit);
}

function askEditors(docId: string, workOf: (hold: Hold) => Commit): Promise<boolean> | true {
  const open = [...holds].filter(hold => hold.docId === docId);
  if (open.length === 0) return true;
  return Promise.all(open.map(hold => runOnce(hold, workOf(hold)))).then(answers => answers.every(Boolean));
}

/** The functions that give up what was refused, as far as a draft has one; nothing when some edit can't be given up. */
export function discardsOf(docId: string): (() => void)[] | undefined {
  const isRefused = (hold: Hold) => hold.docId === docId && hold.isRefused;
  const discards = [...holds].filter(isRefused).map(({ discard }) => discard);
  const ofDrafts = [...drafts].filter(isRefused).flatMap(({ discard }) => discard ?? []);
  return discards.every(discard => discard !== undefined) ? [...discards, ...ofDrafts] : undefined;
}

const drafts = new Set<Hold>();

/** For what saving leaves out, such as a reply that was not sent, and closing must not throw away unasked. */
export function holdDraft(docId: string, commit: Commit, options: HoldOptions = {}): () => void {
  const draft = { docId, commit, ...options };
  drafts.add(draft);
  return () => void drafts.delete(draft);
}

/** A draft that is refused and can't be given up doesn't keep the document open: what it belongs to may be gone. */
export async function commitDrafts(docId: string): Promise<void> {
  for (const draft of [...drafts]) if (draft.docId === docId) await runOnce(draft, draft.commit);
}

/** The calls that would put all that has been typed so far into the document, drafts included. */
export async function unsentChanges(docId: string): Promise<EngineCall[]> {
  const open = [...holds, ...drafts].filter(hold => hold.docId === docId);
  // What one editor can't say must not cost the others their copy.
  const calls = await Promise.all(open.map(async hold => (await attempt(hold.unsent)) ?? []));
  return calls.flat();
}

async function attempt<T>(work: (() => T) | undefined): Promise<Awaited<T> | undefined> {
  try {
    return await work?.();
  } catch {
    return undefined;
  }
}

/** Two callers at once share one run of the same work. But a second save is also for what was typed since the first. */
function runOnce(hold: Hold, work: Commit): Promise<boolean> {
  if (hold.running?.work === work && work !== hold.save) return hold.running.done;
  const done = attemptCommit(work).then(isDone => {
    hold.isRefused = !isDone;
    if (hold.running === running) delete hold.running;
    return isDone;
  });
  const running = { work, done };
  hold.running = running;
  return done;
}

async function attemptCommit(work: Commit): Promise<boolean> {
  try {
    return (await work()) !== false;
  } catch {
    return false;
  }
}
