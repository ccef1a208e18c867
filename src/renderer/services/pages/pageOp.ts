// The one road of every page operation that changes a document or makes files of its pages.
import type { Method, ResultOf } from '../../../shared/engineOperations';
import { settleForChange, settleForStep } from '../../app/settleDocument';
import { wasCancelled } from '../../engine-client/errors';
import { isRead } from '../../engine-client/operationClasses';
import { PRIORITY } from '../../engine-client/priorities';
import type { CallArgs, CallOptions } from '../../engine-client/types';
import { followCommand } from '../../state/commandsUnderWay';
import { notify, pageContext } from './pageContext';
import { friendlyError } from './pageTexts';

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
}

/** Text that is still being typed goes into the document first. Null after a cancel, and after a failure, which has been told. */
export function pageOp<M extends Method>(
  method: M,
  args: CallArgs<M> & { docId: string },
  options: PageOpOptions = {},
): Promise<ResultOf<M> | null> {
  if (isRead({ method, args: { ...args } })) return settledOp(settleForStep, method, args, options);
  return followCommand(args.docId, settledOp(settleForChange, method, args, options));
}

async function settledOp<M extends Method>(
  settle: (docId: string) => Promise<boolean>,
  method: M,
  args: CallArgs<M> & { docId: string },
  { tell = notify, ...options }: PageOpOptions,
): Promise<ResultOf<M> | null> {
  const { engine } = pageContext();
  try {
    if (!(await settle(args.docId))) return null;
    return await duringPageCommand(() => engine.call(method, args, { priority: PRIORITY.pageTools, ...options }));
  } catch (error) {
    if (!wasCancelled(error)) tell(friendlyError(error));
    return null;
  }
}
