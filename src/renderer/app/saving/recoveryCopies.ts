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
import type { DocumentTab } from '../../state/types';
import { toast } from '../../state/ui';
import { follow } from '../follow';
import { settleDocument } from '../settleDocument';

interface Copying {
  /** The revision of the newest copy, or one that is too large to be copied. */
  doneWith?: number;
  underWay?: { abandoned: boolean; writing?: Promise<void> };
  /** Settles when the copy under way has ended. */
  latest?: Promise<void>;
  pauses: number;
  failureTold: boolean;
}

const documents = new Map<string, Copying>();

function copyingOf(docId: string): Copying {
  if (!documents.has(docId)) documents.set(docId, { pauses: 0, failureTold: false });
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
  const stopForgetting = host.ctx.documents.subscribe('closed', ({ docId }) => documents.delete(docId));
  return () => {
    stopFollowing();
    stopForgetting();
    clearInterval(timer);
  };
}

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

/** Side by side, since time is short; and with what is still being typed. */
export async function copyOneLastTime(): Promise<void> {
  const copies = useApp.getState().tabs.map(async ({ info: { docId } }) => {
    await settleDocument(docId);
    await copyingOf(docId).latest;
    await copyIfDue(docId);
  });
  await Promise.allSettled(copies);
}

async function copyUnsavedDocuments(): Promise<void> {
  for (const { info } of useApp.getState().tabs) await copyIfDue(info.docId);
}

async function copyIfDue(docId: string): Promise<void> {
  const tab = tabFor(docId);
  if (!tab?.info.dirty) return;
  const copying = copyingOf(docId);
  if (copying.underWay || copying.pauses > 0 || copying.doneWith === tab.info.revision) return;
  copying.latest = writeCopy(tab, copying);
  await copying.latest;
}

async function writeCopy(tab: DocumentTab, copying: Copying): Promise<void> {
  const { docId } = tab.info;
  const copy: Copying['underWay'] = { abandoned: false };
  copying.underWay = copy;
  try {
    await host.whenRecorded(); // in the middle of an undo step the document holds half a change
    const { bytes, revision } = await engine.call('core.snapshot', { docId });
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
