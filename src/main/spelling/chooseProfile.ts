// Chooses the browser's profile for this run. When the usual one can't be made safe, a spare one inside it stands in:
// the user's words and the page's local storage are carried over, and brought back at a later start.
import { access, constants, rm, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { makePrivateFolder, unlessMissing } from '../files/disk';
import { isRecord, readJSON, writeJSON } from '../files/jsonFile';
import { fingerprint, putCopy } from './profileItems';

const SPARE_PROFILE = 'Spare profile';
const CARRIED = ['Custom Dictionary.txt', 'Custom Dictionary.txt.backup', 'Local Storage'];
/** Holds the fingerprint that each item had in the usual profile when it was carried over. */
const CARRIED_NOTE = 'pellix-carried-over.json';

/** All of a profile but its dictionaries lies one level down. */
const itemIn = (profile: string, name: string) => join(profile, 'Default', name);

/** Whether the browser's preferences, which are made safe just before it starts, can be written there. */
async function takesPreferences(profile: string): Promise<boolean> {
  try {
    await makePrivateFolder(join(profile, 'Default'));
    await access(join(profile, 'Default'), constants.W_OK);
    return (await unlessMissing(stat(itemIn(profile, 'Preferences'))))?.isFile() !== false;
  } catch {
    return false;
  }
}

/** Answers the folder of a safe profile, or null when there is none. The browser must not run yet. */
export async function chooseProfile(profile: string, moveProfile: (folder: string) => boolean): Promise<string | null> {
  const spare = join(profile, SPARE_PROFILE);
  if (await takesPreferences(profile)) {
    await bringBack(profile, spare);
    return profile;
  }
  if (!(await takesPreferences(spare)) || !moveProfile(spare)) return null;
  await carryOver(profile, spare);
  return spare;
}

async function readNote(spare: string): Promise<Map<string, unknown>> {
  const note = await readJSON(join(spare, CARRIED_NOTE), {});
  return new Map(Object.entries(isRecord(note) ? note : {}).filter(([, value]) => typeof value === 'string'));
}

async function carryOver(profile: string, spare: string): Promise<void> {
  const lastTime = await readNote(spare);
  const note: Record<string, string> = {};
  for (const name of CARRIED) {
    const now = await fingerprint(itemIn(profile, name));
    if (now === null) continue;
    // An item that was carried over like this before stays: the spare's may have changed since.
    if (now === lastTime.get(name) || (await putCopy(itemIn(profile, name), itemIn(spare, name)))) note[name] = now;
  }
  await writeJSON(join(spare, CARRIED_NOTE), note).catch(() => {});
}

/** An item that has changed in the usual profile meanwhile stays as it is. */
async function bringBack(profile: string, spare: string): Promise<void> {
  const note = await readNote(spare);
  const noted = CARRIED.filter(name => note.has(name));
  if (!noted.length) return;
  for (const name of noted) {
    const isUnchanged = (await fingerprint(itemIn(profile, name))) === note.get(name);
    if (isUnchanged) await putCopy(itemIn(spare, name), itemIn(profile, name));
  }
  await rm(join(spare, CARRIED_NOTE)).catch(() => {});
}
