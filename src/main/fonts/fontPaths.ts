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
