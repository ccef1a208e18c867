// Which drive a path lies on, found without touching any drive that may never answer.
import { readFileSync, readlinkSync, statSync } from 'node:fs';
import { dirname, join, resolve, sep } from 'node:path';

export interface Drive {
  /** Where it is mounted. */
  place: string;
  /** Whether its calls always end, because no network and no other program stands behind them. */
  isLocal: boolean;
  /** The path with all links followed that lie on local drives. */
  path: string;
}

const LOCAL_TYPES =
  /^(ext[234]|xfs|btrfs|bcachefs|f2fs|zfs|jfs|reiserfs|tmpfs|ramfs|overlay|squashfs|iso9660|udf|v?fat|exfat|ntfs3?|hfsplus|ecryptfs)$/;
const MOST_LINKS = 40;

export function driveOf(path: string, links = 0): Drive {
  const types = mountedTypes();
  const parts = resolve(path).split(sep).filter(Boolean);
  let [reached, place] = ['/', '/'];
  for (const [index, part] of parts.entries()) {
    if (!LOCAL_TYPES.test(types.get(place) ?? '')) break;
    reached = join(reached, part);
    if (types.has(reached)) place = reached;
    else {
      const linked = links < MOST_LINKS && readLink(reached);
      if (linked) return driveOf(resolve(dirname(reached), linked, ...parts.slice(index + 1)), links + 1);
    }
  }
  const isLocal = LOCAL_TYPES.test(types.get(place) ?? '') && !isPipe(resolve(path));
  return { place, isLocal, path: resolve(path) };
}

/** By the folder where it is mounted; of two there, the upper one counts. Empty where the system doesn't tell. */
function mountedTypes(): Map<string, string> {
  try {
    const lines = readFileSync('/proc/self/mountinfo', 'utf8').trimEnd().split('\n');
    return new Map(
      lines.map(line => {
        const [mount = '', source = ''] = line.split(' - ');
        const place = mount.split(' ')[4]!.replace(/\\(\d{3})/g, (_, code: string) => String.fromCharCode(parseInt(code, 8)));
        return [place, source.split(' ')[0]!];
      }),
    );
  } catch {
    return new Map();
  }
}

function readLink(path: string): string | undefined {
  try {
    return readlinkSync(path);
  } catch {
    return undefined;
  }
}

/** Whoever opens one waits until another program writes into it. */
function isPipe(path: string): boolean {
  try {
    return statSync(path).isFIFO();
  } catch {
    return false;
  }
}
