// The files that are open in the program, which saving into a folder never replaces.
import { stat } from 'node:fs/promises';
import { resolve } from 'node:path';
import { comparablePath } from './disk';

export type OpenTest = (path: string) => Promise<boolean>;

/** The same text for all hard links of a file; undefined on file systems without inode numbers. */
export function inodeOf({ dev, ino }: { dev: bigint; ino: bigint }): string | undefined {
  return ino ? `${dev}:${ino}` : undefined;
}

async function identify(path: string, platform: string): Promise<{ real: string; id?: string }> {
  const id = await stat(path, { bigint: true }).then(inodeOf, () => undefined);
  return { real: await comparablePath(path, platform), id };
}

export class OpenFiles {
  private open = new Set<string>();

  constructor(private readonly platform: string = process.platform) {}

  /** A file that the window has read or saved since it last reported. */
  note(path: string): void {
    this.open.add(resolve(path));
  }

  /** All files that are open now, that of the tab in front first. */
  report(paths: string[]): void {
    this.open = new Set(paths.map(path => resolve(path)));
  }

  paths(): string[] {
    return [...this.open];
  }

  /** A test against what is open at this moment. */
  async check(): Promise<OpenTest> {
    const open = await Promise.all(this.paths().map(path => identify(path, this.platform)));
    return async path => {
      const { real, id } = await identify(path, this.platform);
      return open.some(file => file.real === real || (id !== undefined && file.id === id));
    };
  }
}
