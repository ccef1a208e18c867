// Edits that a person has begun and the document does not hold yet: an open text box, a form field, a nudge on its way.

/** Puts the edit into the document. Failing, or answering false, means that it is still open; the holder says why. */
export type Commit = () => Promise<boolean | void> | boolean | void;

interface Hold {
  docId: string;
  commit: Commit;
  running?: Promise<boolean>;
}
const holds = new Set<Hold>();

/** Answers the function that ends the hold, to be called once the edit is committed or given up. */
export function holdEdit(docId: string, commit: Commit): () => void {
  const hold = { docId, commit };
  holds.add(hold);
  return () => void holds.delete(hold);
}

/** Saving, closing, printing, exporting, undo and redo call this first, and stop when it answers false. */
export async function settleEdits(docId: string): Promise<boolean> {
  let settled = true;
  // A set's iteration also visits the holds that are added meanwhile, and none that were released.
  for (const hold of holds) if (hold.docId === docId && !(await commitOnce(hold))) settled = false;
  return settled;
}

const drafts = new Set<Hold>();

/** For what saving leaves out, such as a reply whose field was closed, and closing must not throw away unasked. */
export function holdDraft(docId: string, commit: Commit): () => void {
  const draft = { docId, commit };
  drafts.add(draft);
  return () => void drafts.delete(draft);
}

/** A draft that is refused doesn't keep the document open: what it belongs to may be gone. */
export async function commitDrafts(docId: string): Promise<void> {
  for (const draft of [...drafts]) if (draft.docId === docId) await commitOnce(draft);
}

/** Two callers at once share one commit. */
function commitOnce(hold: Hold): Promise<boolean> {
  return (hold.running ??= Promise.resolve()
    .then(hold.commit)
    .then(
      answer => answer !== false,
      () => false,
    )
    .finally(() => delete hold.running));
}
