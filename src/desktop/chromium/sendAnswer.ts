// Hands an answer to the page. Large buffers go as files, which the browser reads many times faster than messages.
import { randomUUID } from 'node:crypto';
import { copyFile, open, rm, unlink, writeFile, type FileHandle } from 'node:fs/promises';
import type { AnswerMark } from '../../shared/bridgeMessages';
import { FileAnswer } from '../types';
import type { Browser } from './launchBrowser';
import type { RemoteReceiver } from './RemoteReceiver';

const LARGE_BYTES = 256 * 1024;
/** The browser hangs up on a message of over 100 MB. */
const PIECE_LENGTH = 4 * 2 ** 20;

export async function sendAnswer(browser: Browser, receiver: RemoteReceiver, id: number, answer: unknown): Promise<void> {
  const large = new Set<ArrayBuffer | FileAnswer>();
  const inputs = new Map<unknown, number>();
  const memoryFiles: FileHandle[] = [];
  const copies: string[] = [];

  async function pathOf(content: ArrayBuffer | FileAnswer): Promise<string> {
    if (browser.isSnap) return copyForSnap(content);
    if (content instanceof FileAnswer) return content.path;
    const file = await openMemoryFile();
    memoryFiles.push(file);
    await file.writeFile(new Uint8Array(content));
    return `/proc/${process.pid}/fd/${file.fd}`;
  }

  async function copyForSnap(content: ArrayBuffer | FileAnswer): Promise<string> {
    const path = browser.handOverFolder.newPath();
    copies.push(path);
    await (content instanceof FileAnswer ? copyFile(content.path, path) : writeFile(path, new Uint8Array(content)));
    return path;
  }

  try {
    collectLarge(answer, large);
    for (const content of large) {
      // Where the system has no memory files, or they are full, the bytes travel in the message after all.
      const path = await pathOf(content).catch(() => (content instanceof FileAnswer ? content.path : undefined));
      if (path === undefined) continue;
      await fillInput(receiver, id, path);
      inputs.set(content, inputs.size);
    }
    const json = JSON.stringify({ answer }, (_, value: unknown) => markOf(value, inputs) ?? value);
    await sendInPieces(receiver, id, json);
  } finally {
    await Promise.all([...memoryFiles.map(file => file.close()), ...copies.map(path => rm(path, { force: true }))]);
  }
}

function collectLarge(value: unknown, found: Set<ArrayBuffer | FileAnswer>): void {
  if (value instanceof FileAnswer || (value instanceof ArrayBuffer && value.byteLength >= LARGE_BYTES)) found.add(value);
  else if (typeof value === 'object' && value !== null) for (const member of Object.values(value)) collectLarge(member, found);
}

function markOf(value: unknown, inputs: Map<unknown, number>): AnswerMark | undefined {
  const $input = inputs.get(value);
  if ($input !== undefined) return { $input };
  return value instanceof ArrayBuffer ? { $base64: Buffer.from(value).toString('base64') } : undefined;
}

/** In memory and without a name: a decrypted document never lies on a disk, and nothing stays when we are killed. */
async function openMemoryFile(): Promise<FileHandle> {
  const path = `/dev/shm/pellix-${randomUUID()}`;
  const file = await open(path, 'wx', 0o600);
  await unlink(path);
  return file;
}

function fillInput(receiver: RemoteReceiver, id: number, path: string): Promise<void> {
  return receiver.withObject(receiver.call('addInput', id), objectId =>
    receiver.page.send('DOM.setFileInputFiles', { objectId, files: [path] }),
  );
}

async function sendInPieces(receiver: RemoteReceiver, id: number, json: string): Promise<void> {
  let from = 0;
  for (; json.length - from > PIECE_LENGTH; from += PIECE_LENGTH) {
    await receiver.call('append', id, json.slice(from, from + PIECE_LENGTH));
  }
  await receiver.call('answer', id, json.slice(from));
}
