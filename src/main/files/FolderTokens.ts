// The folders that the user has chosen. The window knows each by a token, never by its path.
import { randomUUID } from 'node:crypto';
import { basename } from 'node:path';

/** A drive's root has no name of its own. */
export const folderNameOf = (folder: string) => basename(folder) || folder;

export class FolderTokens {
  private readonly folders = new Map<string, string>();

  /** Beyond `most` folders, the oldest is forgotten. */
  constructor(private readonly most = Infinity) {}

  rememberFolder(folder: string): string {
    for (const [token, known] of this.folders) if (known === folder) return token;
    const token = randomUUID();
    this.folders.set(token, folder);
    if (this.folders.size > this.most) this.folders.delete(this.folders.keys().next().value!);
    return token;
  }

  folderOf(token: string): string {
    const folder = this.folders.get(token);
    if (folder === undefined) throw new Error('Choose the folder again.');
    return folder;
  }
}
