// The font faces of this computer: listed once per run, and read when the text editor asks for one.
import { randomUUID } from 'node:crypto';
import type { FontEntry } from '../../shared/files';
import { faceBytes, faceNames, type FaceName } from './fontFile';
import { facesWithLetters, fontPaths } from './fontPaths';

const USUAL_STYLE = /^(regular|normal|book|roman|plain|bold|italic|oblique|bold italic|bold oblique)$/i;
const FILES_AT_ONCE = 32;

export class FontStore {
  private readonly faces = new Map<string, { path: string; index: number }>();
  private listed?: Promise<FontEntry[]>;

  /** Given `folders` are searched in place of the system's. */
  constructor(
    private readonly platform: string = process.platform,
    private readonly folders?: string[],
  ) {}

  list(): Promise<FontEntry[]> {
    return (this.listed ??= this.buildList());
  }

  async read(handle: string): Promise<Buffer> {
    const face = this.faces.get(handle);
    if (!face) throw new Error('Font is no longer available. Refresh the font list.');
    return faceBytes(face.path, face.index);
  }

  /** At once, where the system can tell it without a look at every font: the others are searched for seconds. */
  async withLetters(letters: string): Promise<FontEntry[]> {
    if (this.platform !== 'linux' || this.folders) return [];
    return (await facesWithLetters(letters)).map(({ path, index, family, style }) => {
      const known = [...this.faces].find(([, face]) => face.path === path && face.index === index);
      const handle = known?.[0] ?? randomUUID();
      this.faces.set(handle, { path, index });
      return { handle, family, style };
    });
  }

  private async buildList(): Promise<FontEntry[]> {
    const entries: FontEntry[] = [];
    const paths = [...(await fontPaths(this.platform, this.folders))];
    for (let start = 0; start < paths.length; start += FILES_AT_ONCE) {
      const files = await Promise.all(paths.slice(start, start + FILES_AT_ONCE).map(path => this.entriesInFile(path)));
      entries.push(...files.flat());
    }
    const { compare } = new Intl.Collator();
    return entries.sort((a, b) => compare(a.family, b.family) || this.rankOf(a) - this.rankOf(b) || compare(a.style, b.style));
  }

  private async entriesInFile(path: string): Promise<FontEntry[]> {
    const names = await faceNames(path).catch(() => []); // damaged, or of a kind that PDF text cannot be set in
    return names.flatMap((name, index) => this.entriesOf(name, path, index));
  }

  private entriesOf({ family, style }: FaceName, path: string, index: number): FontEntry[] {
    if (family.startsWith('.')) return []; // the system's own, hidden fonts
    const handle = randomUUID();
    this.faces.set(handle, { path, index });
    // Documents name a font without the blanks of its family.
    const spaceless = family.replace(/[\s-]+/g, '');
    const families = this.platform === 'darwin' && spaceless !== family ? [family, spaceless] : [family];
    return families.map(name => ({ handle, family: name, style }));
  }

  /** macOS gathers many styles under one family; the usual ones come first there. */
  private rankOf({ style }: FontEntry): number {
    return this.platform === 'darwin' && !USUAL_STYLE.test(style.trim()) ? 1 : 0;
  }
}
