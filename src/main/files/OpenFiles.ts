// The files that are open in the program, which no save under another name and none into a folder ever replaces.
import { resolve } from 'node:path';
import { identify } from './disk';

export type OpenTest = (path: string) => Promise<boolean>;

export class OpenFiles {
  private inTabs: string[] = [];
  /** Read or saved since the window last reported its tabs. */
  private noted: string[] = [];

  constructor(private readonly platform: string = process.platform) {}

  note(path: string): void {
    this.noted.push(resolve(path));
  }

  /** The files of all tabs, that of the tab in front first. */
  report(paths: string[]): void {
    this.inTabs = paths.map(path => resolve(path));
    this.noted = [];
  }

  /** That of the tab in front. */
  first(): string | undefined {
    return this.inTabs[0] ?? this.noted[0];
  }

  /** Whether `target` is the file of a tab other than the one whose file is `own`. */
  async isOpenInTab(target: string, own?: string): Promise<boolean> {
    return (await this.testAgainst(this.inTabs.filter(path => path !== own)))(target);
  }

  /** A test against what is open at this moment. */
  check(): Promise<OpenTest> {
    return this.testAgainst([...this.inTabs, ...this.noted]);
  }

  private async testAgainst(paths: string[]): Promise<OpenTest> {
    const open = await Promise.all(paths.map(path => identify(path, this.platform)));
    return async path => {
      const { real, id } = await identify(path, this.platform);
      return open.some(file => file.real === real || (id !== undefined && file.id === id));
    };
  }
}
