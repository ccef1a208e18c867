// One document's last moments of work: a snapshot and a save. The tests cut it short and look at the disk.
import { join } from 'node:path';
import { bufferOf, type startFileRequests } from '../support/fileRequests';
import { pdfOfPages } from '../support/fixtures/pdfFile';

type Program = ReturnType<typeof startFileRequests>;

/** The file on the disk holds revision 0; revisions 1 and 2 exist only as snapshots. */
export const LAST_REVISION = 3;

export const revisionBytes = (revision: number) =>
  Buffer.from(pdfOfPages([{ text: `Revision ${revision}`, content: '% filling\n'.repeat(2000) }]));

export const placesIn = (folder: string) => ({
  userData: join(folder, 'data'),
  documents: join(folder, 'documents'),
  document: join(folder, 'documents', 'contract.pdf'),
});

export function takeSnapshot({ ask }: Program, revision: number): Promise<void> {
  return ask('recovery-write', { id: 'doc', name: 'contract.pdf', bytes: bufferOf(revisionBytes(revision)), revision });
}

export function saveLastRevision({ ask }: Program, handle: string) {
  const bytes = bufferOf(revisionBytes(LAST_REVISION));
  return ask('save-file', { handle, bytes, expectedPageCount: 1, recoveryId: 'doc', savedRevision: LAST_REVISION });
}
