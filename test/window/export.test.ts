// Exporting pictures, pages and a Word file in the real window, and making a PDF of pictures.
import { existsSync, readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { startMuPDFInNode } from '../../src/mupdf/node';
import { bufferOf } from '../support/fileRequests';
import { exif, jpeg, tiff } from '../support/fixtures/imageFiles';
import { book, numberedPages, pageObject, pdfOfPages } from '../support/fixtures/pdfFile';
import { withSecondReader } from '../support/secondReader';
import { temporaryFolder } from '../support/temporaryFolder';
import { PageList } from '../support/window/PageList';
import { button, drawnPage, putFile, runCommand, startForTest, tabNames } from '../support/window/windowDriver';
import { unpackWordFile, wordParagraphs } from '../support/wordFile';

async function chooseRange(page: Page, range: string): Promise<void> {
  await page.getByLabel('Pages to export').selectOption('range');
  await page.getByLabel('Page range').fill(range);
}

test('a range is exported as JPEG, stopped, and exported again with no file replaced', async () => {
  const folder = temporaryFolder();
  const { page, system } = await startForTest({ args: [putFile(temporaryFolder(), 'book.pdf', book(300))] });
  await drawnPage(page, 1).waitFor();
  await runCommand(page, 'Export pages as images');
  await button(page, 'JPEG').click();
  await chooseRange(page, '2-');
  system.dialogs.answers.folder.push(folder);
  await button(page, 'Choose folder').click();
  await page.getByText('No folder chosen').waitFor({ state: 'detached' });
  await button(page, 'Export 299 pages').click();
  await expect.poll(() => readdirSync(folder)).toContain('book-003.jpg');
  await button(page, 'Cancel').click();
  await page.getByText(/^Export cancelled after \d+ images\.$/).waitFor();

  await chooseRange(page, '2-3');
  await button(page, 'Export 2 pages').click();
  await page.getByText('Exported 2 images to').waitFor();
  expect(readdirSync(folder).sort().slice(0, 4)).toEqual([
    'book-002 (2).jpg',
    'book-002.jpg',
    'book-003 (2).jpg',
    'book-003.jpg',
  ]);
});

test('pages saved as a PDF keep their values and comments', async () => {
  const [field, note] = [pageObject(3), pageObject(3) + 1];
  const form = pdfOfPages([{}, { entries: `/Annots[${field} 0 R]` }, { entries: `/Annots[${note} 0 R]` }], {
    catalog: `/AcroForm<</Fields[${field} 0 R]>>`,
    objects: ['<</Subtype/Widget/FT/Tx/T(Name)/V(Ann)/Rect[9 9 99 29]>>', '<</Subtype/Text/Contents(Agreed)/Rect[9 9 29 29]>>'],
  });
  const folder = temporaryFolder();
  const { page, system } = await startForTest({ args: [putFile(folder, 'form.pdf', form)] });
  await drawnPage(page, 1).waitFor();
  await runCommand(page, 'Save pages as PDF');
  await chooseRange(page, '2-9');
  await page.getByText('Pages 2-9 are outside 1-3.').waitFor();
  await chooseRange(page, '3, 2');
  // Cancel while the pages are being copied: no dialog asks for a place.
  await page.evaluate(() => {
    const buttons = [...document.querySelectorAll('button')];
    for (const name of ['Save as PDF', 'Cancel']) buttons.find(({ textContent }) => textContent === name)!.click();
  });
  await page.getByLabel('Pages to export').waitFor({ state: 'detached' });
  await runCommand(page, 'Save pages as PDF');
  await chooseRange(page, '3, 2');
  system.dialogs.answers.save.push(join(folder, 'two.pdf'));
  await button(page, 'Save as PDF').click();
  await page.getByText('Saved 2 pages as two.pdf.').waitFor();
  expect(system.dialogs.shown.save.map(({ defaultPath }) => defaultPath)).toEqual([join(folder, 'form (2 pages).pdf')]);
  const found = await withSecondReader(readFileSync(join(folder, 'two.pdf')), async pdf => [
    (await (await pdf.getPage(1)).getAnnotations())[0].fieldValue,
    (await (await pdf.getPage(2)).getAnnotations())[0].contentsObj.str,
  ]);
  expect(found).toEqual(['Ann', 'Agreed']);
});

test('from the start screen, pictures are put in order and become a new document', async () => {
  await startMuPDFInNode();
  const folder = temporaryFolder();
  const { page, system } = await startForTest({});
  const webp = await page.evaluate(async () => {
    const { canvas } = new OffscreenCanvas(20, 30).getContext('2d')!;
    return [...new Uint8Array(await (await canvas.convertToBlob({ type: 'image/webp' })).arrayBuffer())];
  });
  const files = {
    'scan.tif': tiff([{}, {}, {}]),
    'photo.jpg': jpeg(exif(6)),
    'web.webp': Uint8Array.from(webp),
    'notes.txt': Buffer.from('Notes'),
  };
  system.dialogs.answers.open.push(Object.entries(files).map(([name, bytes]) => putFile(folder, name, bytes)));
  await button(page, 'Create PDF from images').click();
  await button(page, 'Add images').click();
  await button(page, 'Move photo.jpg up').click();
  const row = (await page.getByText('web.webp').boundingBox())!;
  await new PageList(page, 'grid').dropFiles([putFile(folder, 'a.pdf', numberedPages(1))], [row.x, row.y]);
  await expect.poll(() => tabNames(page)).toEqual(['a.pdf']);
  await button(page, 'Create PDF').click();
  await page.getByText('Created a PDF with 5 pages. Skipped files that are not images: notes.txt.').waitFor();
  expect(await tabNames(page)).toEqual(['a.pdf', 'photo.pdf']);
  await page.getByText('595 × 842 pt').waitFor();
});

test('a range becomes a Word file that is shown in its folder; a cancelled export writes nothing', async () => {
  const folder = temporaryFolder();
  const file = join(folder, 'pages.docx');
  const { page, system } = await startForTest({ args: [putFile(folder, 'pages.pdf', numberedPages(900))] });
  await drawnPage(page, 1).waitFor();
  await runCommand(page, 'Export to Word');
  system.dialogs.answers.save.push(file, file);
  await button(page, 'Export').click();
  await button(page.getByRole('dialog').getByRole('status'), 'Cancel').click();
  await page.getByText('Export to Word cancelled.').waitFor();
  expect(existsSync(file)).toBe(false);

  await chooseRange(page, '7-8');
  await button(page, 'Export').click();
  await button(page, 'Show in folder').click();
  await expect.poll(() => system.shownInFolder).toEqual([file]);
  const body = unpackWordFile(bufferOf(readFileSync(file))).get('word/document.xml')!;
  expect(wordParagraphs(body).flatMap(({ text }) => text || [])).toEqual(['Page 7', 'Page 8']);
});
