// Keeps the links and files that were handed to the system.
import type { System } from '../types';

export class FakeSystem implements System {
  readonly openedLinks: string[] = [];
  readonly shownInFolder: string[] = [];

  async openLink(url: string): Promise<void> {
    this.openedLinks.push(url);
  }

  async showInFolder(path: string): Promise<void> {
    this.shownInFolder.push(path);
  }
}
