// spelling.json: what the user has chosen about spelling. The words that the user added are in the runtime's word list.
import { isRecord, readJSON, writeJSON } from '../files/jsonFile';

export interface SpellingChoices {
  enabled: boolean;
  /** Null follows the system's languages. */
  languages: string[] | null;
  /** In the word list for one run only. They are noted here so that the next start can take them out after a crash. */
  ignored: string[];
}

export async function readSettings(file: string): Promise<SpellingChoices> {
  const stored = await readJSON(file, {});
  const { enabled, languages, ignored } = isRecord(stored) ? stored : {};
  return { enabled: enabled !== false, languages: cleanList(languages), ignored: cleanList(ignored) ?? [] };
}

/** After a failure the file is as it was, and the choices still hold for this run. */
export async function writeSettings(file: string, { enabled, languages, ignored }: SpellingChoices): Promise<void> {
  await writeJSON(file, { enabled, languages, ignored }).catch(() => {});
}

function cleanList(value: unknown): string[] | null {
  if (!Array.isArray(value)) return null;
  return [...new Set(value.filter((item): item is string => typeof item === 'string' && item !== ''))];
}
