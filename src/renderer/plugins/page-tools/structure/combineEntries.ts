// Joins files, and an open document among them, into the bytes of a new one.
import { hasCode, PASSWORD_REQUIRED } from '../../../../shared/errorCodes';
import type { PageFile, PageSource } from '../../../../shared/operations/pages';
import { unreadableText } from '../../../app/openDocuments';
import { pageSourceOf } from '../../../services/pages/commands/insertFiles';
import { pageContext } from '../../../services/pages/pageContext';
import { pageOp } from '../../../services/pages/pageOp';
import { friendlyError } from '../../../services/pages/pageTexts';
import { toast } from '../../../state/ui';

export interface CombineEntry {
  key: string;
  name: string;
  range: string;
  /** Empty for an open document. */
  bytes: ArrayBuffer;
  /** Of an open document: the entry stays with it, whichever tab comes to the front. */
  docId?: string;
  /** Why it can't be combined. */
  refusal?: string;
}

const ENCRYPT = new TextEncoder().encode('/Encrypt');

/** So that nobody puts fifty files in order around one that needs its password. */
export async function refusalOf(bytes: ArrayBuffer): Promise<string | undefined> {
  if (!mayBeEncrypted(new Uint8Array(bytes))) return undefined;
  const { engine } = pageContext();
  try {
    const { docId } = await engine.call('core.open', { bytes: bytes.slice(0), helper: true });
    await engine.call('core.close', { docId });
    return undefined;
  } catch (error) {
    return hasCode(error, PASSWORD_REQUIRED) ? friendlyError(error) : undefined; // others are told when it is combined
  }
}

/** Quickly, for the many that aren't: this name never stands in what is encrypted or packed. */
function mayBeEncrypted(file: Uint8Array): boolean {
  for (let at = file.indexOf(ENCRYPT[0]!); at >= 0; at = file.indexOf(ENCRYPT[0]!, at + 1)) {
    if (ENCRYPT.every((byte, offset) => file[at + offset] === byte)) return true;
  }
  return false;
}

/** Null after a failure, which has been told. */
export async function combineEntries(
  entries: CombineEntry[],
  bookmarks: boolean,
  options: { tell(failure: string): void; signal: AbortSignal },
): Promise<PageFile | null> {
  // The engine works only inside a document: without an open one, the first file is opened for that long.
  const working = entries.find(entry => entry.docId) ?? entries[0]!;
  const docId = working.docId ?? (await openTemporarily(working));
  if (!docId) return null;
  try {
    return await pageOp('pages.combine', { docId, sources: entries.map(sourceOf), bookmarks, labels: true }, options);
  } finally {
    if (!working.docId)
      void pageContext()
        .engine.call('core.close', { docId })
        .catch(() => {});
  }
}

/** Also the file that was opened for the work goes as a file, since a photo is fitted to the pages around it. */
function sourceOf(entry: CombineEntry): PageSource {
  const pages = entry.range.trim() || undefined;
  return entry.docId ? { name: entry.name, pages, useOpenDocument: true } : pageSourceOf(entry, { pages });
}

async function openTemporarily({ name, bytes }: CombineEntry): Promise<string | null> {
  try {
    return (await pageContext().engine.call('core.open', { bytes: bytes.slice(0), unsaved: true })).docId;
  } catch (error) {
    toast(unreadableText(name, error) ?? `Could not open ${name}: ${friendlyError(error)}`);
    return null;
  }
}
