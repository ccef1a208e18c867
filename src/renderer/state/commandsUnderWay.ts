// The commands that are still making their steps, such as cutting pages: these are copied first, and then deleted. Undo, saving and
// closing wait for the last step. Undo would else take back the change before the command, which could then not be redone.

/** By the command, its document. */
const underWay = new Map<Promise<unknown>, string>();

/** The command's own steps must not wait for it. */
export function followCommand<T>(docId: string, command: Promise<T>): Promise<T> {
  const followed = command.finally(() => underWay.delete(followed));
  underWay.set(followed, docId);
  return followed;
}

/** Settles when those have ended that were under way in the document. */
export async function commandsEnded(docId: string): Promise<void> {
  for (const [command, itsDocId] of [...underWay]) if (itsDocId === docId) await command.catch(() => {});
}
