// Writes large data into the file where the main process finds it. Only a worker writes to a file directly.

/** What the page's types don't know, since only workers have it. */
interface OpenFile {
  truncate(size: number): void;
  write(bytes: ArrayBuffer, options: { at: number }): number;
}

async function openFile(): Promise<OpenFile> {
  const folder = await navigator.storage.getDirectory();
  const file = await folder.getFileHandle('hand-over', { create: true });
  return (file as unknown as { createSyncAccessHandle(): Promise<OpenFile> }).createSyncAccessHandle();
}

const opened = openFile();

/** Answers how many bytes were written. */
self.onmessage = async ({ data: { bytes, at } }: MessageEvent<{ bytes: ArrayBuffer; at: number }>) => {
  const written = await opened
    .then(file => {
      if (at === 0) file.truncate(0);
      return file.write(bytes, { at });
    })
    .catch(() => 0);
  self.postMessage(written);
};
