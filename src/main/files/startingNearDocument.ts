// Left to themselves, the system's dialogs start wherever the program was started.
import { homedir } from 'node:os';
import { basename, dirname, join, resolve } from 'node:path';
import type { Dialogs } from '../../desktop/types';
import { inTime, isTaken } from './disk';

/**
 * Dialogs that are given a mere name, or nothing, start in the folder of the document in front, else in the user's own. After a
 * pick, those for opening start there, until another document comes to the front.
 */
export function startingNearDocument(dialogs: Dialogs, documentPath: () => string | undefined): Dialogs {
  let lastPick: { folder: string; documentPath?: string } | undefined;
  let isOpening = false;
  function near(defaultPath = ''): string {
    const path = documentPath();
    return resolve(path ? dirname(path) : homedir(), defaultPath);
  }
  /** A dialog that starts on a drive which does not answer would never come up. */
  const answers = (path: string) =>
    inTime(
      isTaken(path).then(() => true),
      false,
    );

  return {
    async open(options) {
      // Only once it comes, it covers the window: a double-click on its button asks for another.
      if (isOpening) return [];
      isOpening = true;
      try {
        const document = documentPath();
        const isAsBefore = !options.defaultPath && lastPick?.documentPath === document;
        const defaultPath = (isAsBefore && lastPick?.folder) || near(options.defaultPath);
        const picked = await dialogs.open({ ...options, defaultPath: (await answers(defaultPath)) ? defaultPath : homedir() });
        if (picked[0]) lastPick = { folder: dirname(picked[0]), documentPath: document };
        return picked;
      } finally {
        isOpening = false;
      }
    },
    message: options => dialogs.message(options),
    async save(options) {
      const defaultPath = near(options.defaultPath);
      return dialogs.save({
        ...options,
        defaultPath: (await answers(defaultPath)) ? defaultPath : join(homedir(), basename(defaultPath)),
      });
    },
    async folder(options) {
      const defaultPath = near(options.defaultPath);
      return dialogs.folder({ ...options, defaultPath: (await answers(defaultPath)) ? defaultPath : homedir() });
    },
  };
}
