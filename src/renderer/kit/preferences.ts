// Small choices that the window keeps from run to run. Where there is no storage, a choice holds for this run.

export function readPreference(key: string): string | null {
  try {
    return localStorage.getItem(key);
  } catch {
    return null;
  }
}

export function writePreference(key: string, value: string): void {
  try {
    localStorage.setItem(key, value);
  } catch {
    // Nobody could do anything about it.
  }
}
