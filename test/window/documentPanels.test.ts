// Bookmarks, attachments, layers and properties in the real window, by mouse and by keyboard, into the saved file.
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { catalogOf } from '../../src/engine/base/pdfObjects';
import { bookmarkedPdf } from '../support/fixtures/bookmarkedPdf';
import { pdfOfPages } from '../support/fixtures/pdfFile';
import { temporaryFolder } from '../support/temporaryFolder';
import { startTestEngine } from '../support/testEngine';
import { button, drawnPage, expectCurrentPage, putFile, startForTest } from '../support/window/windowDriver';

const engine = await startTestEngine();

async function openWithPanel(bytes: Uint8Array, panel: string) {
  const folder = temporaryFolder();
  const path = putFile(folder, 'book.pdf', bytes);
  const { page, system } = await startForTest({ args: [path] });
  await drawnPage(page, 1).waitFor();
  await button(page, panel).click();

  /** Answers the saved file's id in the test's own engine. */
  async function save(): Promise<string> {
    await page.keyboard.press('Control+s');
    await page.getByText('All changes saved').waitFor();
    return (await engine.open(readFileSync(path))).docId;
  }
  return { page, system, folder, save };
}

/** Each title after one dot for each level below the top; the row with the focus is marked. */
async function expectRows(page: Page, text: string): Promise<void> {
  const sketch = (rows: Element[]) =>
    rows.map(
      row => '.'.repeat(Number(row.ariaLevel) - 1) + row.querySelector('.cut')?.textContent + (row.matches(':focus') ? '*' : ''),
    );
  await expect.poll(async () => (await page.getByRole('treeitem').evaluateAll(sketch)).join(' ')).toBe(text);
}

async function press(page: Page, ...keys: string[]): Promise<void> {
  for (const key of keys) await page.keyboard.press(key);
}

test('bookmarks are followed, added, dragged, renamed and deleted', async () => {
  const bookmarks = [
    { title: 'One', page: 0, closed: true, children: [{ title: 'Inner', page: 1 }] },
    { title: 'Two', page: 1 },
    { title: 'Three', page: 2 },
  ];
  const { page, save } = await openWithPanel(bookmarkedPdf(bookmarks, { pageCount: 4 }), 'Bookmarks');
  const row = (title: string) => page.getByRole('treeitem').filter({ hasText: title });

  await row('Two').click();
  await expectCurrentPage(page, 2);
  await drawnPage(page, 2).evaluate(shown => {
    const [viewer, box] = [shown.closest('.viewer')!, shown.getBoundingClientRect()];
    viewer.scrollTop += box.top - viewer.getBoundingClientRect().top + (100 * box.height) / 842;
  });
  await button(page, 'Add bookmark for the current page').click();
  await page.getByLabel('Bookmark title').waitFor();
  // The second click of a double-click adds no other.
  await page.mouse.down({ clickCount: 2 });
  await page.mouse.up({ clickCount: 2 });
  await page.keyboard.type('Here');
  await press(page, 'Enter');
  await expectRows(page, 'One Two Here* Three');

  await row('Three').dragTo(row('One'));
  await expectRows(page, 'One .Inner .Three* Two Here');
  await row('Two').dragTo(row('One'), { targetPosition: { x: 60, y: 2 } });
  await expectRows(page, 'Two* One .Inner .Three Here');
  expect(await row('Two').getAttribute('aria-selected')).toBe('true');

  await press(page, 'End', 'ArrowUp', 'Enter');
  await expectCurrentPage(page, 3);
  await press(page, 'F2', 'x', 'Control+z');
  expect(await page.getByLabel('Bookmark title').inputValue()).toBe('Three');
  await press(page, 'Control+a', '3', 'Enter');
  await expectRows(page, 'Two One .Inner .3* Here');
  await press(page, 'ArrowLeft', 'ArrowLeft', 'Delete');
  await button(page.getByRole('dialog', { name: 'Delete "One" and the 2 bookmarks inside it?' }), 'Continue').click();
  await expectRows(page, 'Two Here*');
  await press(page, 'Control+z');
  await expectRows(page, 'Two One Here*');

  const docId = await save();
  expect(await engine.call('core.getOutline', { docId })).toMatchObject([
    { title: 'Two', page: 1 },
    { title: 'One', children: [{ title: 'Inner' }, { title: '3', page: 2 }] },
    { title: 'Here', page: 1 },
  ]);
  expect(catalogOf(engine.context.get(docId).pdf).get('Outlines', 'Last', 'Dest').toString()).toBe('[6 0 R/XYZ 0 742 null]');
});

test('files are attached, saved and deleted, a layer is hidden, and the description is changed', async () => {
  const inked = pdfOfPages([{ content: '/OC/Ink BDC 0 0 595 842 re f EMC', resources: '/Properties<</Ink 6 0 R>>' }], {
    catalog: '/OCProperties<</OCGs[6 0 R]/D<<>>>>',
    objects: ['<</Type/OCG/Name(Ink)>>'],
  });
  const { page, system, folder, save } = await openWithPanel(inked, 'Attachments');

  system.dialogs.answers.open.push(['kept.txt', 'gone.txt'].map(name => putFile(folder, name, Buffer.from(`Text of ${name}`))));
  await button(page, 'Attach files').click();
  system.dialogs.answers.save.push(join(folder, 'copy.txt'));
  await page.getByRole('option', { name: 'gone.txt' }).dblclick();
  await page.getByText('Saved copy.txt.').waitFor();
  expect(readFileSync(join(folder, 'copy.txt'), 'utf8')).toBe('Text of gone.txt');
  await button(page, 'Delete attachment').click();
  await button(page.getByRole('dialog', { name: 'Delete the attached file gone.txt?' }), 'Continue').click();
  await page.getByRole('option', { name: 'gone.txt' }).waitFor({ state: 'detached' });

  const redOfPage = () =>
    page
      .locator('.page-box canvas')
      .first()
      .evaluate((canvas: HTMLCanvasElement) => {
        const probe = new OffscreenCanvas(1, 1).getContext('2d')!;
        probe.drawImage(canvas, 0, 0, 1, 1);
        return probe.getImageData(0, 0, 1, 1).data[0];
      });
  expect(await redOfPage()).toBe(0);
  await button(page, 'Layers').click();
  await page.getByLabel('Show Ink').press('Space');
  await expect.poll(redOfPage).toBe(255);

  await page.getByRole('region', { name: 'book.pdf' }).press('Alt+Enter');
  await page.getByText('210 × 297 mm (A4)').waitFor();
  await page.locator('[role="dialog"] input:focus').waitFor();
  await press(page, 'T', 'Tab', 'A', 'Enter');
  await page.getByRole('dialog').waitFor({ state: 'detached' });

  const docId = await save();
  expect(await engine.call('attachments.list', { docId })).toMatchObject([{ name: 'kept.txt', size: 16 }]);
  expect(await engine.call('layers.list', { docId })).toMatchObject([{ visible: true }]);
  expect(await engine.call('metadata.get', { docId })).toMatchObject({ title: 'T', author: 'A' });
});

test('a title that is cut is told whole in our own tooltip', async () => {
  const title = 'A title that is a good deal too long for the width of the panel';
  const { page } = await openWithPanel(bookmarkedPdf([{ title, page: 0 }]), 'Bookmarks');
  await page.getByRole('treeitem').getByText(title).hover();
  expect(await page.getByRole('tooltip').textContent()).toBe(title);
});
