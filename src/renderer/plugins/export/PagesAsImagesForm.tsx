// "Export pages as images": writes the chosen pages into a folder, one PNG or JPEG file each.
import { useState } from 'react';
import type { PageInfo } from '../../../shared/documents';
import type { ChosenPlace } from '../../../shared/files';
import type { ImageFormat } from '../../../shared/operations/export';
import { pageCountText, plural } from '../../../shared/plural';
import { bridge } from '../../bridge';
import type { Engine } from '../../engine-client/types';
import type { PluginContext } from '../../host/types';
import { Button } from '../../kit/Button';
import { Select, type Option } from '../../kit/choices';
import { DialogForm } from '../../kit/dialogs/DialogForm';
import { openDialog } from '../../kit/dialogs/openDialog';
import { errorText } from '../../kit/errorText';
import { Field, Progress } from '../../kit/forms';
import { SegmentedControl } from '../../kit/groups';
import { Slider } from '../../kit/inputs';
import { Note } from '../../kit/messages';
import { eachPageOfCopy } from '../../services/export/eachPageOfCopy';
import { exportFileName, USUAL_PATTERN } from '../../services/export/exportNames';
import { PagePicker, usePages } from '../../services/export/PagePicker';
import { NewFileNotices } from '../../services/export/NewFileNotices';
import { useExportRun, type ExportProgress } from '../../services/export/useExportRun';
import { withIsolatedCopy } from '../../services/isolated-copy/withIsolatedCopy';
import { queueOf } from '../../state/engine';
import { tabFor } from '../../state/store';

type FormatName = Uppercase<ImageFormat>;

const FORMATS: Record<FormatName, { format: ImageFormat; extension: string; hasQuality?: true }> = {
  PNG: { format: 'png', extension: 'png' },
  JPEG: { format: 'jpeg', extension: 'jpg', hasQuality: true },
};
const USES: Record<number, string> = { 150: ' (screen and email)', 300: ' (print)' };
const RESOLUTIONS = [72, 96, 150, 200, 300, 600].map((dpi): Option<number> => [dpi, `${dpi} dpi${USES[dpi] ?? ''}`]);

export async function exportPagesAsImages(context: PluginContext, docId: string): Promise<void> {
  if (!(await queueOf(docId).read(() => true))) return;
  await openDialog('Export pages as images', close => <PagesAsImagesForm context={context} docId={docId} close={close} />);
}

function PagesAsImagesForm({ context, docId, close }: { context: PluginContext; docId: string; close(): void }) {
  const [formatName, setFormatName] = useState<FormatName>('PNG');
  const [dpi, setDpi] = useState(150);
  const [quality, setQuality] = useState(90);
  const [pattern, setPattern] = useState(USUAL_PATTERN);
  const [folder, setFolder] = useState<ChosenPlace>();
  const pages = usePages(docId, 'current');
  const { progress, error, setError, run, cancel } = useExportRun();
  const { format, extension, hasQuality } = FORMATS[formatName];
  const { indices, pageCount } = pages;
  const tab = tabFor(docId);
  const nameOf = (index: number) =>
    exportFileName(pattern, {
      documentName: tab?.file.name ?? '',
      pageIndex: index,
      pageCount,
      label: tab?.info.pages[index]?.label,
      extension,
    });

  function chooseFolder(): void {
    bridge.p4b.pickFolder().then(
      chosen => {
        if (!chosen) return;
        setFolder(chosen);
        setError('');
      },
      failure => setError(errorText(failure)),
    );
  }

  function submit(): void {
    if (!folder) return setError('Choose a folder for the images.');
    const { token, name: folderName } = folder;
    let written = 0;

    async function writeAll(signal: AbortSignal, show: (progress: ExportProgress) => void): Promise<void> {
      const showWritten = () => show({ label: 'Exporting pages', done: written, total: indices.length });
      async function write(engine: Engine, docId: string, { id: pageId, index }: PageInfo): Promise<void> {
        const { bytes } = await engine.call('export.renderPage', { docId, pageId, dpi, format, quality }, { signal });
        signal.throwIfAborted();
        await bridge.p4b.writeFile({ token, name: nameOf(index), bytes, kind: format });
        written++;
        showWritten();
      }

      showWritten();
      // For a single page a copy would cost more than the drawing.
      const leftOut =
        indices.length === 1
          ? await write(context.engine, docId, tab!.info.pages[indices[0]!]!).then(() => [])
          : await withIsolatedCopy(context, docId, (client, copy) =>
              eachPageOfCopy(copy, indices, signal, page => write(client, copy.docId, page)),
            );
      context.ui.toast(`Exported ${plural(written, 'image')} to ${folderName}.${leftOutText(leftOut.length)}`);
      close();
    }

    void run(writeAll, () => context.ui.toast(`Export cancelled after ${plural(written, 'image')}.`));
  }

  if (progress) {
    return (
      <div className="body">
        <Progress {...progress} onCancel={cancel} />
      </div>
    );
  }
  return (
    <DialogForm
      action={indices.length > 1 ? `Export ${indices.length} pages` : 'Export page'}
      disabled={!indices.length}
      error={error}
      onAction={submit}
      onClose={close}
    >
      <Field label="Format">
        <SegmentedControl
          label="Format"
          options={Object.keys(FORMATS) as FormatName[]}
          value={formatName}
          onChange={name => setFormatName(name)}
        />
      </Field>
      <Field label="Resolution">
        <Select options={RESOLUTIONS} value={dpi} onChange={setDpi} />
      </Field>
      {hasQuality && (
        <Field label={`${formatName} quality ${quality}`}>
          <Slider
            aria-label={`${formatName} quality`}
            min={10}
            max={100}
            value={quality}
            onChange={event => setQuality(Number(event.target.value))}
          />
        </Field>
      )}
      <PagePicker pages={pages} />
      <Field label="Folder">
        <span className="inline">
          <Button onClick={chooseFolder}>Choose folder</Button>
          <span className={folder ? 'cut' : 'cut muted'} title={folder?.name}>
            {folder?.name ?? 'No folder chosen'}
          </span>
        </span>
      </Field>
      <Field label="File names">
        <input
          aria-label="File name pattern"
          spellCheck={false}
          value={pattern}
          onChange={event => setPattern(event.target.value)}
        />
      </Field>
      <Note>
        {`Use {name} for the document name, {page} for the page number and {label} for the page label. Example: ${nameOf(indices[0] ?? 0)}. Existing files are never replaced.`}
      </Note>
      <NewFileNotices docId={docId} />
    </DialogForm>
  );
}

function leftOutText(count: number): string {
  return count ? ` ${pageCountText(count)} could not be drawn and ${count === 1 ? 'was' : 'were'} left out.` : '';
}
