// Whether there is room in a file system. On a full one the browser's writes fail, and it then shows a bubble of its own, which
// takes the keyboard from whatever program has it.
import { statfs } from 'node:fs/promises';

/** Others need some of it, too. */
const SPARE_BYTES = 16 * 2 ** 20;

export async function hasRoom(folder: string, size = 0): Promise<boolean> {
  const { bavail, bsize } = await statfs(folder);
  return bavail * bsize > size + SPARE_BYTES;
}
