// "Extract pages": into one new document, or into a file for each page.
import { useState } from 'react';
import { MOST_FILES } from '../../../../shared/limits';
import { extractedFileNames } from '../../../../shared/pages/extractedFileNames';
import { useBusy } from '../../../kit/dialogs/useBusy';
import { Check, Section } from '../../../kit/forms';
import { Note } from '../../../kit/messages';
import { AttachedFilesNote } from '../../../services/export/AttachedFilesNote';
import { NewFileNotices } from '../../../services/export/NewFileNotices';
import { openAsNewTab } from '../../../services/pages/commands/openAsNewTab';
import { pageOp } from '../../../services/pages/pageOp';
import { groupedPlural } from '../../../services/pages/pageTexts';
import { applyChange } from '../../../state/engine';
import type { DocumentTab } from '../../../state/types';
import type { FolderJob } from '../folder-save/FolderSave';
import { FolderSaveSteps } from '../folder-save/FolderSaveSteps';
import { useFolderSave } from '../folder-save/useFolderSave';
import { ToolDialog } from '../parts/ToolDialog';
import { usePageScope, type PageScope } from '../parts/usePageScope';
import type { ToolProps } from '../ToolProps';

/**
 * Shown by both steps, the options and the folder step that takes their place, so that the heading
 * stays the same.
 */
const TITLE = 'Extract pages';

/**
 * Gives the first problem only, or null. Choosing every page is refused just when they are also to
 * be deleted, and the limit on files counts just when each page becomes a file of its own.
 */
function problemWith(count: number, pageCount: number, each: boolean, deleteAfter: boolean): string | null {
  if (deleteAfter && count === pageCount) return 'Keep at least one page in the document, or extract without deleting.';
  if (each && count > MOST_FILES) return `Choose at most ${MOST_FILES.toLocaleString()} pages to save as separate files.`;
  return null;
}

/**
 * Words the note for one page or several. For one page it reads "The page opens in a new tab" and
 * goes on with "on it"; for three, "The 3 pages open in a new tab" and "on them". With separate
 * files it speaks of the folder step instead.
 */
function outcomeText(count: number, each: boolean): string {
  const [opens, them] = count === 1 ? ['page opens', 'it'] : [`${groupedPlural(count, 'page')} open`, 'them'];
  if (!each) return `The ${opens} in a new tab; bookmarks, links and form fields on ${them} are kept.`;
  const names = count === 1 ? 'its name' : 'their names';
  return `You will choose a folder for ${groupedPlural(count, 'file')} and see ${names} before anything is saved.`;
}

/**
 * Describes the work for the folder step without starting it. The names are made up front from the
 * page indices, while the files are made later from the page ids; both come from one scope, so
 * they must go on describing the same pages in the same order. The deletion is an operation of its
 * own here, handed over as `afterSave`, and not part of the extract request as in extractIntoTab.
 */
function separateFilesJob(
  { info: { docId }, file }: DocumentTab,
  { ids: pageIds, indices }: PageScope,
  deleteAfter: boolean,
): FolderJob {
  return {
    title: 'Choose a folder for the extracted pages',
    nearHandle: file.handle,
    names: extractedFileNames(file.name, indices, true),
    async produce(_progress, signal) {
      // Undefined when the operation gives no result.
      return (await pageOp('pages.extract', { docId, pageIds, each: true, baseName: file.name }, { signal }))?.files;
    },
    afterSave: deleteAfter ? () => pageOp('pages.delete', { docId, pageIds }) : undefined,
  };
}

/**
 * Two paths start here. Separate files go through folder.save.review and then the folder steps,
 * which replace this dialog; a single document goes through extractIntoTab under useBusy. Both
 * work on the held `tab`, not directly on the one passed in.
 */
export function ExtractDialog({ tab: current, close }: ToolProps) {
  const { busy, run } = useBusy();
  const [tab, setTab] = useState(current);
  // At work it goes on showing the pages that it was given: those that it deletes are gone before the new tab is there.
  if (!busy && tab !== current) setTab(current);
  const { docId, pages } = tab.info;
  const scope = usePageScope(tab, { takesAway: true });
  const [each, setEach] = useState(false);
  const [deleteAfter, setDeleteAfter] = useState(false);
  const folder = useFolderSave();
  const problem = problemWith(scope.ids.length, pages.length, each, deleteAfter);

  // The way to a single new document. Extracting and deleting are one request here, so the source
  // document's change comes back in the same result as the new file.
  async function extractIntoTab(closed: AbortSignal): Promise<void> {
    const request = { docId, pageIds: scope.ids, deleteAfter, baseName: tab.file.name };
    // The pages that it deletes must arrive in their tab.
    const signal = deleteAfter ? undefined : closed;
    const result = await pageOp('pages.extract', request, { signal });
    if (!result) return;
    // Applied before the new tab is opened, so that the source document has its change even if the
    // opening fails.
    if (result.op) applyChange(docId, result.op);
    // The request doesn't ask for a file per page, so the first file is the whole result.
    const { bytes, name } = result.files[0]!;
    // For the new document in front, this dialog would start afresh.
    await openAsNewTab(bytes, name, { signal, beforeShown: close });
    // Covers an opening that ended without calling `beforeShown`. Otherwise this is the second
    // call, so `close` must bear being called twice.
    close();
  }

  // Stands after all the hooks, since React needs the same hooks to run in each render, whichever
  // step is shown.
  if (folder.isShown) return <FolderSaveSteps title={TITLE} save={folder.save} onClose={close} />;
  return (
    <ToolDialog
      title={TITLE}
      action={each ? folder.action : 'Extract'}
      disabled={Boolean(scope.error ?? problem) || folder.asking}
      error={problem ?? folder.error}
      busy={busy}
      stoppable={!deleteAfter}
      onAction={() => (each ? folder.save.review(separateFilesJob(tab, scope, deleteAfter)) : run(extractIntoTab))}
      onClose={close}
    >
      {scope.element}
      <Section title="Options">
        <Check label="Save each page as a separate file" checked={each} onChange={setEach} />
        <Check label="Delete the pages from this document after extracting" checked={deleteAfter} onChange={setDeleteAfter} />
      </Section>
      {!scope.error && <Note>{outcomeText(scope.ids.length, each)}</Note>}
      <AttachedFilesNote docId={docId} />
      <NewFileNotices docId={docId} />
    </ToolDialog>
  );
}
