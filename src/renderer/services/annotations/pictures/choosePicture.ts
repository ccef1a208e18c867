// Asks the person for the picture of a signature or a stamp.
import { bridge } from '../../../bridge';

const MOST_BYTES = 15 * 1024 * 1024;

/** Null when no file was chosen. */
export async function choosePicture(): Promise<{ name: string; bytes: Uint8Array } | null> {
  const [file] = await bridge.p4b.pickFiles({ purpose: 'images' });
  if (!file) return null;
  if (file.bytes.byteLength > MOST_BYTES) throw new Error('This picture is too large (over 15 MB).');
  return { name: file.name, bytes: new Uint8Array(file.bytes) };
}
