// "Export to Word": asks for the pages and the place, converts them on a copy, and tells what came of it.
import { useState } from 'react';
import type { PageLayout } from '../../../shared/word/pageLayout';
import { bridge } from '../../bridge';
import type { PluginContext } from '../../host/types';
import { Button } from '../../kit/Button';
import { DialogForm } from '../../kit/dialogs/DialogForm';
import { openDialog } from '../../kit/dialogs/openDialog';
import { Progress } from '../../kit/forms';
import { Note } from '../../kit/messages';
import { eachPageOfCopy } from '../../services/export/eachPageOfCopy';
import { safeBaseName } from '../../services/export/exportNames';
import { PagePicker, usePages } from '../../services/export/PagePicker';
import { NewFileNotices } from '../../services/export/NewFileNotices';
import { useExportRun, type ExportProgress } from '../../services/export/useExportRun';
import { withIsolatedCopy } from '../../services/isolated-copy/withIsolatedCopy';
import { tabFor } from '../../state/store';
import { exportNotes } from './exportNotes';

/**
 * The token from the choice of the place outlives the export, because the last screen needs it to
 * show the file in its folder.
 */
interface Finished {
  name: string;
  token: string;
  notes: string[];
}

export function exportToWord(context: PluginContext, docId: string): Promise<void> {
  return openDialog('Export to Word', close => <WordForm context={context} docId={docId} close={close} />);
}

function WordForm({ context, docId, close }: { context: PluginContext; docId: string; close(): void }) {
  const pages = usePages(docId, 'all');
  const [finished, setFinished] = useState<Finished>();
  const { progress, error, run, cancel } = useExportRun();

  // Works in a fixed order: choose the place, read each page on a copy, build the file there,
  // write it, then show the outcome. Errors aren't caught here; they go to the run that called it.
  async function convert(signal: AbortSignal, show: (progress: ExportProgress) => void): Promise<void> {
    // Serves twice: as the suggested file name and as the title given to the Word file. A tab that
    // is gone gives an empty name to start from.
    const title = safeBaseName(tabFor(docId)?.file.name ?? '');
    // Asked before the copy is made, so backing out costs no work. Without a place it returns
    // quietly and nothing is written.
    const place = await bridge.word.choose({ suggestedName: `${title}.docx` });
    if (!place) return;
    const showReading = (done: number) => show({ label: 'Reading pages', done, total: pages.indices.length });
    showReading(0);
    const { bytes, notes } = await withIsolatedCopy(context, docId, async (client, copy) => {
      const layouts: PageLayout[] = [];
      // Pages are read one after another into layouts, and those that couldn't be read come back
      // as leftOut. So one bad page doesn't cost the whole export; the notes name it instead.
      const leftOut = await eachPageOfCopy(copy, pages.indices, signal, async ({ id: pageId }, position) => {
        showReading(position);
        layouts.push(await client.call('word.page', { docId: copy.docId, pageId }, { signal }));
      });
      // If all pages were left out there is nothing to build. Thrown here, it ends the export
      // before an empty file can be written.
      if (!layouts.length) throw new Error('No page could be read.');
      // Building reports no steps, so the total is 0.
      show({ label: 'Writing the Word file', done: 0, total: 0 });
      const built = await client.call('word.build', { docId: copy.docId, pages: layouts, title }, { signal });
      // The notes are made here because they need the layouts, which don't leave this callback;
      // only the bytes and the finished sentences do.
      return { bytes: built.bytes, notes: exportNotes(layouts, leftOut) };
    });
    // The last point at which a cancel counts, for the write below takes no signal. Without this
    // check, a cancel that came while the copy was being closed could still leave a file behind.
    signal.throwIfAborted();
    // The token says where to write. The name shown afterwards is the one that the write gives
    // back, not the one suggested above.
    const { name } = await bridge.word.write({ token: place.token, bytes });
    setFinished({ name, token: place.token, notes });
  }

  // Asked before progress, so a finished export shows its outcome even if progress is still set.
  if (finished) return <Outcome {...finished} close={close} />;
  if (progress) {
    return (
      <div className="body">
        <Progress {...progress} onCancel={cancel} />
      </div>
    );
  }
  return (
    <DialogForm
      action="Export"
      disabled={!pages.indices.length}
      error={error}
      onAction={() => run(convert, () => context.ui.toast('Export to Word cancelled.'))}
      onClose={close}
    >
      <PagePicker pages={pages} />
      <Note>
        Text, headings, lists and tables become text you can edit in Word. Photos and drawings come out as pictures. This document
        is not changed.
      </Note>
      <NewFileNotices docId={docId} />
    </DialogForm>
  );
}

/**
 * Each note's text is its key, so the notes must differ from one another. If the folder can't be
 * shown, that is only logged: the file has been saved by then.
 */
function Outcome({ name, token, notes, close }: Finished & { close(): void }) {
  return (
    <>
      <div className="body">
        <p role="status">Saved {name}.</p>
        {notes.map(note => (
          <Note key={note}>{note}</Note>
        ))}
      </div>
      <footer>
        <Button onClick={() => bridge.word.reveal({ token }).catch(console.error)}>Show in folder</Button>
        <Button className="primary" autoFocus onClick={() => close()}>
          Close
        </Button>
      </footer>
    </>
  );
}
