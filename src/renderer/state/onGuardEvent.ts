// What the window does when the engine client had to step in: pages given up, a document reopened or lost.
import { listChanges, reopenedText } from '../engine-client/reopenedText';
import type { GuardEvent } from '../engine-client/types';
import { takeDocumentState } from './engine';
import { host } from './host';
import { keepCopy } from './keepCopy';
import { stillNotApplied } from './madeAgain';
import { leftOutText, useNotShown } from './notShown';
import { dropLostRemovals } from './removals';
import { tabFor, updateInfo, useApp } from './store';
import type { DocumentTab } from './types';
import { dropLostNotices, toast } from './ui';

type EventOf<Type> = Extract<GuardEvent, { type: Type }>;

/** Milliseconds until a reopen is told. The longer one leaves plugins the time to make lost changes again. */
const NOTICE_DELAY = { nothingLost: 50, changesLost: 1200 };

/** Who asks for these names the pages where that can be read for longer, or only checks a stamp, which none of them lacks. */
const NOT_TOLD_HERE = ['core.search', 'redact.find', 'erase.area', 'pages.overprinted', 'pages.hidingBackground'];

export function onGuardEvent(event: GuardEvent): void {
  const tab = tabFor(event.docId);
  if (!tab) return;
  switch (event.type) {
    case 'blocked':
      return useNotShown.getState().setBlocked(event.docId, event.pages);
    case 'refreshed':
      updateInfo(event.docId, { repaired: true });
      return takeReopened(event);
    case 'restarted':
      if (event.identical) return;
      dropLostRemovals(event.docId, event.notApplied);
      dropLostNotices(event.docId, event.notApplied);
      takeReopened(event);
      return tellOfReopen(event);
    case 'skipped':
      if (!NOT_TOLD_HERE.includes(event.method)) toast(leftOutText(event.pages.length));
      return;
    case 'lost':
      return void tellOfLoss(event, tab);
  }
}

function takeReopened(event: EventOf<'refreshed' | 'restarted'>): void {
  // What was selected may not exist in the reopened document.
  if (useApp.getState().activeId === event.docId) host.ctx.selection.set([]);
  takeDocumentState(event.docId, event);
}

function tellOfReopen({ notApplied, undoLost }: EventOf<'restarted'>): void {
  const tell = () => {
    const text = reopenedText({ undoLost, notApplied: stillNotApplied(notApplied) });
    if (text) toast(text);
  };
  setTimeout(tell, notApplied.length > 0 ? NOTICE_DELAY.changesLost : NOTICE_DELAY.nothingLost);
}

async function tellOfLoss(event: EventOf<'lost'>, tab: DocumentTab): Promise<void> {
  const changes = (lead: string, names: string[]) => (names.length > 0 ? ` ${lead}: ${listChanges(names)}.` : '');
  const advice = (await keepWhatIsLeft(event, tab))
    ? 'What Pellix PDF still holds of it is kept: close the file, and it is offered the next time Pellix PDF starts.' +
      changes('Not in it', event.notApplied)
    : 'Close it and open it again.' + changes('Not saved', event.notSaved);
  toast(`${tab.file.name} could not be reopened. ${advice}`);
}

/** Answers whether a recovery copy was written. */
async function keepWhatIsLeft({ docId, bytes, dirty, revision }: EventOf<'lost'>, tab: DocumentTab): Promise<boolean> {
  if (!bytes || !dirty) return false;
  try {
    // Not under the document's own id: closing the tab deletes the copies stored under that.
    await keepCopy(`${docId}-kept`, tab, { bytes, revision, hasUnsent: false });
    return true;
  } catch (error) {
    console.error(error);
    return false;
  }
}
