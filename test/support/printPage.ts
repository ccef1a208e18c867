// A page as people save it from a browser: printed to PDF by the installed Chromium.
import { execFile } from 'node:child_process';
import { mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { findChromium } from '../../src/desktop/chromium/findChromium';

const OPTIONS = ['--headless', '--no-sandbox', '--disable-gpu', '--no-pdf-header-footer', '--allow-file-access-from-files'];

export async function printPage(html: string): Promise<Uint8Array> {
  const folder = await mkdtemp(join(tmpdir(), 'pellix-print-'));
  try {
    const [page, file] = [join(folder, 'page.html'), join(folder, 'page.pdf')];
    await writeFile(page, `<!doctype html><meta charset="utf-8">${html}`);
    await promisify(execFile)(findChromium(), [...OPTIONS, `--user-data-dir=${folder}`, `--print-to-pdf=${file}`, page]);
    return new Uint8Array(await readFile(file));
  } finally {
    await rm(folder, { recursive: true, force: true, maxRetries: 5 });
  }
}
