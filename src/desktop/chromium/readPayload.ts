// Fetches the buffers and the dropped files of a request from the page, and puts them where the page had them.
import { LARGE_BYTES, type PageRequest, type RequestMark } from '../../shared/bridgeMessages';
import { DroppedFile } from '../types';
import type { Browser } from './launchBrowser';
import type { Session } from './Pipe';
import type { RemoteReceiver } from './RemoteReceiver';

const PIECE_BYTES = 2 * 2 ** 20;
/** The browser encodes one piece while we decode another. */
const READERS = 4;

export function readPayload(browser: Browser, receiver: RemoteReceiver, { id, payload }: PageRequest): Promise<unknown> {
  const { page, handOverFolder } = browser;

  async function restore(value: unknown): Promise<unknown> {
    if (typeof value !== 'object' || value === null) return value;
    const mark = value as RequestMark;
    if ('$bytes' in mark) {
      const { $bytes: index, size } = mark;
      const write = () => receiver.ask('writeOut', id, index);
      const bytes = size >= LARGE_BYTES ? await handOverFolder.receive(size, write) : undefined;
      return bytes ?? receiver.withObject(receiver.call('attachment', id, index), blob => readBlob(page, blob, size));
    }
    if ('$dropped' in mark) {
      return receiver.withObject(receiver.call('attachment', id, mark.$dropped), file => findFile(page, file));
    }
    const entries: [string, unknown][] = [];
    for (const [key, member] of Object.entries(value)) entries.push([key, await restore(member)]);
    return Array.isArray(value) ? entries.map(([, member]) => member) : Object.fromEntries(entries);
  }

  return restore(payload);
}

async function findFile(page: Session, objectId: string): Promise<DroppedFile> {
  const { path } = await page.send('DOM.getFileInfo', { objectId });
  return new DroppedFile(path);
}

async function readBlob(page: Session, objectId: string, size: number): Promise<ArrayBuffer> {
  const bytes = new ArrayBuffer(size);
  if (size === 0) return bytes;
  const { uuid } = await page.send('IO.resolveBlob', { objectId });
  const handle = `blob:${uuid}`;
  let next = 0;

  async function readPieces(): Promise<void> {
    while (next < size) {
      const piece = Buffer.from(bytes, next, Math.min(PIECE_BYTES, size - next));
      next += piece.length;
      const { data, base64Encoded } = await page.send('IO.read', { handle, offset: piece.byteOffset, size: piece.length });
      if (piece.write(data, base64Encoded ? 'base64' : 'utf8') !== piece.length)
        throw new Error('The data did not arrive whole.');
    }
  }

  try {
    await Promise.all(Array.from({ length: READERS }, readPieces));
    return bytes;
  } finally {
    await page.send('IO.close', { handle });
  }
}
