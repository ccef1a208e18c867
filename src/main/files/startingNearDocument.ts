// Left to themselves, the system's dialogs start wherever the program was started.
import { homedir } from 'node:os';
import { dirname, resolve } from 'node:path';
import type { Dialogs } from '../../desktop/types';

/** Dialogs that are given a mere name, or nothing, start in the folder of the document in front, else in the user's own. */
export function startingNearDocument(dialogs: Dialogs, documentPath: () => string | undefined): Dialogs {
  function near(defaultPath = ''): string {
    const path = documentPath();
    return resolve(path ? dirname(path) : homedir(), defaultPath);
  }
  return {
    open: options => dialogs.open(options),
    message: options => dialogs.message(options),
    save: options => dialogs.save({ ...options, defaultPath: near(options.defaultPath) }),
    folder: options => dialogs.folder({ ...options, defaultPath: near(options.defaultPath) }),
  };
}
