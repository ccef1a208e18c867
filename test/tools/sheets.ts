// npm run sheets -- FOLDER [KIND…]: pictures of every dialog, panel, menu and tool state, in both themes and two sizes, laid side by side.
import { createCanvas, loadImage, type Image } from '@napi-rs/canvas';
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import type { Locator, Page } from 'playwright-core';
import { startApplication } from '../support/window/startApplication';
import {
  closeSurface,
  openSurface,
  putDocuments,
  showAt,
  showDocument,
  SURFACES,
  type Stage,
  type Surfaces,
} from '../support/window/surfaces';

const SIZES = [
  { width: 1280, height: 800 },
  { width: 820, height: 600 },
];
const THEMES = ['light', 'dark'] as const;
/** In pixels. A sheet is at most so large, unless a single picture is larger. */
const SHEET = { width: 1500, height: 1300 };
const GAP = 24;
const CAPTION = 22;
const AROUND = 10;
const LOOK_EVERY_MS = 120;
const MOST_LOOKS = 15;
const PATIENCE_MS = 15_000;

interface Picture {
  name: string;
  image: Image;
}

const [folder, ...chosen] = process.argv.slice(2);
if (!folder || chosen.some(kind => !SURFACES[kind])) {
  console.error(`Usage: npm run sheets -- FOLDER [KIND…]\nThe kinds: ${Object.keys(SURFACES).join(', ')}`);
  process.exit(1);
}
mkdirSync(folder, { recursive: true });

for (const [kind, surfaces] of Object.entries(SURFACES)) {
  if (!chosen.length || chosen.includes(kind)) await withStage(stage => photographKind(stage, kind, surfaces));
}

async function withStage(act: (stage: Stage) => Promise<void>): Promise<void> {
  const folder = mkdtempSync(join(tmpdir(), 'pellix-sheets-'));
  const env = { PELLIX_ALLOW_BASIC_TEXT_KEYRING: '1', PELLIX_TEST_PACKAGED: '1' };
  const application = await startApplication({ args: await putDocuments(folder), env });
  const { page, system } = application;
  try {
    page.setDefaultTimeout(PATIENCE_MS);
    await showDocument({ page });
    await act({ application, page, system, folder });
  } finally {
    await application.stop();
    rmSync(folder, { recursive: true, force: true });
  }
}

async function photographKind(stage: Stage, kind: string, { region, states }: Surfaces): Promise<void> {
  const sheets = new Map<string, Picture[]>();
  for (const [name, open] of Object.entries(states)) {
    try {
      await stage.page.setViewportSize(SIZES[0]!);
      await openSurface(stage, region, open);
      await settled(stage.page);
      for (const size of SIZES) {
        const surface = await showAt(size, stage, region, open);
        for (const theme of THEMES) {
          await stage.page.evaluate(theme => void (document.documentElement.dataset.theme = theme), theme);
          const title = `${kind} ${size.width} ${theme}`;
          sheets.set(title, [...(sheets.get(title) ?? []), { name, image: await photograph(surface, size) }]);
        }
      }
    } catch (error) {
      console.error(`${kind}, ${name}: ${(error as Error).message}`);
      process.exitCode = 1;
    }
    await stage.page.setViewportSize(SIZES[0]!);
    await closeSurface(stage);
  }
  for (const [title, pictures] of sheets) layOut(title, pictures);
}

async function photograph(surface: Locator, size: { width: number; height: number }): Promise<Image> {
  const box = (await surface.boundingBox())!;
  const [left, top] = [Math.max(0, box.x - AROUND), Math.max(0, box.y - AROUND)];
  const clip = {
    x: left,
    y: top,
    width: Math.min(size.width, box.x + box.width + AROUND) - left,
    height: Math.min(size.height, box.y + box.height + AROUND) - top,
  };
  return loadImage(await surface.page().screenshot({ clip, animations: 'disabled' }));
}

async function settled(page: Page): Promise<void> {
  let last: Uint8Array | undefined;
  for (let look = 0; look < MOST_LOOKS; look++) {
    await page.waitForTimeout(LOOK_EVERY_MS);
    const picture = await page.screenshot({ animations: 'disabled', scale: 'css' });
    if (last && picture.equals(last)) return;
    last = picture;
  }
}

/** In rows from the top left, each as high as its highest picture. */
function layOut(title: string, pictures: Picture[]): void {
  const rest = [...pictures];
  for (let number = 1; rest.length; number++) {
    const placed: (Picture & { x: number; y: number })[] = [];
    let [x, y, rowHeight, width] = [GAP, GAP, 0, 0];
    while (rest.length) {
      const { image } = rest[0]!;
      if (x > GAP && x + image.width + GAP > SHEET.width) [x, y, rowHeight] = [GAP, y + rowHeight + GAP, 0];
      if (placed.length && y + image.height + CAPTION + GAP > SHEET.height) break;
      placed.push({ ...rest.shift()!, x, y });
      x += image.width + GAP;
      width = Math.max(width, x);
      rowHeight = Math.max(rowHeight, image.height + CAPTION);
    }
    const canvas = createCanvas(width, Math.max(...placed.map(({ y, image }) => y + CAPTION + image.height)) + GAP);
    const context = canvas.getContext('2d');
    context.fillStyle = '#fff';
    context.fillRect(0, 0, canvas.width, canvas.height);
    context.fillStyle = '#000';
    context.font = '14px sans-serif';
    for (const { name, image, x, y } of placed) {
      context.fillText(name, x, y + 14);
      context.drawImage(image, x, y + CAPTION);
    }
    writeFileSync(join(resolve(folder!), `${title} ${number}.png`), canvas.toBuffer('image/png'));
  }
}
