// The window's toast line and its one pending question.
import type { ReactNode } from 'react';
import { create } from 'zustand';
import type { Journal, OpResult } from '../../shared/documents';
import { wasClosed } from '../engine-client/errors';
import { errorText } from '../kit/errorText';

const TOAST_MILLISECONDS = 7000;

export interface UiRequest {
  kind: 'prompt' | 'confirm' | 'dialog' | 'close' | 'encryption' | 'print';
  title: string;
  initial?: string;
  content?: ReactNode;
  /** Takes the question off the screen and delivers the answer; null when it was dismissed. */
  resolve(answer: string | null): void;
}

/** An undo step, by its place in the history. */
interface Step {
  position: number;
  label: string | undefined;
  isUndone?: boolean;
}

interface Notice {
  docId: string;
  text: string;
  /** Answers what still holds of the text. */
  renew?: (text: string) => Promise<string>;
  /** The one that it tells of. */
  step?: Step;
  /** The one since which it no longer holds. */
  end?: Step;
  /** Then it says nothing true now, and may come back with a Redo or an Undo. */
  isUndone?: boolean;
}

interface UiState {
  /** Empty while there is nothing to say. */
  toast: string;
  /** What the user has to close, the oldest first. Each shows only while its document is in front: "it" would be the other one. */
  notices: Notice[];
  request: UiRequest | null;
  /** What a screen reader is told, and how many times it was told something: the same words twice are news too. */
  spoken: { text: string; times: number };
}

export const useUI = create<UiState>(() => ({ toast: '', notices: [], request: null, spoken: { text: '', times: 0 } }));

/** For what everyone else sees. */
export function speak(text: string): void {
  useUI.setState(({ spoken }) => ({ spoken: { text, times: spoken.times + 1 } }));
}

let toastTimer: ReturnType<typeof setTimeout> | undefined;

export function toast(message: string): void {
  clearTimeout(toastTimer);
  toastTimer = setTimeout(() => useUI.setState({ toast: '' }), TOAST_MILLISECONDS);
  useUI.setState({ toast: message });
}

/** For what must not be missed: no toast takes its place. `journal` is the one after the change that it tells of. */
export function notify(docId: string, text: string, journal?: Journal, renew?: Notice['renew']): void {
  const notice = { docId, text, ...(renew && { renew }), ...(journal && { step: lastStep(journal) }) };
  useUI.setState(({ notices }) => ({ notices: [...notices, notice] }));
}

const lastStep = ({ position, steps }: Journal): Step => ({ position, label: steps[position - 1] });

/** For a change that may have ended what notices tell of. `journal` is the one after it. */
export async function renewNotices(docId: string, journal: Journal): Promise<void> {
  const end = lastStep(journal);
  for (const notice of useUI.getState().notices) {
    if (notice.docId !== docId || notice.isUndone || !notice.renew) continue;
    // What can't be asked is told as it was.
    const text = await notice.renew(notice.text).catch(() => notice.text);
    if (text === notice.text) continue;
    const renewed = [{ ...notice, end, isUndone: true }, ...(text ? [{ ...notice, text, step: end }] : [])];
    // One that was closed meanwhile doesn't come back.
    useUI.setState(({ notices }) => ({ notices: notices.flatMap(other => (other === notice ? renewed : other)) }));
  }
}

/** Takes every change result: what is undone isn't told any more. A new step may bear the name of an undone one, whose place it takes. */
export function followNotices(
  docId: string,
  { journal, historyDropped }: Pick<OpResult, 'journal' | 'historyDropped'>,
  isNewStep: boolean,
): void {
  const { notices } = useUI.getState();
  if (!notices.some(notice => notice.docId === docId && (notice.step ?? notice.end))) return;
  const followStep = (step: Step): Step | undefined => {
    const isUndone = step.position > journal.position;
    const isReplaced = journal.steps[step.position - 1] !== step.label || (isNewStep && step.isUndone && !isUndone);
    return isReplaced ? undefined : { ...step, isUndone };
  };
  const follow = (notice: Notice): Notice[] => {
    const { step, end, isUndone, ...told } = notice;
    if (notice.docId !== docId || !(step ?? end)) return [notice];
    // Without a history, nothing can be undone any more.
    if (historyDropped || !journal.steps.length) return isUndone ? [] : [told];
    const [begun, ended] = [step && followStep(step), end && followStep(end)];
    if (step && !begun) return [];
    return [{ ...told, step: begun, end: ended, isUndone: begun?.isUndone || ended?.isUndone === false }];
  };
  useUI.setState({ notices: notices.flatMap(follow) });
}

/** For a reopen, after which the history begins anew. `lost` names the changes that it has taken back: of equal ones, the latest. */
export function dropLostNotices(docId: string, lost: string[]): void {
  const names: (string | undefined)[] = [...lost];
  const isKept = (notice: Notice) => {
    const at = notice.docId === docId && notice.step ? names.indexOf(notice.step.label) : -1;
    return at < 0 || !names.splice(at, 1).length;
  };
  useUI.setState(({ notices }) => ({ notices: notices.toReversed().filter(isKept).toReversed() }));
  followNotices(docId, { journal: { steps: [], position: 0 } }, false);
}

export function closeNotice(docId: string, text: string): void {
  useUI.setState(({ notices }) => ({ notices: notices.filter(other => other.docId !== docId || other.text !== text) }));
}

const toldOnce = new Set<string>();

/** For what a person has to learn only once, and would get tired of. */
export function toastOnce(docId: string, message: string): void {
  const key = `${docId} ${message}`;
  if (toldOnce.has(key)) return;
  toldOnce.add(key);
  toast(message);
}

/** For a part of them that no longer holds. */
export function shortenNotices(docId: string, outdated: string): void {
  const shorten = (text: string) => text.replace(outdated, '').trim();
  useUI.setState(({ notices }) => ({
    notices: notices.map(notice => (notice.docId === docId ? { ...notice, text: shorten(notice.text) } : notice)),
  }));
}

/** For news that nobody waits for: the answer to what the user has just done stays until its time is over. */
export function toastInTurn(message: string): void {
  if (!useUI.getState().toast) return toast(message);
  const stop = useUI.subscribe(() => {
    if (useUI.getState().toast) return;
    stop();
    toast(message);
  });
}

/** For a hint that no longer holds. Another message stays. */
export function takeBackToast(message: string): void {
  if (useUI.getState().toast === message) useUI.setState({ toast: '' });
}

/** For a failure that has no caller to go to. */
export function reportFailure(error: unknown): void {
  if (wasClosed(error)) return;
  console.error(error);
  toast(errorText(error));
}

/** Asks the user. A question that is still pending is answered with null first. */
export function request(kind: UiRequest['kind'], title: string, initial?: string, content?: ReactNode): Promise<string | null> {
  useUI.getState().request?.resolve(null);
  return new Promise(deliver => {
    const question: UiRequest = {
      kind,
      title,
      initial,
      content,
      resolve(answer) {
        if (useUI.getState().request === question) useUI.setState({ request: null });
        deliver(answer);
      },
    };
    useUI.setState({ request: question });
  });
}
