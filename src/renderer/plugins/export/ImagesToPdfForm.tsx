// "Create PDF from images": puts the chosen image files on pages, and opens them as a new document.
import { Images } from 'lucide-react';
import { useRef, useState } from 'react';
import type { ImagesToPdfRequest } from '../../../shared/operations/export';
import { pageCountText, plural } from '../../../shared/plural';
import { bridge } from '../../bridge';
import { createEngineClient } from '../../engine-client/createEngineClient';
import type { PluginContext } from '../../host/types';
import { Button } from '../../kit/Button';
import { Select, type Option } from '../../kit/choices';
import { DialogForm } from '../../kit/dialogs/DialogForm';
import { openDialog } from '../../kit/dialogs/openDialog';
import { errorText } from '../../kit/errorText';
import { Field, Progress } from '../../kit/forms';
import { Note } from '../../kit/messages';
import { safeBaseName } from '../../services/export/exportNames';
import { useExportRun, type ExportProgress } from '../../services/export/useExportRun';
import { shell } from '../../state/windowHooks';
import { blankPdf } from './blankPdf';
import { ImageList, type ImageItem } from './ImageList';
import './export.css';

type PageSize = ImagesToPdfRequest['pageSize'];

const PAGE_SIZES: Option<PageSize>[] = [
  ['fit', 'Same as each image'],
  ['a4', 'A4'],
  ['letter', 'Letter'],
];
/** By points. */
const MARGINS: Option<number>[] = [
  [0, 'None'],
  [18, 'Small (6 mm)'],
  [36, 'Medium (13 mm)'],
  [72, 'Large (25 mm)'],
];

export function createPdfFromImages(context: PluginContext): Promise<void> {
  return openDialog('Create PDF from images', close => <ImagesToPdfForm context={context} close={close} />, { wide: true });
}

function ImagesToPdfForm({ context: { ui }, close }: { context: PluginContext; close(): void }) {
  const [images, setImages] = useState<ImageItem[]>([]);
  const [pageSize, setPageSize] = useState<PageSize>('a4');
  const [margin, setMargin] = useState(18);
  const { progress, error, setError, run } = useExportRun();
  const lastId = useRef(0);

  async function addImages(): Promise<void> {
    setError('');
    const picked = await bridge.p4b.pickFiles({ purpose: 'images' });
    const added = picked.map(({ name, bytes }) => ({ id: ++lastId.current, name, bytes }));
    setImages(before => [...before, ...added]);
  }

  async function create(signal: AbortSignal, show: (progress: ExportProgress) => void): Promise<void> {
    if (!shell.openBytes) throw new Error('Opening new documents is not available.');
    const showDone = (done: number) => show({ label: 'Adding images', done, total: images.length });
    showDone(0);
    const { bytes, pageCount, failed } = await build(
      { images, pageSize, margin: pageSize === 'fit' ? 0 : margin },
      signal,
      showDone,
    );
    await shell.openBytes(bytes, `${safeBaseName(images[0]!.name)}.pdf`);
    const next = failed.length ? `Skipped files that are not images: ${failed.join(', ')}.` : 'Save it to keep it.';
    ui.toast(`Created a PDF with ${pageCountText(pageCount)}. ${next}`);
    close();
  }

  function submit(): void {
    if (images.length) void run(create, () => {});
    else setError('Add at least one image.');
  }

  return (
    <DialogForm
      action="Create PDF"
      disabled={progress !== undefined || !images.length}
      error={error}
      onAction={submit}
      onClose={close}
    >
      <div className="inline apart">
        <Note>
          {images.length
            ? `${plural(images.length, 'image')}. Drag or use the arrows to change the order.`
            : 'PNG, JPEG, TIFF, GIF, BMP and WebP images.'}
        </Note>
        <Button onClick={() => addImages().catch(failure => setError(errorText(failure)))}>
          <Images />
          Add images
        </Button>
      </div>
      <ImageList images={images} onChange={setImages} />
      <Field label="Page size">
        <Select options={PAGE_SIZES} value={pageSize} onChange={setPageSize} />
      </Field>
      <Field label="Margin">
        <Select options={MARGINS} disabled={pageSize === 'fit'} value={margin} onChange={setMargin} />
      </Field>
      <Note>Photos are turned the right way up. Images are never enlarged beyond their own size on A4 or Letter pages.</Note>
      {progress && <Progress {...progress} />}
    </DialogForm>
  );
}

/** In a worker of its own, since no document need be open. */
async function build(request: Omit<ImagesToPdfRequest, 'docId'>, signal: AbortSignal, showDone: (done: number) => void) {
  const client = createEngineClient();
  signal.addEventListener('abort', () => client.terminate());
  try {
    const { docId } = await client.call('core.open', { bytes: blankPdf() });
    const onProgress = (data: unknown) => showDone((data as { done: number }).done);
    return await client.call('export.buildFromImages', { ...request, docId }, { onProgress });
  } finally {
    client.terminate();
  }
}
