// Serves the interface's files on app://renderer/. Every problem becomes a status, never a failure.
import { readdir, readFile } from 'node:fs/promises';
import { extname, isAbsolute, join, relative, resolve } from 'node:path';
import type { Scheme, Served } from '../desktop/types';

const SCHEME = 'app';
export const START_PAGE = `${SCHEME}://renderer/`;

export const CSP = [
  "default-src 'self'",
  "script-src 'self' 'wasm-unsafe-eval'",
  "worker-src 'self' blob:",
  "connect-src 'self'",
  "img-src 'self' data: blob:",
  "style-src 'self' 'unsafe-inline'",
  "font-src 'self' data:",
  "object-src 'none'",
  "frame-src 'none'",
  "base-uri 'none'",
].join('; ');

const FILE_HEADERS = {
  'Content-Security-Policy': CSP,
  'X-Content-Type-Options': 'nosniff',
  // With these two the browser lets the workers of a large document share its bytes.
  'Cross-Origin-Opener-Policy': 'same-origin',
  'Cross-Origin-Embedder-Policy': 'require-corp',
  // The browser asks the user about these although every permission is refused.
  'Permissions-Policy': 'bluetooth=(), display-capture=(), hid=(), serial=(), usb=()',
};

const MEDIA_TYPES: Record<string, string> = {
  '.html': 'text/html; charset=utf-8',
  '.js': 'text/javascript',
  '.css': 'text/css',
  '.wasm': 'application/wasm',
  '.json': 'application/json',
  '.svg': 'image/svg+xml',
  '.png': 'image/png',
  '.ttf': 'font/ttf',
  '.woff2': 'font/woff2',
};

/** By their paths. */
type Kept = Map<string, Buffer>;

/**
 * `serveFonts` answers for the addresses of this computer's fonts. Answers the function that takes the code into memory. Much of it is fetched only when it is needed, and by then the program may
 * have been updated under an open window: parts of two versions don't fit together.
 */
export function installProtocol(
  scheme: Scheme,
  rendererRoot: string,
  serveFonts: (url: URL) => Promise<Served | undefined> = async () => undefined,
): () => Promise<void> {
  const kept: Kept = new Map();
  scheme.serve(async url => {
    const address = new URL(url);
    if (address.host !== 'renderer') return refusal(404, 'Not found');
    return (await serveFonts(address)) ?? serveFile(rendererRoot, address.pathname, kept);
  });
  return async () => {
    const files = (await readdir(rendererRoot)).filter(name => /\.(js|css)$/.test(name)).map(name => join(rendererRoot, name));
    await Promise.all(files.map(async file => kept.set(file, await readFile(file))));
  };
}

async function serveFile(root: string, encodedPath: string, kept: Kept): Promise<Served> {
  const path = decode(encodedPath);
  if (path === undefined) return refusal(400, 'Bad path');
  if (path.includes('\0') || path.split('/').includes('..')) return refusal(403, 'Forbidden');
  const file = resolve(root, path === '/' ? 'index.html' : `.${path}`);
  const fromRoot = relative(root, file);
  if (fromRoot.startsWith('..') || isAbsolute(fromRoot)) return refusal(403, 'Forbidden');
  try {
    return {
      status: 200,
      headers: { 'Content-Type': mime(file), ...FILE_HEADERS },
      body: kept.get(file) ?? (await readFile(file)),
    };
  } catch {
    return refusal(404, 'Not found');
  }
}

function decode(path: string): string | undefined {
  try {
    return decodeURIComponent(path);
  } catch {
    return undefined;
  }
}

function mime(path: string): string {
  return MEDIA_TYPES[extname(path).toLowerCase()] ?? 'application/octet-stream';
}

function refusal(status: number, text: string): Served {
  return { status, body: Buffer.from(text) };
}
