// The two ways to files whose pages are to be copied: the open dialog, and a drop from the desktop.
import type { FileHandle } from '../../../../shared/files';
import { readDropped } from '../../../app/fileDrops';
import { bridge } from '../../../bridge';
import { useApp } from '../../../state/store';
import { toast } from '../../../state/ui';
import { isUnsaved } from '../../../state/unsavedWork';
import { friendlyError } from '../pageTexts';

export interface FileToInsert {
  name: string;
  bytes: ArrayBuffer;
  /** Only of a file from the open dialog. */
  handle?: FileHandle;
}

const ACCEPTED = /\.(pdf|png|jpe?g)$/i;
const ACCEPTED_TYPES = ['application/pdf', 'image/png', 'image/jpeg'];

/** Empty when the dialog is cancelled. */
export async function pickFiles(): Promise<FileToInsert[]> {
  const chosen = (await bridge.openDialog().catch(error => toast(friendlyError(error)))) ?? [];
  const { tabs } = useApp.getState();
  const warnings = chosen
    .filter(({ handle }) => tabs.some(({ file, info }) => file.handle === handle && isUnsaved(info)))
    .map(({ name }) => `${name} is open with changes that are not saved yet. To add its pages with them, save it first.`);
  return readEach(chosen, async ({ name, handle }) => ({ name, handle, bytes: await bridge.readSource(handle) }), warnings);
}

export function readDroppedFiles(files: File[]): Promise<FileToInsert[]> {
  const isAccepted = ({ name, type }: File) => ACCEPTED.test(name) || ACCEPTED_TYPES.includes(type);
  const refused = files.filter(file => !isAccepted(file)).map(file => file.name);
  const refusals = refused.length ? [`Only PDF, PNG and JPEG files can be added as pages (skipped ${refused.join(', ')}).`] : [];
  return readEach(files.filter(isAccepted), async file => ({ name: file.name, bytes: await readDropped(file) }), refusals);
}

/** All that is left out is told together, since a toast takes the place of the one before. */
async function readEach<Source extends { name: string }>(
  sources: Source[],
  read: (source: Source) => Promise<FileToInsert>,
  complaints: string[] = [],
): Promise<FileToInsert[]> {
  const files: FileToInsert[] = [];
  for (const source of sources) {
    try {
      files.push(await read(source));
    } catch (error) {
      complaints.push(`Could not read ${source.name}: ${friendlyError(error)}`);
    }
  }
  if (complaints.length) toast(complaints.join(' '));
  return files;
}
