// Hands links to the user's browser and files to the file manager.
import { dirname, resolve } from 'node:path';
import { pathToFileURL } from 'node:url';
import type { System } from '../types';
import { runProgram, startProgram } from './runProgram';

export const system: System = {
  async openLink(url) {
    // A parsed address begins with its scheme, and so is never taken for an option.
    if (await startProgram('xdg-open', [new URL(url).href])) throw new Error('No program was found that opens this link.');
  },

  async showInFolder(path) {
    if (await selectInFileManager(path)) return;
    if (await startProgram('xdg-open', [dirname(resolve(path))])) throw new Error('No file manager was found.');
  },
};

async function selectInFileManager(path: string): Promise<boolean> {
  // Double quotes and backslashes are percent-encoded in the address, so it can't break out of its list.
  const items = `["${pathToFileURL(path).href}"]`;
  const call = [
    ...['call', '--session', '--timeout', '5'],
    ...['--dest', 'org.freedesktop.FileManager1', '--object-path', '/org/freedesktop/FileManager1'],
    ...['--method', 'org.freedesktop.FileManager1.ShowItems', items, '""'],
  ];
  return runProgram('gdbus', call).then(
    ({ code }) => code === 0,
    () => false,
  );
}
