// The real window with one document in it, and the things that a reader does there.
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Locator, Page } from 'playwright-core';
import { findChromium } from '../../../src/desktop/chromium/findChromium';
import { destroyAfter } from '../../../src/mupdf/destroyAfter';
import { mupdf } from '../../../src/mupdf/library';
import { startMuPDFInNode } from '../../../src/mupdf/node';
import { startApplication, type RunningApplication } from './startApplication';

export class Reader {
  readonly page: Page;
  readonly viewer: Locator;
  readonly pageField: Locator;

  private constructor(
    readonly application: RunningApplication,
    private readonly folder: string,
  ) {
    this.page = application.page;
    this.viewer = this.page.locator('.viewer');
    this.pageField = this.page.getByLabel('Page number');
  }

  /** Answers once the first page is sharp. */
  static async open(bytes: Uint8Array, { pixelRatio = 1 } = {}): Promise<Reader> {
    const folder = mkdtempSync(join(tmpdir(), 'pellix-reader-'));
    const [file, browser] = [join(folder, 'document.pdf'), join(folder, 'chromium')];
    writeFileSync(file, bytes);
    // An emulated ratio would scale the finished picture; this is the way of a real display.
    writeFileSync(browser, `#!/bin/sh\nexec '${findChromium()}' --force-device-scale-factor=${pixelRatio} "$@"\n`, {
      mode: 0o755,
    });
    const reader = new Reader(await startApplication({ args: [file], env: { PELLIX_CHROMIUM: browser } }), folder);
    await reader.sharp(1);
    return reader;
  }

  async close(): Promise<void> {
    await this.application.stop();
    rmSync(this.folder, { recursive: true, force: true });
  }

  box(number: number): Locator {
    return this.page.locator(`.page-box[data-page="${number}"]`);
  }

  async sharp(number: number): Promise<void> {
    await this.box(number).locator('.page[aria-busy="false"]').waitFor();
  }

  async currentPage(): Promise<number> {
    return Number(await this.pageField.inputValue());
  }

  async goTo(number: number): Promise<void> {
    await this.pageField.fill(String(number));
    await this.pageField.press('Enter');
  }

  async zoom(value: number | 'fit-width' | 'fit-page'): Promise<void> {
    await this.page.getByLabel('Zoom', { exact: true }).selectOption(String(value));
  }

  /** Presses a button of the toolbars, and hands the keyboard back to the pages. */
  async press(name: string): Promise<void> {
    await this.page.getByRole('button', { name, exact: true }).click();
    await this.viewer.focus();
  }

  /** Where a page lies, from the viewer's corner. */
  async placeOf(number: number) {
    const [box, viewer] = [(await this.box(number).boundingBox())!, (await this.viewer.boundingBox())!];
    return { ...box, x: box.x - viewer.x, y: box.y - viewer.y };
  }

  /** Where a point of a page is in the window, told by fractions of the page as it is displayed. */
  async pointOn(number: number, fx: number, fy: number): Promise<[x: number, y: number]> {
    const { x, y, width, height } = (await this.box(number).boundingBox())!;
    return [x + fx * width, y + fy * height];
  }

  async drag(from: [number, number], to: [number, number], button: 'left' | 'middle' = 'left'): Promise<void> {
    await this.page.mouse.move(...from);
    await this.page.mouse.down({ button });
    await this.page.mouse.move(...to, { steps: 3 });
    await this.page.mouse.up({ button });
  }

  /** The device pixels of the window that pass a test of their colour, within the viewer: how many, and the box around them. */
  async pixelsWhere(passes: (red: number, green: number, blue: number) => boolean) {
    await startMuPDFInNode();
    const session = await this.page.context().newCDPSession(this.page);
    const { data } = await session.send('Page.captureScreenshot', { optimizeForSpeed: true });
    await session.detach();
    const area = await this.viewer.evaluate(viewer => {
      const { x, y } = viewer.getBoundingClientRect();
      return [x + 1, y + 1, x + viewer.clientWidth - 2, y + viewer.clientHeight - 2].map(edge =>
        Math.ceil(edge * devicePixelRatio),
      );
    });
    const pixmap = destroyAfter(new mupdf.Image(Buffer.from(data, 'base64')), image => image.toPixmap());
    const [pixels, stride, step] = [pixmap.getPixels(), pixmap.getStride(), pixmap.getNumberOfComponents()];
    const found = { count: 0, left: Infinity, top: Infinity, right: -Infinity, bottom: -Infinity };
    for (let y = area[1]!; y < area[3]!; y++) {
      for (let x = area[0]!; x < area[2]!; x++) {
        const at = y * stride + x * step;
        if (!passes(pixels[at]!, pixels[at + 1]!, pixels[at + 2]!)) continue;
        found.count++;
        [found.left, found.right] = [Math.min(found.left, x), Math.max(found.right, x + 1)];
        [found.top, found.bottom] = [Math.min(found.top, y), y + 1];
      }
    }
    pixmap.destroy();
    return found;
  }

  /** Lets the scroll events of what was done arrive. */
  async frames(count = 3): Promise<void> {
    for (let frame = 0; frame < count; frame++) await this.page.evaluate(() => new Promise(requestAnimationFrame));
  }
}
