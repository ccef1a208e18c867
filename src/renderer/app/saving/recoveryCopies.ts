// Writes copies of unsaved documents at intervals, from which the next start can bring the work back after a crash.
import type { DocumentInfo } from '../../../shared/documents';
import type { EngineCall } from '../../../shared/engineOperations';
import { hasCode, NO_MEMORY_TO_SAVE } from '../../../shared/errorCodes';
import { clampRecoveryInterval } from '../../../shared/settings';
import { bridge } from '../../bridge';
import type { Dispose } from '../../host/types';
import { errorText } from '../../kit/errorText';
import { engine, queueOf, stepUnderWay } from '../../state/engine';
import { host } from '../../state/host';
import { keepCopy } from '../../state/keepCopy';
import { unsentChanges } from '../../state/openEditors';
import { awaitsSave } from '../../state/removals';
import { tabFor, useApp } from '../../state/store';
import type { DocumentTab } from '../../state/types';
import { toastInTurn } from '../../state/ui';
import { hasUnsavedMark, isUnsaved, noteCopied, noteTyping, onUnsavedMarks } from '../../state/unsavedWork';
import { follow } from '../follow';

/** How long after the first change the first copy is taken. The interval counts for the later ones. */
const FIRST_COPY_MS = 3000;
/** For how long at most a save holds copies back. */
const LONGEST_PAUSE_MS = 5000;
/** After a copy that was slow the next one waits this many times as long, within bounds. */
const REST_AFTER_COPY = 20;
/** After a save nothing holds the next changes yet, so the first copy of them waits less. */
const REST_AFTER_SAVE = 1;
const LONGEST_REST_MS = 10 * 60_000;
/** Of the five seconds that the program has when it is ended. */
const LONGEST_WAIT_AT_END_MS = 1000;

/** One that is being taken, and then written. */
interface Copy {
  isAbandoned: boolean;
  writing?: Promise<void>;
  ended?: Promise<void>;
}

interface Copying {
  /** What the newest copy holds. */
  doneWith?: string;
  /** What is too large to be copied. */
  tooLarge?: string;
  hasCopies: boolean;
  underWay?: Copy;
  /** By the clock of `performance.now`. */
  restsUntil: number;
  /** For the end of the rest. */
  waiting?: ReturnType<typeof setTimeout>;
  /** While there is any, no copy is taken. */
  pauses: Set<object>;
  /** What a save is writing. To copy the same would hold up the document for nothing, unless the save takes very long. */
  beingSaved?: { revision: number; until: number };
  failureTold: boolean;
}

const documents = new Map<string, Copying>();
/** Settles when the program is about to be ended, and nothing can be waited for any more. */
let timeIsUp: Promise<true>;
let noteTimeIsUp: () => void;
resetTime();

/** Also after the last copies: the person may stay logged in. */
function resetTime(): void {
  timeIsUp = new Promise(resolve => (noteTimeIsUp = () => resolve(true)));
}

function copyingOf(docId: string): Copying {
  if (!documents.has(docId)) {
    documents.set(docId, { hasCopies: false, failureTold: false, restsUntil: 0, pauses: new Set() });
  }
  return documents.get(docId)!;
}

export function startRecoveryCopies(): Dispose {
  let timer: ReturnType<typeof setInterval> | undefined;
  const stopFollowing = follow(
    ({ settings }) => clampRecoveryInterval(settings.recoveryIntervalSeconds),
    seconds => {
      clearInterval(timer);
      timer = setInterval(copyUnsavedDocuments, seconds * 1000);
    },
  );
  let known: string[] = [];
  function copySoon(): void {
    const now = idsToCopy();
    const changed = [...now.filter(id => !known.includes(id)), ...known.filter(id => !now.includes(id))];
    for (const docId of changed) setTimeout(() => void copyIfDue(docId), FIRST_COPY_MS);
    known = now;
  }
  copySoon();
  const stops = [useApp.subscribe(copySoon), onUnsavedMarks(copySoon)];
  for (const event of ['input', 'pointerdown']) window.addEventListener(event, noteTyping, { capture: true });
  const stopForgetting = host.ctx.documents.subscribe('closed', ({ docId }) => documents.delete(docId));
  return () => {
    stopFollowing();
    stops.forEach(stop => stop());
    for (const event of ['input', 'pointerdown']) window.removeEventListener(event, noteTyping, { capture: true });
    stopForgetting();
    clearInterval(timer);
  };
}

/** Its copy is the one that it came from. */
const isJustRestored = ({ info, recoverySourceId }: DocumentTab) =>
  recoverySourceId !== undefined && info.revision === 0 && !hasUnsavedMark(info.docId);
const needsCopy = (tab: DocumentTab) => isUnsaved(tab.info) && !isJustRestored(tab);
const idsToCopy = () => useApp.getState().tabs.flatMap(tab => (needsCopy(tab) ? tab.info.docId : []));

/**
 * Saving and closing delete a document's copies. One that arrived afterwards would bring the document back from the dead,
 * redacted text and all. So this waits for a write under way, and no copy taken before the pause ends is written.
 * Answers the function that ends it.
 */
async function pauseCopies(docId: string): Promise<() => void> {
  const copying = copyingOf(docId);
  const pause = {};
  copying.pauses.add(pause);
  if (copying.underWay) copying.underWay.isAbandoned = true;
  await copying.underWay?.writing?.catch(() => {});
  return () => {
    // The copies may be gone by now, and text still be typed that the file lacks.
    if (copying.pauses.delete(pause)) copying.doneWith = undefined;
  };
}

export async function withoutRecoveryCopies<T>(docId: string, work: () => Promise<T>): Promise<T> {
  const endPause = await pauseCopies(docId);
  return work().finally(endPause);
}

/**
 * For a save, which may hang on its drive for long: then copies are taken again, unless the save is to make a redaction
 * permanent. One that the save has overtaken is deleted like that of any document without changes.
 */
export async function withFewerRecoveryCopies<T>(docId: string, save: () => Promise<T>): Promise<T> {
  const isRedacted = awaitsSave(docId);
  const endPause = await pauseCopies(docId);
  const resume = () => {
    endPause();
    void copyIfDue(docId);
  };
  const timer = isRedacted ? undefined : setTimeout(resume, LONGEST_PAUSE_MS);
  try {
    return await save();
  } finally {
    clearTimeout(timer);
    copyingOf(docId).beingSaved = undefined;
    resume(); // what was changed while the save ran is in no copy yet, and of one that has failed nothing at all
  }
}

/** For the engine's work on a save, which holds up the document as a copy does. */
export async function restingAfterSave<T extends { revision: number }>(docId: string, saving: Promise<T>): Promise<T> {
  const startedAt = performance.now();
  const saved = await restingAfter(docId, saving, REST_AFTER_SAVE);
  const now = performance.now();
  const until = now + restFor(now - startedAt, REST_AFTER_COPY);
  copyingOf(docId).beingSaved = { revision: saved.revision, until };
  return saved;
}

function isBeingSaved({ revision }: DocumentInfo, { beingSaved }: Copying): boolean {
  return beingSaved?.revision === revision && performance.now() < beingSaved.until;
}

async function restingAfter<T>(docId: string, writing: Promise<T>, restForTimeTaken: number): Promise<T> {
  const copying = copyingOf(docId);
  const startedAt = performance.now();
  copying.restsUntil = Infinity;
  return writing.finally(() => {
    const now = performance.now();
    copying.restsUntil = now + restFor(now - startedAt, restForTimeTaken);
  });
}

const restFor = (milliseconds: number, times: number) => Math.min(times * milliseconds, LONGEST_REST_MS);

/** Side by side, since time is short; and with what is still being typed. A save under way may never come to its end. */
export async function copyOneLastTime(): Promise<void> {
  setTimeout(noteTimeIsUp, LONGEST_WAIT_AT_END_MS);
  const copies = useApp.getState().tabs.map(async ({ info: { docId } }) => {
    // A command may be waiting for an answer that nobody gives any more. Then half a step is better than nothing.
    await Promise.race([queueOf(docId).follow(() => {}), timeIsUp]);
    const copying = copyingOf(docId);
    await copying.underWay?.ended;
    // Nothing holds copies back any more, not even a save.
    copying.pauses.clear();
    Object.assign(copying, { restsUntil: 0, beingSaved: undefined });
    await copyIfDue(docId);
  });
  await Promise.allSettled(copies);
  resetTime();
}

async function copyUnsavedDocuments(): Promise<void> {
  for (const { info } of useApp.getState().tabs) await copyIfDue(info.docId);
}

async function copyIfDue(docId: string): Promise<void> {
  const tab = tabFor(docId);
  const copying = copyingOf(docId);
  if (!tab || copying.underWay || copying.pauses.size > 0) return;
  if (!needsCopy(tab)) return deleteCopies(docId, copying);
  const restMs = copying.restsUntil - performance.now();
  if (restMs > 0) return restMs < Infinity ? copyAfter(restMs, docId, copying) : undefined;
  const copy: Copy = { isAbandoned: false };
  copying.underWay = copy;
  copy.ended = writeCopy(tab, copying, copy).finally(() => (copying.underWay = undefined));
  await copy.ended;
}

/** The next interval may be an hour away. */
function copyAfter(milliseconds: number, docId: string, copying: Copying): void {
  clearTimeout(copying.waiting); // a save since then has made the rest shorter
  copying.waiting = setTimeout(() => void copyIfDue(docId), milliseconds);
}

/** The next start would offer work that was undone. */
async function deleteCopies(docId: string, copying: Copying): Promise<void> {
  if (!copying.hasCopies) return;
  copying.hasCopies = false;
  copying.doneWith = undefined;
  await bridge.recovery.delete(docId).catch(console.error);
}

/** In the middle of an undo step the document holds half a change. */
async function unsentOutsideSteps(docId: string): Promise<EngineCall[]> {
  for (;;) {
    const step = stepUnderWay(docId);
    const isLate = step && (await Promise.race([step.then(() => false), timeIsUp]));
    const unsent = await unsentChanges(docId);
    if (isLate || !stepUnderWay(docId)) return unsent;
  }
}

async function writeCopy(tab: DocumentTab, copying: Copying, copy: Copy): Promise<void> {
  const { docId } = tab.info;
  let content: string | undefined;
  try {
    if (tab.info.encrypted) {
      // The keyring may ask for its password, and wait for hours. Nothing is copied yet, so saving and closing needn't wait for it.
      await bridge.recovery.unlock();
      if (copying.pauses.size > 0 || !tabFor(docId)) return;
      copy.isAbandoned = false;
    }
    const unsent = await unsentOutsideSteps(docId);
    const { info, file } = tabFor(docId) ?? tab;
    content = JSON.stringify([info.revision, unsent]);
    if (copying.tooLarge === content || !(info.dirty || unsent.length)) return;
    if (copying.doneWith === content) return noteCopied(docId); // a click may have looked like typing
    if (!unsent.length && isBeingSaved(info, copying)) return;
    const taking = engine.call('core.snapshot', { docId, unsent }, { onlyReadsBytes: true });
    const { bytes, revision } = await restingAfter(docId, taking, REST_AFTER_COPY);
    if (copy.isAbandoned) return;
    copying.hasCopies = true;
    copy.writing = keepCopy(docId, { file, info }, { bytes, revision, hasUnsent: unsent.length > 0 });
    await copy.writing;
    copying.doneWith = content;
    copying.failureTold = false;
    if (unsent.length && JSON.stringify(await unsentChanges(docId)) === JSON.stringify(unsent)) noteCopied(docId);
  } catch (error) {
    // Another try would fail alike, after holding up the document for many seconds.
    if (hasCode(error, NO_MEMORY_TO_SAVE)) copying.tooLarge = content;
    if (copy.isAbandoned || copying.failureTold) return;
    copying.failureTold = true;
    toastInTurn(`Recovery snapshot: ${errorText(error)}`);
  }
}
