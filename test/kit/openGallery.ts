// Builds the page that shows the kit, and starts a browser for it. None of it is part of the program.
import { build, type Plugin } from 'esbuild';
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { chromium, type Page } from 'playwright-core';
import { findChromium } from '../../src/desktop/chromium/findChromium';
import { programFolder } from '../../src/main/programFolder';

const HTML = `<!doctype html><html lang="en"><meta charset="utf-8"><title>Pellix PDF kit</title>
<link rel="stylesheet" href="main.css"><div id="root"></div><script src="main.js"></script></html>`;

/** Lets the classes "hover", "press" and "focus" hold a state still, which the program's own style sheets have no use for. */
const heldStates: Plugin = {
  name: 'held-states',
  setup(bundler) {
    bundler.onLoad({ filter: /styles.\w+\.css$/ }, ({ path }) => ({
      loader: 'css',
      contents: readFileSync(path, 'utf8')
        .replace(/:hover\b/g, ':is(:hover, .hover)')
        .replace(/:active\b/g, ':is(:active, .press)')
        .replace(/:focus(-visible)?(?![\w-])/g, ':is($&, .focus)'),
    }));
  },
};

export async function openGallery({ visible = false } = {}): Promise<{ page: Page; close(): Promise<void> }> {
  const outdir = mkdtempSync(join(tmpdir(), 'pellix-kit-'));
  await build({
    entryPoints: [join(programFolder, 'test/kit/main.tsx')],
    outdir,
    bundle: true,
    jsx: 'automatic',
    loader: { '.woff2': 'file' },
    plugins: [heldStates],
  });
  writeFileSync(join(outdir, 'index.html'), HTML);

  const browser = await chromium.launch({ executablePath: findChromium(), headless: !visible });
  const page = await browser.newPage({ viewport: visible ? null : { width: 1440, height: 900 } });
  await page.goto(pathToFileURL(join(outdir, 'index.html')).href);
  return {
    page,
    async close() {
      await browser.close();
      rmSync(outdir, { recursive: true, force: true });
    },
  };
}
