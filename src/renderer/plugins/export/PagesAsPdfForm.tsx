// "Save pages as PDF": the chosen pages as a file of their own.
import { pageCountText } from '../../../shared/plural';
import { bridge } from '../../bridge';
import type { PluginContext } from '../../host/types';
import { DialogForm } from '../../kit/dialogs/DialogForm';
import { openDialog } from '../../kit/dialogs/openDialog';
import { Progress } from '../../kit/forms';
import { Note } from '../../kit/messages';
import { AttachedFilesNote } from '../../services/export/AttachedFilesNote';
import { partFileName } from '../../services/export/exportNames';
import { PagePicker, usePages } from '../../services/export/PagePicker';
import { NewFileNotices } from '../../services/export/NewFileNotices';
import { useExportRun, type ExportProgress } from '../../services/export/useExportRun';
import { withIsolatedCopy } from '../../services/isolated-copy/withIsolatedCopy';
import { tabFor } from '../../state/store';

export function savePagesAsPdf(context: PluginContext, docId: string): Promise<void> {
  return openDialog('Save pages as PDF', close => <PagesAsPdfForm context={context} docId={docId} close={close} />);
}

function PagesAsPdfForm({ context, docId, close }: { context: PluginContext; docId: string; close(): void }) {
  const pages = usePages(docId, 'current');
  const { progress, error, run } = useExportRun();
  const { indices } = pages;

  async function save(signal: AbortSignal, show: (progress: ExportProgress) => void): Promise<void> {
    show({ label: 'Copying pages', done: 0, total: 0 });
    const { bytes, pageCount } = await withIsolatedCopy(context, docId, (client, copy) => {
      signal.throwIfAborted();
      signal.addEventListener('abort', () => client.terminate());
      return client.call('export.extractPages', { docId: copy.docId, pageIds: indices.map(index => copy.pages[index]!.id) });
    });
    signal.throwIfAborted();
    const label = pageCount === 1 ? `page ${indices[0]! + 1}` : pageCountText(pageCount);
    const suggestedName = partFileName(tabFor(docId)?.file.name ?? '', label);
    const saved = await bridge.p4b.saveAs({ suggestedName, bytes, kind: 'pdf', expectedPageCount: pageCount });
    if (!saved) return;
    context.ui.toast(`Saved ${pageCountText(pageCount)} as ${saved.name}.`);
    close();
  }

  return (
    <DialogForm
      action="Save as PDF"
      disabled={progress !== undefined || !indices.length}
      error={error}
      onAction={() => void run(save, () => {})}
      onClose={close}
    >
      <PagePicker pages={pages} />
      <Note>The chosen pages are copied into a new PDF in document order. This document is not changed.</Note>
      <AttachedFilesNote docId={docId} />
      <NewFileNotices docId={docId} />
      {progress && <Progress {...progress} />}
    </DialogForm>
  );
}
