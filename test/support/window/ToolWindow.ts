// The real window in a mode with tools, and what a person does on its first page. Places are points of it as it is displayed.
import { readFileSync } from 'node:fs';
import type { Locator, Page } from 'playwright-core';
import { expect } from 'vitest';
import { temporaryFolder } from '../temporaryFolder';
import type { ScriptedSystem } from './ScriptedSystem';
import type { RunningApplication, StartOptions } from './startApplication';
import { button, drawnPage, putFile, startForTest, unsteadyClick } from './windowDriver';

export type Place = [x: number, y: number];

export class ToolWindow {
  readonly folder = temporaryFolder();
  application!: RunningApplication;
  page!: Page;
  system!: ScriptedSystem;
  path!: string;

  /** `width` is in points, of the first page as it is displayed. */
  constructor(public width: number) {}

  async open(bytes: Uint8Array, options: StartOptions = {}): Promise<this> {
    this.path = putFile(this.folder, 'document.pdf', bytes);
    this.application = await startForTest({ ...options, args: [this.path] });
    ({ page: this.page, system: this.system } = this.application);
    await drawnPage(this.page, 1).waitFor();
    return this;
  }

  /** The inspector is open from the start, so that the page stays where it is. */
  async start(mode: string, bytes: Uint8Array, options: StartOptions = {}): Promise<this> {
    await this.open(bytes, options);
    await button(this.page, 'Inspector').click();
    await button(this.page, mode).click();
    await this.zoom('fit-page');
    return this;
  }

  async zoom(value: number | 'fit-page'): Promise<void> {
    await this.page.getByLabel('Zoom', { exact: true }).selectOption(String(value));
    await this.sharp();
  }

  async sharp(): Promise<void> {
    await this.page.evaluate(() => new Promise(requestAnimationFrame));
    await drawnPage(this.page, 1).locator('.edit-overlay, .annot-layer, .forms-layer').first().waitFor();
  }

  async inWindow([x, y]: Place): Promise<Place> {
    const box = (await this.page.locator('.page-box[data-page="1"]').boundingBox())!;
    return [box.x + (x * box.width) / this.width, box.y + (y * box.width) / this.width];
  }

  async click(place: Place, modifier?: 'Shift' | 'Alt'): Promise<void> {
    if (modifier) await this.page.keyboard.down(modifier);
    await unsteadyClick(this.page, await this.inWindow(place));
    if (modifier) await this.page.keyboard.up(modifier);
  }

  /** `whileHeld` runs before the release. */
  async drag(from: Place | Locator, to: Place, whileHeld?: () => Promise<unknown>): Promise<void> {
    if (Array.isArray(from)) await this.page.mouse.move(...(await this.inWindow(from)));
    else await from.hover();
    await this.page.mouse.down();
    await this.page.mouse.move(...(await this.inWindow(to)), { steps: 4 });
    await whileHeld?.();
    await this.page.mouse.up();
  }

  /** The engine hears of these operations only after `work`, which can wait for the first of them to be asked for. */
  async whileHeldUp(method: string, work: (asked: () => Promise<void>) => Promise<unknown>): Promise<void> {
    const gate = await this.page.evaluateHandle(held => {
      const { postMessage } = Worker.prototype;
      const waiting: (() => void)[] = [];
      Worker.prototype.postMessage = function (message, options?: object) {
        const send = () => postMessage.call(this, message, options);
        if (message.method === held) waiting.push(send);
        else send();
      };
      function open(): void {
        Worker.prototype.postMessage = postMessage;
        for (const send of waiting) send();
      }
      return { waiting, open };
    }, method);
    await work(() => expect.poll(() => gate.evaluate(({ waiting }) => waiting.length)).toBeGreaterThan(0));
    await gate.evaluate(({ open }) => open());
  }

  /** Answers the file's bytes. */
  async save(): Promise<Buffer> {
    const before = readFileSync(this.path);
    await this.page.keyboard.press('Control+s');
    await expect.poll(() => readFileSync(this.path).equals(before)).toBe(false);
    await this.page.getByText('All changes saved').waitFor();
    return readFileSync(this.path);
  }
}
