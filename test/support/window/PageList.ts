// A list of pages in the real window, the grid or the strip, and what a person's hand does in it.
import type { Locator, Page } from 'playwright-core';
import { expect } from 'vitest';
import type { Place } from './ToolWindow';

export class PageList {
  readonly list: Locator;
  /** What scrolls. */
  readonly area: Locator;

  constructor(
    readonly page: Page,
    readonly kind: 'grid' | 'strip',
  ) {
    this.list = page.getByRole('listbox', { name: kind === 'grid' ? /^Pages of / : 'Page thumbnails' });
    this.area = this.list.locator('..');
  }

  tile(number: number): Locator {
    return this.list.locator(`[aria-posinset="${number}"]`);
  }

  /** The page numbers of the tiles that match. */
  numbers(selector: string): Promise<number[]> {
    return this.list.locator(selector).evaluateAll(tiles => tiles.map(tile => Number(tile.ariaPosInSet)));
  }

  async expectSelected(numbers: number[], pageCount: number): Promise<void> {
    await expect.poll(() => this.tile(numbers[0]!).getAttribute('aria-setsize')).toBe(String(pageCount));
    await expect.poll(() => this.numbers('[aria-selected="true"]')).toEqual(numbers);
  }

  /** Waits until every tile near the view shows its page, and answers how many thumbnails have been rendered for the list. */
  async renders(): Promise<number> {
    await this.list.locator('canvas').first().waitFor();
    await this.list.locator('canvas[hidden]').first().waitFor({ state: 'detached' });
    return Number(await this.page.locator(`.${this.kind}-stats`).getAttribute('data-renders'));
  }

  /** A place in the window at which a drop goes before the page. */
  async before(number: number): Promise<Place> {
    const { x, y } = (await this.tile(number).boundingBox())!;
    return [x + 20, y + 20];
  }

  /** Leaves the button down. */
  async pickUp(number: number): Promise<void> {
    await this.tile(number).scrollIntoViewIfNeeded();
    const [x, y] = await this.before(number);
    await this.page.mouse.move(x, y);
    await this.page.mouse.down();
    await this.carryTo([x + 15, y + 15]);
    await this.list.locator('.dragged').first().waitFor();
  }

  async carryTo(place: Place): Promise<void> {
    await this.page.mouse.move(...place, { steps: 4 });
  }

  async dropAt(place: Place): Promise<void> {
    await this.carryTo(place);
    await this.page.mouse.up();
  }

  async dropFiles(files: string[], [x, y]: Place): Promise<void> {
    const session = await this.page.context().newCDPSession(this.page);
    const data = { items: [], files, dragOperationsMask: 1 };
    for (const type of ['dragEnter', 'dragOver', 'drop'] as const)
      await session.send('Input.dispatchDragEvent', { type, x, y, data });
    await session.detach();
  }
}
