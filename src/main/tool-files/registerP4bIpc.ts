// The requests by which the export and attachment tools write and read files that are not open documents.
import { basename } from 'node:path';
import type { Dialogs, FileFilter, OpenOptions } from '../../desktop/types';
import type { PickedFile } from '../../shared/files';
import type { Payload } from '../../shared/requests';
import { beginsWith, wholeBuffer } from '../files/bytes';
import { readWhole, statusOf } from '../files/disk';
import { folderNameOf, FolderTokens } from '../files/FolderTokens';
import type { OpenTest } from '../files/OpenFiles';
import { saveAtomically, type Verify } from '../files/writing/saveAtomically';
import { choosePathEndingIn, chooseUnopenedPath, PDF_FILTER } from '../files/writing/saveDialogs';
import { verifyPdf } from '../files/writing/verifyPdf';
import type { Handle } from '../handle';
import { safeFileName, saveUnderFreeName } from './exportNames';

type Kind = Payload<'p4b-save-as'>['kind'];

/**
 * The limit is 536,870,912 bytes for one pick as a whole, not for each file. A pick of exactly
 * that size still passes.
 */
const MAX_PICKED_BYTES = 512 * 2 ** 20;
const IMAGE_EXTENSIONS = ['png', 'jpg', 'jpeg', 'tif', 'tiff', 'bmp', 'gif', 'webp', 'jp2', 'jpx'];
/**
 * The keys are the kinds left once `pdf` and `any` are ruled out, because `verifier` looks the
 * signature up by kind. A new image kind needs an entry here as well as in `FILTERS`.
 */
const IMAGE_SIGNATURES = { png: Uint8Array.of(137, 80, 78, 71), jpeg: Uint8Array.of(255, 216) };

const FILTERS: Record<Kind, FileFilter> = {
  pdf: PDF_FILTER,
  png: { name: 'PNG image', extensions: ['png'] },
  jpeg: { name: 'JPEG image', extensions: ['jpg', 'jpeg'] },
  any: { name: 'All files', extensions: ['*'] },
};
const PICKING: Record<Payload<'p4b-pick-files'>['purpose'], OpenOptions> = {
  images: { title: 'Choose images', filters: [{ name: 'Images', extensions: IMAGE_EXTENSIONS }], multiple: true },
  any: { title: 'Choose files to attach', filters: [FILTERS.any], multiple: true },
};

/**
 * Both folder requests share this one `FolderTokens`: the page gets a token and a display name
 * from the first, and hands the token back to the second to say where to write.
 */
export function registerP4bIpc(handle: Handle, dialogs: Dialogs, openInTab: OpenTest): void {
  const tokens = new FolderTokens();

  handle('p4b-pick-folder', async () => {
    const folder = await dialogs.folder({ title: 'Choose a folder for the exported files' });
    return folder ? { token: tokens.rememberFolder(folder), name: folderNameOf(folder) } : null;
  });

  // No dialog is shown here, so one choice of a folder serves many files. The answer carries the
  // name that `saveUnderFreeName` settled on, which can differ from the one asked for.
  handle('p4b-write-file', async ({ token, name, bytes, kind, expectedPageCount }) => {
    const folder = tokens.folderOf(token);
    return {
      name: await saveUnderFreeName(folder, safeFileName(name), new Uint8Array(bytes), verifier(kind, expectedPageCount)),
    };
  });

  handle('p4b-save-as', async ({ suggestedName, bytes, kind, expectedPageCount }) => {
    const [filter, options] = [FILTERS[kind], { title: 'Save As', defaultPath: safeFileName(suggestedName) }];
    // The extension of `any` is `*`, which no name can be made to end in, so that kind gets the
    // plain save dialog. The others go through the helper that takes the wanted endings.
    const choose = () =>
      kind === 'any'
        ? dialogs.save({ ...options, filters: [filter] })
        : choosePathEndingIn(filter.extensions, dialogs, { ...options, filters: [filter] });
    const path = await chooseUnopenedPath(dialogs, choose, openInTab, name => ({
      message: `${name} is open in Pellix PDF.`,
      detail: 'Saving here would replace that document. Choose another name, or close it first.',
    }));
    // Without a path nothing is written, and the page gets null instead of an error.
    if (!path) return null;
    await saveAtomically(path, new Uint8Array(bytes), verifier(kind, expectedPageCount), { isDocument: true });
    return { name: basename(path) };
  });

  handle('p4b-pick-files', async ({ purpose }) => readPicked(await dialogs.open(PICKING[purpose])));
}

/**
 * Binds the kind and page count of one request into the check that the save functions run on the
 * written bytes. It rejects by throwing; `any` passes unchecked. A PDF without a page count fails
 * here, while a count of 0 is compared like any other.
 */
function verifier(kind: Kind, expectedPageCount: number | undefined): Verify {
  return async written => {
    if (kind === 'pdf') {
      if (expectedPageCount === undefined) throw new Error('The page count is needed to check the saved PDF.');
      await verifyPdf(written, expectedPageCount);
    } else if (kind !== 'any' && !beginsWith(written, IMAGE_SIGNATURES[kind])) {
      throw new Error('The image could not be written.');
    }
  };
}

/** Reads nothing before it knows that all of it fits. */
async function readPicked(paths: string[]): Promise<PickedFile[]> {
  const regular: string[] = [];
  let total = 0;
  // Sizes are added up before the first read. With two files of 300 MB the total goes from 300 to
  // 600, and the pick is refused with neither in memory. What isn't a regular file is skipped and
  // doesn't count.
  for (const path of paths) {
    const { isFile, size } = await statusOf(path);
    if (!isFile) continue;
    total += size;
    if (total > MAX_PICKED_BYTES) throw new Error('The chosen files are larger than 512 MB in total.');
    regular.push(path);
  }
  const picked: PickedFile[] = [];
  // The files are read one after another, in the order chosen, and only their base names go to the
  // page, not their paths.
  for (const path of regular) picked.push({ name: basename(path), bytes: wholeBuffer(await readWhole(path)) });
  return picked;
}
