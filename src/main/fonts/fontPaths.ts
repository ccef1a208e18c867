// Finds the font files that are installed on this computer.
import { execFile } from 'node:child_process';
import { readdir } from 'node:fs/promises';
import { homedir } from 'node:os';
import { extname, join, posix, win32 } from 'node:path';
import { promisify } from 'node:util';

const FONT_EXTENSIONS = ['.ttf', '.otf', '.ttc', '.otc'];
const DEEPEST_LEVEL = 4;

/** Given `folders` replace both fontconfig's index and the platform's folders. */
export async function fontPaths(platform: string, folders?: string[]): Promise<Set<string>> {
  const indexed = platform === 'linux' && !folders ? await askFontconfig().catch(() => undefined) : undefined;
  if (indexed) return indexed;
  const found = new Set<string>();
  for (const folder of folders ?? fontFolders(platform, process.env, homedir())) await walk(folder, found, 0);
  return found;
}

/** Of each face that has all the letters: where it lies, its family and its style. It answers before a page's drawing would be given up. */
export async function facesWithLetters(
  letters: string,
): Promise<{ path: string; index: number; family: string; style: string }[]> {
  const codes = Array.from(letters, letter => letter.codePointAt(0)!.toString(16)).join(' ');
  const format = '%{file}\t%{index}\t%{family[0]}\t%{style[0]}\n';
  const { stdout } = await promisify(execFile)('fc-list', ['-f', format, `:charset=${codes}:fontformat=TrueType`], {
    timeout: 2000,
  });
  return stdout.split('\n').flatMap(line => {
    const [path, index, family, style = ''] = line.split('\t');
    // Higher ones are styles of a variable font.
    return path && family && Number(index) < 0x10000 ? [{ path, index: Number(index), family, style }] : [];
  });
}

async function askFontconfig(): Promise<Set<string>> {
  const { stdout } = await promisify(execFile)('fc-list', ['-f', '%{file}\n'], { timeout: 10_000, maxBuffer: 4_000_000 });
  return new Set(stdout.split('\n').filter(Boolean));
}

function fontFolders(platform: string, environment: NodeJS.ProcessEnv, home: string): string[] {
  if (platform === 'win32') {
    const { WINDIR = 'C:\\Windows', LOCALAPPDATA } = environment;
    const ofUser = LOCALAPPDATA ? [win32.join(LOCALAPPDATA, 'Microsoft', 'Windows', 'Fonts')] : [];
    return [win32.join(WINDIR, 'Fonts'), ...ofUser];
  }
  if (platform === 'darwin') {
    return ['/System/Library/Fonts', '/System/Library/Fonts/Supplemental', '/Library/Fonts', posix.join(home, 'Library/Fonts')];
  }
  return ['/usr/share/fonts', '/usr/local/share/fonts', posix.join(home, '.local/share/fonts')];
}

/** Follows no link, and skips a folder that cannot be read. */
async function walk(folder: string, found: Set<string>, depth: number): Promise<void> {
  for (const entry of await readdir(folder, { withFileTypes: true }).catch(() => [])) {
    const path = join(folder, entry.name);
    if (entry.isDirectory() && depth < DEEPEST_LEVEL) await walk(path, found, depth + 1);
    else if (entry.isFile() && FONT_EXTENSIONS.includes(extname(path).toLowerCase())) found.add(path);
  }
}
