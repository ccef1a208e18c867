// What is asked of a document happens in the order in which it was asked. Some commands take several steps, such as cutting pages:
// these are copied first, and then deleted. Undo would else take back the change before the command, and a key that follows at once
// would act on the pages that were selected before it.
import { Queues } from '../../shared/Queues';

/** By the command, its document. */
const underWay = new Map<Promise<unknown>, string>();
/** What has been asked for meanwhile. */
const waiting = new Queues();
/** The document for which something is just being asked that has waited. */
let turn: string | undefined;
/** By document, how many keys have waited in vain. */
const keysDropped = new Map<string, number>();

/** The command's own steps must not wait for it. */
export function followCommand<T>(docId: string, command: Promise<T>): Promise<T> {
  const followed = command.finally(() => underWay.delete(followed));
  underWay.set(followed, docId);
  return followed;
}

/** Whether all has been done that was asked of the document earlier. */
export function isIdle(docId: string): boolean {
  return turn === docId || !(waiting.has(docId) || [...underWay.values()].includes(docId));
}

/** Whether something that was asked of the document hasn't begun yet. */
export function isAnyWaiting(docId: string): boolean {
  return turn !== docId && waiting.has(docId);
}

/** Asks at once when the document is idle, and else after what was asked earlier. A question to the user keeps nobody waiting. */
export async function inTurn<T>(docId: string, ask: () => Promise<T> | T): Promise<T> {
  if (isIdle(docId)) return ask();
  const { answer } = await waiting.run(docId, async () => {
    await stepsEnded(docId);
    await new Promise(resolve => setTimeout(resolve)); // until the window shows what they have done
    turn = docId;
    try {
      return { answer: ask() };
    } finally {
      turn = undefined;
    }
  });
  return answer;
}

/** For a key that has waited, and finds nobody left who takes it. */
export function noteDroppedKey(docId: string): void {
  keysDropped.set(docId, (keysDropped.get(docId) ?? 0) + 1);
}

/** Undo and Redo. Behind a key that is dropped they are dropped too: they were meant for what it would have done. */
export function stepInTurn(docId: string, step: () => Promise<unknown>): Promise<unknown> {
  const dropped = keysDropped.get(docId);
  return inTurn(docId, () => (keysDropped.get(docId) === dropped ? followCommand(docId, step()) : undefined));
}

/** Settles when all has been done that was asked of the document so far. */
export function commandsEnded(docId: string): Promise<void> {
  return waiting.has(docId) ? waiting.run(docId, () => stepsEnded(docId)) : stepsEnded(docId);
}

async function stepsEnded(docId: string): Promise<void> {
  for (const [command, itsDocId] of [...underWay]) if (itsDocId === docId) await command.catch(() => {});
}
