// "Delete pages": the dialog is the confirmation.
import { useBusy } from '../../../kit/dialogs/useBusy';
import { Note } from '../../../kit/messages';
import { pageOp } from '../../../services/pages/pageOp';
import { groupedPlural } from '../../../services/pages/pageTexts';
import { toast } from '../../../state/ui';
import { ToolDialog } from '../parts/ToolDialog';
import { usePageScope } from '../parts/usePageScope';
import type { ToolProps } from '../ToolProps';

/**
 * The page scope supplies the ids, the picker and its error. The button is enabled only while the
 * scope has no error and at least one page would be left.
 */
export function DeletePagesDialog({ tab, close }: ToolProps) {
  const { docId, pageCount } = tab.info;
  const scope = usePageScope(tab, { allowAll: false, takesAway: true });
  const { busy, run } = useBusy();
  // Compares counts only. The message about it is held back while busy, because the page count can
  // fall under a running deletion: with 3 of 6 pages deleted, the 3 that are left would equal the
  // 3 chosen.
  const takesAll = scope.ids.length === pageCount;
  const counted = groupedPlural(scope.ids.length, 'page');

  async function deletePages(): Promise<void> {
    // Without a result the dialog stays open and no success is announced.
    if (!(await pageOp('pages.delete', { docId, pageIds: scope.ids }))) return;
    toast(`Deleted ${counted}. Undo with Ctrl+Z.`);
    close();
  }

  return (
    <ToolDialog
      title="Delete pages"
      action={scope.ids.length ? `Delete ${counted}` : 'Delete'}
      disabled={scope.error !== null || takesAll}
      error={takesAll && !busy && 'A document needs at least one page.'}
      busy={busy}
      onAction={() => run(deletePages)}
      onClose={close}
    >
      {scope.element}
      <Note>
        Bookmarks, links and form fields that only point to these pages are removed with them, and so are files that are attached
        only to these pages.
      </Note>
    </ToolDialog>
  );
}
