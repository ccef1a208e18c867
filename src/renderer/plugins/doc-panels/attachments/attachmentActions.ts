// Attaching, saving and deleting files.
import { shortenToBytes } from '../../../../shared/fileNames';
import type { AttachmentInfo } from '../../../../shared/operations/attachments';
import { plural } from '../../../../shared/plural';
import { bridge } from '../../../bridge';
import { queueOf, transaction } from '../../../state/engine';
import { activateTab } from '../../../state/store';
import type { PanelProps } from '../documentPanel';

/** The save request takes no longer name, and a document may give its attachment any. */
const LONGEST_SUGGESTION = 250;

export async function attachFiles({ context, docId }: PanelProps): Promise<void> {
  const files = await bridge.p4b.pickFiles({ purpose: 'any' });
  if (files.length === 0) return;
  const isOne = files.length === 1;
  const count = plural(files.length, 'file');
  // Another may have come to the front while the dialog was open, and may stay there for a moment: so not `history.run`.
  activateTab(docId);
  await transaction(docId, `Attach ${isOne ? files[0]!.name : count}`, async () => {
    for (const { name, bytes } of files) await context.engine.call('attachments.add', { docId, name, bytes });
  });
  context.ui.toast(`Attached ${count}. Save to keep ${isOne ? 'it' : 'them'}.`);
}

export async function saveAttachment({ context, docId }: PanelProps, { id }: AttachmentInfo): Promise<void> {
  const { name, bytes } = await context.engine.call('attachments.read', { docId, id });
  const saved = await bridge.p4b.saveAs({ suggestedName: shortenToBytes(name, LONGEST_SUGGESTION), bytes, kind: 'any' });
  if (saved) context.ui.toast(`Saved ${saved.name}.`);
}

/** Answers whether the user has agreed. */
export async function deleteAttachment({ context, docId }: PanelProps, { id, name }: AttachmentInfo): Promise<boolean> {
  if (!(await context.ui.confirm(`Delete the attached file ${name}?`))) return false;
  await queueOf(docId).change(() => context.engine.call('attachments.remove', { docId, id }));
  return true;
}
