// Writes copies of unsaved documents at intervals, from which the next start can bring the work back after a crash.
import { hasCode, NO_MEMORY_TO_SAVE } from '../../../shared/errorCodes';
import { clampRecoveryInterval } from '../../../shared/settings';
import { bridge } from '../../bridge';
import type { Dispose } from '../../host/types';
import { errorText } from '../../kit/errorText';
import { engine } from '../../state/engine';
import { host } from '../../state/host';
import { redactionPending } from '../../state/sharedObjects';
import { tabFor, useApp } from '../../state/store';
import type { AppState, DocumentTab } from '../../state/types';
import { toast } from '../../state/ui';
import { follow } from '../follow';
import { settleDocument } from '../settleDocument';

/** How long after the first change the first copy is taken. The interval counts for the later ones. */
const FIRST_COPY_MS = 3000;
/** For how long at most a save holds copies back. */
const LONGEST_PAUSE_MS = 5000;
/** After a copy or a save that was slow the next copy waits this many times as long, within bounds. */
const REST_FOR_TIME_TAKEN = 20;
const LONGEST_REST_MS = 10 * 60_000;

interface Copying {
  /** The revision of the newest copy, or one that is too large to be copied. */
  doneWith?: number;
  underWay?: { abandoned: boolean; writing?: Promise<void> };
  /** Settles when the copy under way has ended. */
  latest?: Promise<void>;
  /** By the clock of `performance.now`. */
  restsUntil: number;
  pauses: number;
  failureTold: boolean;
}

const documents = new Map<string, Copying>();

function copyingOf(docId: string): Copying {
  if (!documents.has(docId)) documents.set(docId, { restsUntil: 0, pauses: 0, failureTold: false });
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
  const stopWaiting = follow(unsavedIds, (now, before = []) => {
    for (const docId of new Set([...now, ...before])) {
      if (now.includes(docId) !== before.includes(docId)) setTimeout(() => void copyIfDue(docId), FIRST_COPY_MS);
    }
  });
  const stopForgetting = host.ctx.documents.subscribe('closed', ({ docId }) => documents.delete(docId));
  return () => {
    stopFollowing();
    stopWaiting();
    stopForgetting();
    clearInterval(timer);
  };
}

const unsavedIds = ({ tabs }: AppState) => tabs.filter(tab => tab.info.dirty).map(tab => tab.info.docId);

/**
 * Saving and closing delete a document's copies. One that arrived afterwards would bring the document back from the dead,
 * redacted text and all. So `work` begins when a write under way has ended, and no copy taken before its end is written.
 */
export async function withoutRecoveryCopies<T>(docId: string, work: () => Promise<T>): Promise<T> {
  const copying = copyingOf(docId);
  copying.pauses++;
  try {
    if (copying.underWay) copying.underWay.abandoned = true;
    await copying.underWay?.writing?.catch(() => {});
    return await work();
  } finally {
    copying.pauses--;
  }
}

/**
 * For a save, which may hang on its drive for long: then copies are taken again, unless the save is to make a redaction
 * permanent. One that the save has overtaken is deleted like that of any document without changes.
 */
export function withFewerRecoveryCopies<T>(docId: string, save: () => Promise<T>): Promise<T> {
  if (redactionPending.has(docId)) return withoutRecoveryCopies(docId, save);
  let saving: Promise<T> | undefined;
  const pause = withoutRecoveryCopies(docId, () => {
    saving = save();
    return Promise.race([saving, new Promise(resolve => setTimeout(resolve, LONGEST_PAUSE_MS))]);
  });
  return pause.then(() => {
    void copyIfDue(docId);
    return saving!;
  });
}

/** `writing` is the engine's work on a copy or a save, which holds up the document alike. */
export async function restingAfter<T>(docId: string, writing: Promise<T>): Promise<T> {
  const copying = copyingOf(docId);
  const startedAt = performance.now();
  copying.restsUntil = Infinity;
  return writing.finally(() => {
    const now = performance.now();
    copying.restsUntil = now + Math.min(REST_FOR_TIME_TAKEN * (now - startedAt), LONGEST_REST_MS);
  });
}

/** Side by side, since time is short; and with what is still being typed. */
export async function copyOneLastTime(): Promise<void> {
  const copies = useApp.getState().tabs.map(async ({ info: { docId } }) => {
    await settleDocument(docId);
    const copying = copyingOf(docId);
    await copying.latest;
    copying.restsUntil = 0;
    await copyIfDue(docId);
  });
  await Promise.allSettled(copies);
}

async function copyUnsavedDocuments(): Promise<void> {
  for (const { info } of useApp.getState().tabs) await copyIfDue(info.docId);
}

async function copyIfDue(docId: string): Promise<void> {
  const tab = tabFor(docId);
  const copying = copyingOf(docId);
  if (!tab || copying.underWay || copying.pauses > 0) return;
  if (!tab.info.dirty) return deleteCopies(docId, copying);
  if (copying.doneWith === tab.info.revision || performance.now() < copying.restsUntil) return;
  copying.latest = writeCopy(tab, copying);
  await copying.latest;
}

/** The next start would offer work that was undone. */
async function deleteCopies(docId: string, copying: Copying): Promise<void> {
  if (copying.doneWith === undefined) return;
  copying.doneWith = undefined;
  await bridge.recovery.delete(docId).catch(console.error);
}

async function writeCopy(tab: DocumentTab, copying: Copying): Promise<void> {
  const { docId } = tab.info;
  const copy: Copying['underWay'] = { abandoned: false };
  copying.underWay = copy;
  try {
    await host.whenRecorded(); // in the middle of an undo step the document holds half a change
    const { bytes, revision } = await restingAfter(docId, engine.call('core.snapshot', { docId }));
    if (copy.abandoned) return;
    const { name, handle } = tab.file;
    const redacted = redactionPending.has(docId);
    copy.writing = bridge.recovery.write(docId, name, handle || undefined, bytes, revision, tab.info.encrypted, redacted);
    await copy.writing;
    copying.doneWith = revision;
    copying.failureTold = false;
  } catch (error) {
    // Another try would fail alike, after holding up the document for many seconds.
    if (hasCode(error, NO_MEMORY_TO_SAVE)) copying.doneWith = tab.info.revision;
    if (copy.abandoned || copying.failureTold) return;
    copying.failureTold = true;
    toast(`Recovery snapshot: ${errorText(error)}`);
  } finally {
    copying.underWay = undefined;
  }
}
