// A form is filled in in the real window, and another reader finds the values in the saved file.
import { readFileSync } from 'node:fs';
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { startMuPDFInNode } from '../../src/mupdf/node';
import type { CallMessage } from '../../src/shared/engineProtocol';
import { pageObject, pdfOfPages, stream } from '../support/fixtures/pdfFile';
import { textsInSecondReader, withSecondReader } from '../support/secondReader';
import { firstPagePixels } from '../support/window/placedItems';
import { ToolWindow } from '../support/window/ToolWindow';
import { answerPrompt, button, putFile, runCommand, tabNames } from '../support/window/windowDriver';

await startMuPDFInNode();

const PAGE_COUNT = 6;

/** Fields of every kind on the first page, and a sum on the last. */
function application(further: string[] = []): Uint8Array {
  const [radioField, mark] = [pageObject(PAGE_COUNT), pageObject(PAGE_COUNT) + 1];
  const states = (on: string) => `/AS/Off/AP<</N<</${on} ${mark} 0 R>>>>`;
  const first = [
    '/FT/Tx/T(name)',
    '/FT/Tx/T(address)/Ff 4096',
    '/FT/Tx/T(secret)/Ff 8192/MaxLen 9',
    `/FT/Btn/T(agreed)${states('Yes')}`,
    `/Parent ${radioField} 0 R${states('small')}`,
    `/Parent ${radioField} 0 R${states('large')}`,
    '/FT/Ch/T(region)/Ff 131072/Opt[[(AB)(Alberta)][(YT)(Yukon)]]',
    '/FT/Ch/T(title)/Ff 393216/Opt[[(dr)(Dr)][(prof)(Prof)]]',
    '/FT/Ch/T(colours)/Ff 2097152/Opt[(red)(green)(blue)]',
  ];
  const last = [
    '/FT/Tx/T(price)',
    '/FT/Tx/T(tax)',
    '/FT/Tx/T(total)/Ff 1/AA<</C<</S/JavaScript/JS(AFSimple_Calculate("SUM","price,tax"))>>>>',
  ];
  const all = [...first, ...last];
  const references = (chosen: string[]) => chosen.map(entries => `${mark + 1 + all.indexOf(entries)} 0 R`).join(' ');
  const isKid = (entries: string) => entries.startsWith('/Parent');
  const widgetsOf = (page: number) => (page === 0 ? first : page === PAGE_COUNT - 1 ? last : []);
  return pdfOfPages(
    Array.from({ length: PAGE_COUNT }, (_, page) => ({ size: [600, 800], entries: `/Annots[${references(widgetsOf(page))}]` })),
    {
      catalog: `/AcroForm<</DA(/Helv 10 Tf 0 g)/Fields[${radioField} 0 R ${references(all.filter(entries => !isKid(entries)))}]>>`,
      objects: [
        `<</FT/Btn/T(size)/Ff 32768/Kids[${references(all.filter(isKid))}]>>`,
        stream('2 2 6 6 re f', '/Subtype/Form/BBox[0 0 10 10]'),
        ...all.map(
          (entries, row) => `<</Type/Annot/Subtype/Widget/F 4/Rect[50 ${720 - 60 * row} 250 ${760 - 60 * row}]${entries}>>`,
        ),
        ...further,
      ],
    },
  );
}

function valuesIn(bytes: Uint8Array): Promise<Record<string, unknown>> {
  return withSecondReader(bytes, async document => {
    const pages = await Promise.all([1, PAGE_COUNT].map(async number => (await document.getPage(number)).getAnnotations()));
    return Object.fromEntries(pages.flat().map(({ fieldName, fieldValue }) => [fieldName, fieldValue]));
  });
}

const field = (page: Page, name: string) => page.locator(`[data-field-name="${name}"]`);

async function pressAll(page: Page, ...keys: string[]): Promise<void> {
  for (const key of keys) await page.keyboard.press(key);
}

test('a form is filled in by keyboard, reset, brought back and flattened', async () => {
  const window = await new ToolWindow(600).start('View', application());
  const { page } = window;
  const type = (text: string) => page.keyboard.type(text).then(() => page.keyboard.press('Tab'));
  await page.getByText('This document contains scripts.').waitFor();

  await window.page.locator('.viewer').focus();
  await pressAll(page, 'Tab');
  await type('Łódź Dvořák');
  await type('1 High Street\nქართლი');
  await type('swordfish');
  await page.keyboard.insertText('é'); // on the check box, where it means nothing
  await pressAll(page, 'Space', 'Tab', 'ArrowDown', 'Tab', 'y', 'Tab');
  await type('Prof');
  await pressAll(page, 'ArrowDown', 'Shift+ArrowDown', 'Tab');
  await type('100');
  await page.getByText('The totals in this form are not worked out').waitFor();
  // The question waits, and takes none of these for its answer.
  await pressAll(page, 'Space', '1', '9', 'Enter');
  await page.locator('.viewer').focus();
  await button(page, 'Continue').click();
  await expect.poll(() => field(page, 'total').inputValue()).toBe('119');
  await field(page, 'tax').focus();
  // Around to the first page, where the address goes on, and back.
  await pressAll(page, 'Tab', 'Tab');
  await page.keyboard.type(' LS1');
  await pressAll(page, 'Shift+Tab', 'Shift+Tab');
  await page.keyboard.type('20');

  const filled = {
    name: 'Łódź Dvořák',
    address: '1 High Street\nქართლი LS1',
    secret: 'swordfish',
    agreed: 'Yes',
    size: 'large',
    region: ['YT'],
    title: ['prof'],
    colours: ['red', 'green'],
    price: '100',
    tax: '20',
    total: '120',
  };
  expect(await valuesIn(await window.save())).toEqual(filled);

  await button(page, 'Fill & Sign').click();
  await button(page, 'Reset form').click();
  await button(page, 'Continue').click();
  await expect.poll(() => field(page, 'tax').inputValue()).toBe('');
  expect(await valuesIn(await window.save())).toMatchObject({ name: '', agreed: 'Off', colours: [], tax: '' });
  await pressAll(page, 'Control+z');
  await expect.poll(() => field(page, 'tax').inputValue()).toBe('20');

  await button(page, 'Flatten form').click();
  await page.getByText(/^Flatten the form\?.*You can undo this\.$/).waitFor();
  await button(page, 'Continue').click();
  await field(page, 'tax').waitFor({ state: 'detached' });
  const flattened = await window.save();
  const texts = await textsInSecondReader(flattened);
  expect(await valuesIn(flattened)).toEqual({});
  expect(texts[0]).toMatch(/Łódź Dvořák\s*1 High Street\s+ქართლი LS1\s*\*{9}\s*Yukon\s*Prof\s*red\s*green/);
  expect(texts.at(-1)).toMatch(/^100\s*20\s*120$/);
});

test('no letter is lost to printing, a switch of tabs or closing, Escape gives typing up, and a full field says so', async () => {
  const window = await new ToolWindow(600).start('View', application());
  const { page, system } = window;
  async function typeInto(name: string, text: string): Promise<void> {
    await field(page, name).click();
    await page.keyboard.type(text);
  }

  await typeInto('name', 'Printed');
  await pressAll(page, 'Control+p');
  await answerPrompt(page, 'Print document', '1');
  await expect.poll(() => system.printer.jobs.length, { timeout: 60_000 }).toBe(1);
  expect(firstPagePixels(system.printer.jobs[0]!.pdf).some(level => level < 128)).toBe(true);

  await typeInto('name', ' and regretted');
  await pressAll(page, 'Escape');
  expect(await field(page, 'name').inputValue()).toBe('Printed');
  const radio = field(page, 'size').first();
  // By the field's own name alone, nobody who doesn't see the page could tell one from the other.
  for (const name of ['size: small', 'size: large']) await page.getByRole('radio', { name, exact: true }).waitFor();
  await radio.dblclick();
  expect(await radio.isChecked()).toBe(true);
  await radio.click();
  await expect.poll(() => radio.isChecked()).toBe(false);
  await runCommand(page, 'Hand tool');
  const { x, y, width, height } = (await radio.boundingBox())!;
  await page.mouse.dblclick(x + width / 2, y + height / 2);
  await expect.poll(() => radio.isChecked()).toBe(true);
  await runCommand(page, 'Hand tool');
  await radio.click();
  await field(page, 'region').click();
  await pressAll(page, 'ArrowDown', 'Tab');
  expect(await page.locator('select:open').count()).toBe(0);

  system.dialogs.answers.open.push([putFile(window.folder, 'twin.pdf', application())]);
  await pressAll(page, 'Control+o');
  await page.getByRole('tab', { name: 'twin.pdf', selected: true }).waitFor();
  await page.getByRole('tab', { name: 'document.pdf' }).click();
  await typeInto('address', 'Mine');
  // Without a press, which would take the focus from the field first.
  await page.getByRole('tab', { name: 'twin.pdf' }).dispatchEvent('click');
  await page.getByRole('region', { name: 'twin.pdf' }).locator('[data-field-name="address"]').waitFor();
  await pressAll(page, 'Control+w');
  await expect.poll(() => tabNames(page)).toHaveLength(1);

  const tooMuch = ` in far more letters than a field of this width can show ${'however small they are set '.repeat(4)}`;
  await typeInto('name', tooMuch);
  await pressAll(page, 'Tab');
  await page.getByText('Some of this text is too long for its field.').waitFor();

  await typeInto('title', 'ไทย');
  await pressAll(page, 'Tab');
  await page.getByText("The field keeps “ไ”, but it can't be printed").waitFor();

  await typeInto('secret', '123-45-6789');
  expect(await field(page, 'secret').inputValue()).toBe('123456789');
  await page.keyboard.type('0');
  await page.getByText('This field takes 9 characters').waitFor();
  expect(await field(page, 'secret').inputValue()).toBe('123456789');

  await typeInto('title', 'Last words');
  await pressAll(page, 'Control+w');
  await button(page.getByRole('dialog'), 'Save').click();
  await expect.poll(() => tabNames(page)).toEqual([]);
  expect(await valuesIn(readFileSync(window.path))).toMatchObject({
    name: `Printed${tooMuch}`,
    size: 'Off',
    region: ['AB'],
    address: 'Mine',
    secret: '123456789',
    title: ['ไทยLast words'],
  });
});

test('Ctrl+Z takes back the typing in a field, and then the step before it, whatever field has the focus', async () => {
  const window = await new ToolWindow(600).start('View', application());
  const { page } = window;
  const undo = () => pressAll(page, 'Control+z');
  const expectValue = (name: string, value: string) => expect.poll(() => field(page, name).inputValue()).toBe(value);

  await field(page, 'name').focus();
  await page.keyboard.type('Ada');
  await pressAll(page, 'Tab');
  await page.keyboard.type('L');
  await undo();
  await expectValue('address', '');
  await pressAll(page, 'Control+Shift+z');
  await expectValue('address', 'L');
  await undo();
  expect(await field(page, 'name').inputValue()).toBe('Ada');
  await undo();
  await expectValue('name', '');
  await pressAll(page, 'Control+y');
  await expectValue('name', 'Ada');

  await field(page, 'agreed').focus();
  await pressAll(page, 'Space');
  await page.getByText('Unsaved changes').waitFor();
  await undo();
  await expect.poll(() => field(page, 'agreed').isChecked()).toBe(false);

  // What was typed there before may still be on its way.
  await window.whileHeldUp('forms.setValue', async () => {
    await field(page, 'name').fill('Grace');
    await pressAll(page, 'Tab');
    await page.keyboard.type('Road');
    await pressAll(page, 'Shift+Tab');
    await undo();
  });
  await expectValue('address', '');
  await expectValue('name', 'Grace');

  await pressAll(page, 'Control+f', 'x', 'Control+z', 'Control+z', 'Control+z');
  expect(await page.getByLabel('Find text').evaluate(find => find === document.activeElement)).toBe(true);
  await expectValue('name', 'Grace');
});

test('Ctrl+Z takes back, step by step, what was fitted into a field of nine places', async () => {
  const { page } = await new ToolWindow(600).start('View', application());
  const secret = field(page, 'secret');
  await field(page, 'name').click();
  await page.keyboard.type('123-45-6789');
  await pressAll(page, 'Control+a', 'Control+c');

  await secret.click();
  await page.keyboard.type('123-45-6789');
  expect(await secret.inputValue()).toBe('123456789');
  await pressAll(page, 'x', 'Control+z');
  expect(await secret.inputValue()).toBe('123-45-67');
  await pressAll(page, 'Control+Shift+z');
  expect(await secret.inputValue()).toBe('123456789');
  await pressAll(page, 'Control+z', 'Control+z');
  expect(await secret.inputValue()).toBe('');

  await page.keyboard.type('old');
  await pressAll(page, 'Control+a', 'Control+v');
  expect(await secret.inputValue()).toBe('123456789');
  await pressAll(page, 'Control+z');
  expect(await secret.inputValue()).toBe('old');
  await page.keyboard.type('er');
  expect(await secret.inputValue()).toBe('older');
});

/** The next value that is sent to the engine names no field, or ends the worker. */
function spoilNextWrite(page: Page, how: 'refusal' | 'crash'): Promise<void> {
  return page.evaluate(how => {
    const { postMessage } = Worker.prototype;
    Worker.prototype.postMessage = function (this: Worker, message: CallMessage, transfer?: object) {
      if (message.method !== 'forms.setValue') return postMessage.call(this, message, transfer);
      Worker.prototype.postMessage = postMessage;
      if (how === 'refusal') this.postMessage({ ...message, args: { ...message.args, id: 0 } });
      else this.dispatchEvent(new ErrorEvent('error', { message: 'Out of memory' }));
    };
  }, how);
}

test('a refused value goes back to the stored one, and one that a restart of the engine lost is written again', async () => {
  // Too large to be replayed once it is saved: it is opened anew, with other object numbers.
  const window = await new ToolWindow(600).start('View', application([stream(' '.repeat(17 * 2 ** 20))]));
  const { page } = window;
  async function enter(text: string): Promise<void> {
    await field(page, 'name').fill(text);
    await pressAll(page, 'Enter');
  }

  await spoilNextWrite(page, 'refusal');
  await enter('Ada');
  await page.getByText('This form field is no longer on the page.').waitFor();
  await expect.poll(() => field(page, 'name').inputValue()).toBe('');
  await enter('Ada');
  expect(await valuesIn(await window.save())).toMatchObject({ name: 'Ada' });

  await spoilNextWrite(page, 'crash');
  await enter('Grace');
  expect(await valuesIn(await window.save())).toMatchObject({ name: 'Grace' });
  expect(await page.getByText('Not applied').count()).toBe(0);
});

test('a form whose pages a program makes is told apart from one that still loads', async () => {
  const bytes = pdfOfPages([{ text: 'Please wait...' }], { catalog: '/NeedsRendering true/AcroForm<</Fields[]/XFA()>>' });
  const { page } = await new ToolWindow(600).open(bytes);
  await page.getByText('This form can’t be shown or filled in here').waitFor();
});
