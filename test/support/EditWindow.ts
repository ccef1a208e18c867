// The real window in Edit mode, and what a person does on its pages. Places are points of a page as it is displayed.
import { readFileSync } from 'node:fs';
import type { Locator, Page } from 'playwright-core';
import { expect } from 'vitest';
import type { ScriptedSystem } from './ScriptedSystem';
import { temporaryFolder } from './temporaryFolder';
import { button, drawnPage, putFile, startForTest } from './windowDriver';

export type Place = [x: number, y: number];

export class EditWindow {
  private constructor(
    readonly page: Page,
    readonly system: ScriptedSystem,
    readonly folder: string,
    readonly path: string,
    /** In points, of the first page as it is displayed. */
    public width: number,
  ) {}

  /** The inspector is open from the start, so that the page stays where it is. */
  static async open(bytes: Uint8Array, width: number): Promise<EditWindow> {
    const folder = temporaryFolder();
    const path = putFile(folder, 'document.pdf', bytes);
    const { page, system } = await startForTest({ args: [path] });
    await drawnPage(page, 1).waitFor();
    await button(page, 'Edit').click();
    await button(page, 'Inspector').click();
    const window = new EditWindow(page, system, folder, path, width);
    await window.zoom('fit-page');
    return window;
  }

  async zoom(value: number | 'fit-page'): Promise<void> {
    await this.page.getByLabel('Zoom', { exact: true }).selectOption(String(value));
    await this.sharp();
  }

  async sharp(): Promise<void> {
    await this.page.evaluate(() => new Promise(requestAnimationFrame));
    await drawnPage(this.page, 1).locator('.edit-overlay').waitFor();
  }

  async inWindow([x, y]: Place): Promise<Place> {
    const box = (await this.page.locator('.page-box[data-page="1"]').boundingBox())!;
    return [box.x + (x * box.width) / this.width, box.y + (y * box.width) / this.width];
  }

  async click(place: Place, modifier?: 'Shift' | 'Alt'): Promise<void> {
    if (modifier) await this.page.keyboard.down(modifier);
    await this.page.mouse.click(...(await this.inWindow(place)));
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

  /** Waits until the inspector shows these X, Y, width and height, each within `tolerance`, and nothing is under way. */
  async expectBox(box: number[], tolerance = 0.01): Promise<void> {
    const fields = this.page.locator('.object-place input[type="number"]:enabled');
    const shown = () => fields.evaluateAll(inputs => inputs.map(input => (input as HTMLInputElement).valueAsNumber));
    const rounded = async () =>
      (await shown()).map((value, index) => (Math.abs(value - box[index]!) <= tolerance ? box[index] : value));
    await expect.poll(rounded).toEqual(box);
    await this.page.locator('.edit-preview').waitFor({ state: 'detached' });
  }

  /** Answers the file's bytes. */
  async save(): Promise<Buffer> {
    const before = readFileSync(this.path);
    await this.page.keyboard.press('Control+s');
    await expect.poll(() => readFileSync(this.path).equals(before)).toBe(false);
    await this.page.getByText('All changes saved').waitFor();
    return readFileSync(this.path);
  }

  /** Hands files or markup to the element under the place, or to that with the focus, as the system would. */
  async transfer(type: 'paste' | 'drop', data: { png?: Uint8Array; html?: string }, place?: Place): Promise<void> {
    const point = place && (await this.inWindow(place));
    await this.page.evaluate(
      ({ type, bytes, html, point }) => {
        const transfer = new DataTransfer();
        if (bytes) transfer.items.add(new File([new Uint8Array(bytes)], 'picture.png', { type: 'image/png' }));
        if (html) transfer.setData('text/html', html);
        const options = { bubbles: true, cancelable: true, clientX: point?.[0], clientY: point?.[1] };
        const target = point ? document.elementFromPoint(...point) : document.activeElement;
        target!.dispatchEvent(
          type === 'drop'
            ? new DragEvent(type, { ...options, dataTransfer: transfer })
            : new ClipboardEvent(type, { ...options, clipboardData: transfer }),
        );
      },
      { type, bytes: data.png && [...data.png], html: data.html, point },
    );
  }
}
