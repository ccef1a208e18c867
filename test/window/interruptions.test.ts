// Work is interrupted in one of two copies of a file, whose pages and objects have the same ids. It stays with its own.
import { readFileSync } from 'node:fs';
import type { Locator } from 'playwright-core';
import { expect, test } from 'vitest';
import { startMuPDFInNode } from '../../src/mupdf/node';
import { pageObject, pdfOfPages } from '../support/fixtures/pdfFile';
import { textsInSecondReader, withSecondReader } from '../support/secondReader';
import { commentsIn, firstPagePixels } from '../support/window/placedItems';
import { ToolWindow, type Place } from '../support/window/ToolWindow';
import { button, drawnPage, openTool, putFile, runCommand } from '../support/window/windowDriver';

await startMuPDFInNode();

const ALL_CASES_MS = 240_000;
const TWIN = 'document.pdf';
const SQUARE: Place = [70, 80];
const NOTE: Place = [110, 490];

const FILE = pdfOfPages(
  [{ size: [600, 800], content: 'q 0 0 1 rg 50 700 40 40 re f Q', entries: `/Annots[${pageObject(1)} 0 R]` }],
  { objects: ['<</Type/Annot/Subtype/Text/Contents(Note)/Rect[100 300 120 320]>>'] },
);

async function stateOf(bytes: Uint8Array) {
  const [x, y] = SQUARE;
  const redAtSquare = firstPagePixels(bytes)[3 * (y * 600 + x)];
  return {
    text: (await textsInSecondReader(bytes)).join().trim(),
    comments: (await commentsIn(bytes)).map(({ text, box }) => `${text} at ${Math.round(box[0]!)}`),
    labels: await withSecondReader(bytes, document => document.getPageLabels()),
    isSquareMoved: redAtSquare !== 0,
  };
}
type State = Awaited<ReturnType<typeof stateOf>>;

class TwinWindow extends ToolWindow {
  name = '';

  /** Also while a dialog is open or the mouse is held, as the menu or a file manager would. */
  private press(control: Locator): Promise<void> {
    return control.dispatchEvent('click');
  }

  async arrive(name: string): Promise<void> {
    this.system.dialogs.answers.open.push([putFile(this.folder, name, FILE)]);
    await this.press(button(this.page.getByRole('banner'), 'Open files'));
    await this.page.getByRole('tab', { name }).waitFor();
  }

  async beginCopy(name: string, mode: string): Promise<void> {
    await this.arrive((this.name = name));
    await button(this.page, mode).click();
    await this.page.getByLabel('Zoom', { exact: true }).selectOption('fit-page');
    await drawnPage(this.page, 1).waitFor();
  }

  async showTwin(): Promise<void> {
    await this.press(this.page.getByRole('tab', { name: TWIN }));
    await this.page.getByRole('region', { name: TWIN }).waitFor();
  }

  async typeX(value: string): Promise<void> {
    await this.sharp();
    await this.click(SQUARE);
    await this.page.getByRole('spinbutton', { name: 'X' }).fill(value);
  }

  /** Answers the file, after the question for saving where one is expected. */
  async closeCopy(asks: boolean): Promise<Uint8Array> {
    await button(this.page, `Close ${this.name}`).dispatchEvent('click');
    if (asks) await button(this.page.getByRole('dialog'), 'Save').click();
    await this.page.getByRole('tab', { name: this.name }).waitFor({ state: 'detached' });
    return readFileSync(`${this.folder}/${this.name}`);
  }
}

interface Case {
  why: string;
  mode: string;
  run(window: TwinWindow): Promise<unknown>;
  /** How the saved file differs; without it, closing asks nothing. */
  changes?: Partial<State>;
  isSaved?: boolean;
}

const CASES: Case[] = [
  {
    why: 'a number in the inspector is saved',
    mode: 'Edit',
    async run(window) {
      await window.typeX('222');
      await window.page.keyboard.press('Control+s');
      await window.page.getByText(`Saved ${window.name}`).waitFor();
    },
    changes: { isSquareMoved: true },
    isSaved: true,
  },
  { why: 'closing asks about such a number', mode: 'Edit', run: window => window.typeX('222'), changes: { isSquareMoved: true } },
  {
    why: 'such a number at a switch of tabs',
    mode: 'Edit',
    run: window => window.typeX('222').then(() => window.showTwin()),
    changes: { isSquareMoved: true },
  },
  {
    why: 'a move that is on its way at a switch of tabs',
    mode: 'Edit',
    run: window =>
      window.whileHeldUp('objects.edit', async asked => {
        await window.sharp();
        await window.drag(SQUARE, [300, 300]);
        await asked();
        await window.showTwin();
      }),
    changes: { isSquareMoved: true },
  },
  {
    why: 'an object that is held at a switch of tabs',
    mode: 'Edit',
    run: window => window.sharp().then(() => window.drag(SQUARE, [300, 300], () => window.showTwin())),
  },
  {
    why: 'a comment that is held at a switch of tabs',
    mode: 'Comment',
    async run(window) {
      await window.page.locator('[data-annot-type="Text"]').waitFor();
      await window.drag(NOTE, [300, 300], () => window.showTwin());
    },
  },
  {
    why: 'closing asks about a reply that was left behind',
    mode: 'Comment',
    async run(window) {
      await window.page.locator('[data-annot-type="Text"]').dblclick();
      await window.page.getByLabel('Reply', { exact: true }).fill('Unsent');
      await window.showTwin();
    },
    changes: { comments: ['Note at 100', 'Unsent at 100'] },
  },
  {
    why: 'a redaction box that is held at a switch of tabs',
    mode: 'Protect',
    async run(window) {
      await runCommand(window.page, 'Mark area for redaction');
      await window.page.locator('.tool-overlay').waitFor();
      await window.drag([200, 200], [300, 300], () => window.showTwin());
    },
  },
  {
    why: 'a file arrives while a label is typed',
    mode: 'View',
    async run(window) {
      const dialog = await openTool(window.page, 'Page labels');
      await dialog.getByLabel('Range 1 prefix').fill('A-');
      await window.arrive('stranger.pdf');
      await button(dialog, 'Apply').click();
      await dialog.waitFor({ state: 'detached' });
    },
    changes: { labels: ['A-1'] },
  },
  {
    why: 'a dialog is left while it works',
    mode: 'View',
    async run(window) {
      const dialog = await openTool(window.page, 'Header and footer');
      await dialog.getByLabel('Footer centre').fill('Late');
      await window.whileHeldUp('pages.stamp', async asked => {
        await button(dialog, 'Add').click();
        await asked();
        await window.showTwin();
      });
      await dialog.waitFor({ state: 'detached' });
    },
    changes: { text: 'Late' },
  },
];

test(
  'what is typed, drawn or dragged is not lost, and never lands in the other document',
  async () => {
    const window = await new TwinWindow(600).start('Edit', FILE);
    const { page } = window;
    const untouched = await stateOf(FILE);
    for (const [index, { why, mode, run, changes, isSaved }] of CASES.entries()) {
      await window.beginCopy(`copy-${index}.pdf`, mode);
      await run(window);
      const saved = await window.closeCopy(Boolean(changes) && !isSaved);
      expect(await stateOf(saved), why).toEqual({ ...untouched, ...changes });
      expect(await page.getByRole('img', { name: 'Unsaved changes' }).count(), why).toBe(0);
      expect(await page.getByText('closed or unavailable').count(), why).toBe(0);
    }
  },
  ALL_CASES_MS,
);
