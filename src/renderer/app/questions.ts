// The questions that the window itself asks. Each answers null when it is cancelled.
import type { EncryptionDecision } from '../../shared/documents';
import type { DocumentTab } from '../state/types';
import { request, useUI } from '../state/ui';

export interface PrintChoice {
  range: string;
  copies: number;
  sizing: 'fit' | 'actual';
  grayscale: boolean;
}

/**
 * The `initial` texts by which the encryption question knows two kinds of documents: a restored one, whose passwords nobody has;
 * and one that opens without a password but is restricted, whose other password only its maker has.
 */
export const RESTORED = 'recovery';
export const RESTRICTED = 'restricted';

/** The `initial` text of a question that comes by itself, while someone may be typing: a blank or Enter must not agree to it. */
export const UNEXPECTED = 'unexpected';

export async function confirmUnexpected(question: string): Promise<boolean> {
  return (await request('confirm', question, UNEXPECTED)) === 'yes';
}

/**
 * The document's id goes along as the `initial` text: there may be more to know about it before it is saved and gone. A tab that has had
 * to wait may close when another question is there: this one would come under the pointer of who is just answering that.
 */
export async function closeChoice({ info, file }: DocumentTab): Promise<'save' | 'discard' | null> {
  while (useUI.getState().request) await nextMessageChange();
  return (await request('close', `Save changes to ${file.name}?`, info.docId)) as 'save' | 'discard' | null;
}

export async function encryptionChoice(kind?: typeof RESTORED | typeof RESTRICTED): Promise<EncryptionDecision['mode'] | null> {
  const answer = await request('encryption', 'Save encrypted document', kind);
  return answer as EncryptionDecision['mode'] | null;
}

export async function printChoice(total: number): Promise<PrintChoice | null> {
  const answer = await request('print', 'Print document', String(total));
  return answer === null ? null : (JSON.parse(answer) as PrintChoice);
}

/** Files arrive unasked, so this waits its turn: asking at once would dismiss the question that the user is answering. */
export async function askPassword(fileName: string, afterWrongOne: boolean): Promise<string | null> {
  while (useUI.getState().request) await nextMessageChange();
  return request('prompt', afterWrongOne ? 'Incorrect password. Try again.' : 'Enter document password', undefined, fileName);
}

export function nextMessageChange(): Promise<void> {
  return new Promise(resolve => {
    const stop = useUI.subscribe(() => {
      stop();
      // Later than whoever gets the answer, who may have a further question.
      setTimeout(resolve);
    });
  });
}
