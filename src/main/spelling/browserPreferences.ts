// Sees to it that the browser's preferences neither send text to an online spelling service nor impose dictionaries.
import { copyFile, readFile, rm, writeFile } from 'node:fs/promises';
import { dirname } from 'node:path';
import { beginsWith } from '../files/bytes';
import { makePrivateFolder } from '../files/disk';
import { isRecord } from '../files/jsonFile';
import { sameBytesAs, saveAtomically } from '../files/writing/saveAtomically';

const NO_SETTINGS = '{}';
const BYTE_ORDER_MARK = Uint8Array.of(0xef, 0xbb, 0xbf);
/** Well below the 200 at which the browser gives up. */
const DEEPEST_NESTING = 100;
const HALF_A_CHARACTER = /\p{Surrogate}/u;

/** Answers whether the file is safe afterwards. One that makes no sense is set aside as "Preferences.bad". */
export async function cleanBrowserPreferences(file: string): Promise<boolean> {
  const bytes = await readFile(file).catch(() => null);
  const plain = bytes && plainSettings(bytes);
  if (!plain) {
    if (bytes) await copyFile(file, `${file}.bad`).catch(() => {});
    return putSettings(file, NO_SETTINGS);
  }
  const hasChanged = makeSafe(plain.settings.spellcheck);
  return hasChanged || plain.isMarked ? putSettings(file, JSON.stringify(plain.settings)) : true;
}

function plainSettings(bytes: Uint8Array): { settings: Record<string, unknown>; isMarked: boolean } | null {
  try {
    // The decoder drops one byte-order mark, and no more.
    const settings: unknown = JSON.parse(new TextDecoder('utf-8', { fatal: true }).decode(bytes));
    if (!isRecord(settings) || !browserCanRead(settings)) return null;
    return { settings, isMarked: beginsWith(bytes, BYTE_ORDER_MARK) };
  } catch {
    return null;
  }
}

/** It is stricter than `JSON.parse`. After a file that it refuses it runs on its defaults, and asks for a dictionary online. */
function browserCanRead(value: unknown, depth = 0): boolean {
  if (typeof value === 'string') return !HALF_A_CHARACTER.test(value);
  if (typeof value !== 'object' || value === null) return true;
  const keysAndValues = Object.entries(value).flat();
  return depth < DEEPEST_NESTING && keysAndValues.every(inner => browserCanRead(inner, depth + 1));
}

/** Answers whether there was anything to change. */
function makeSafe(spellcheck: unknown): boolean {
  if (!isRecord(spellcheck)) return false;
  const { use_spelling_service: service = false, forced_dictionaries: forced = [] } = spellcheck;
  const usesService = service !== false;
  const forcesDictionaries = !Array.isArray(forced) || forced.length > 0;
  if (usesService) spellcheck.use_spelling_service = false;
  if (forcesDictionaries) spellcheck.forced_dictionaries = [];
  return usesService || forcesDictionaries;
}

/** Answers whether the file holds the text afterwards. */
async function putSettings(file: string, text: string): Promise<boolean> {
  const bytes = Buffer.from(text);
  try {
    await makePrivateFolder(dirname(file));
    await saveAtomically(file, bytes, sameBytesAs(bytes, 'The preferences were not written whole.'));
    return true;
  } catch {
    return makeAnew(file, text).catch(() => false);
  }
}

/** A file that can't be replaced may still let itself be deleted. */
async function makeAnew(file: string, text: string): Promise<boolean> {
  await rm(file, { force: true });
  await writeFile(file, text, { flag: 'wx', mode: 0o600 });
  return (await readFile(file, 'utf8')) === text;
}
