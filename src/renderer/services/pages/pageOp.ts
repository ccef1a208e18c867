// The one road of every page operation that changes a document or makes files of its pages.
import type { Method, ResultOf } from '../../../shared/engineOperations';
import type { PageOpResult } from '../../../shared/operations/onPages';
import { wasCancelled } from '../../engine-client/errors';
import { isRead } from '../../engine-client/operationClasses';
import { PRIORITY } from '../../engine-client/priorities';
import type { CallArgs, CallOptions } from '../../engine-client/types';
import type { Turn } from '../../state/DocumentQueue';
import { queueOf } from '../../state/engine';
import { notify, toast } from '../../state/ui';
import { pageContext } from './pageContext';
import { friendlyError, goneFilesText } from './pageTexts';

let commands = 0;

/** Pages that appear meanwhile are the command's, which selects them itself. */
export function isPageCommandRunning(): boolean {
  return commands > 0;
}

async function duringPageCommand<T>(run: () => Promise<T>): Promise<T> {
  commands++;
  try {
    return await run();
  } finally {
    commands--;
  }
}

interface PageOpOptions extends CallOptions {
  /** Where a failure is told, if not in a toast: a dialog that stays open shows it at the field. */
  tell?(failure: string): void;
  /** Of the command that this is a part of. */
  turn?: Turn;
}

/** Text that is still being typed goes into the document first. Null after a cancel, and after a failure, which has been told. */
export async function pageOp<M extends Method>(
  method: M,
  args: CallArgs<M> & { docId: string },
  { tell = toast, turn, ...options }: PageOpOptions = {},
): Promise<ResultOf<M> | null> {
  const { engine } = pageContext();
  const send = () => duringPageCommand(() => engine.call(method, args, { priority: PRIORITY.pageTools, ...options }));
  const queue = queueOf(args.docId);
  try {
    if (turn) return await turn.join(send);
    const sent = isRead({ method, args: { ...args } }) ? queue.read(send) : queue.changeAll(send);
    const result = (await sent) ?? null;
    // Within a command the pages are cut, and the clipboard holds their files, too.
    const { removedFiles, journal } = (result ?? {}) as Partial<PageOpResult>;
    if (removedFiles) notify(args.docId, goneFilesText(removedFiles), journal);
    return result;
  } catch (error) {
    if (!wasCancelled(error)) tell(friendlyError(error));
    return null;
  }
}
