// Spell checking in the real window: the browser's marks, the text menu, the settings, and what a restart keeps.
import { readdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Locator, Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { SHIPPED } from '../../src/main/spelling/Dictionaries';
import type { Bridge } from '../../src/shared/requests';
import { putFiles } from '../support/folderContent';
import { temporaryFolder } from '../support/temporaryFolder';
import { addCheckedField, chooseFromTextMenu, markedLines, openTextMenu } from '../support/window/spellingDriver';
import { button, runCommand, startForTest } from '../support/window/windowDriver';

declare const pellix: Bridge;

async function startWithField(userData: string, words: string[]) {
  const application = await startForTest({ userData, env: { LANGUAGE: 'en_US' } });
  const field = await addCheckedField(application.page);
  // A text that a field comes with is checked whole; later only what is near the caret.
  await field.evaluate((area: HTMLTextAreaElement, text) => (area.value = text), words.map(word => `${word}\n`).join(''));
  await field.click();
  return { ...application, field };
}

const expectMarked = (field: Locator, words: string[]) => expect.poll(() => markedLines(field)).toEqual(words);
const rowsOf = (menu: Locator) => menu.getByRole('menuitem').allTextContents();

async function inSettings(page: Page, use: (section: Locator) => Promise<unknown>): Promise<void> {
  await runCommand(page, 'Settings');
  await use(page.getByRole('region', { name: 'Spelling' }));
  await button(page, 'Close dialog').click();
}

test('a wrong word is marked and replaced; an added word is remembered, an ignored one is not, even after a crash', async () => {
  const userData = temporaryFolder();
  const first = await startWithField(userData, []);
  await first.page.keyboard.type('house\nrecieve\nzorblat\nquuxly\n');
  await expectMarked(first.field, ['recieve', 'zorblat', 'quuxly']);

  await chooseFromTextMenu(first.field, 1, 'receive');
  await expect.poll(() => first.field.inputValue()).toBe('house\nreceive\nzorblat\nquuxly\n');
  await chooseFromTextMenu(first.field, 2, 'Add to dictionary');
  await chooseFromTextMenu(first.field, 3, 'Ignore');
  await expectMarked(first.field, []);
  await inSettings(first.page, async section => {
    await button(section, 'Remove zorblat').waitFor();
    expect(await section.getByRole('listitem').count()).toBe(1);
    await section.getByLabel('German').check();
    await section.getByText('the next time you start').waitFor();
  });
  await first.stop('SIGKILL');

  const second = await startWithField(userData, ['zorblat', 'quuxly', 'Häuser', 'zorblta']);
  await expectMarked(second.field, ['quuxly', 'zorblta']);
  expect((await rowsOf(await openTextMenu(second.field, 3)))[0]).toBe('zorblat');
  expect(await rowsOf(await openTextMenu(second.field, 0))).toEqual(['Cut', 'Copy', 'Paste', 'Select all']);
  expect(await second.page.evaluate(() => pellix.spelling.get())).toMatchObject({ words: ['zorblat'], awaitsRestart: false });
  expect(await second.page.evaluate(() => pellix.diagnostics.networkAttempts())).toEqual([]);
});

test('switching spelling off and on, and taking a word back, show at once; a broken profile is survived', async () => {
  const userData = temporaryFolder();
  putFiles(userData, { 'browser/Default/Preferences': Buffer.from([0x5b, 0xff, 0xfe]) });
  const { page, field } = await startWithField(userData, ['recieve', 'zorblat']);
  await expectMarked(field, ['recieve', 'zorblat']);
  await chooseFromTextMenu(field, 1, 'Add to dictionary');
  await expectMarked(field, ['recieve']);

  await inSettings(page, section => section.getByLabel('Check spelling as I type').uncheck());
  await expectMarked(field, []);
  expect(await rowsOf(await openTextMenu(field, 0))).toHaveLength(4);
  await inSettings(page, async section => {
    await section.getByLabel('Check spelling as I type').check();
    await button(section, 'Remove zorblat').click();
  });
  await field.click();
  await expectMarked(field, ['recieve', 'zorblat']);
  expect(readdirSync(join(userData, 'browser/Dictionaries'))).toEqual(['en-US-10-1.bdic', 'en-US-10-2.bdic']);
});

test('nothing in the profile turns the browser from the chosen language', async () => {
  const userData = temporaryFolder();
  putFiles(userData, {
    'spelling.json': '{"languages":["de"]}',
    'browser/Local State': '{"profile":{"last_used":"Profile 1"}}',
    'browser/Default/Preferences': '{"spellcheck":{"blocked_dictionaries":["de"]}}',
  });
  const { field } = await startWithField(userData, ['Häuser', 'Häusr']);
  await expectMarked(field, ['Häusr']);
});

test('a browser that could not be given its preferences counts as an attempt to fetch a dictionary', async () => {
  const userData = temporaryFolder();
  putFiles(userData, { 'browser/Default/Preferences/stuck': '', 'browser/Spare profile': '' });
  const { page } = await startWithField(userData, []);
  expect(await page.evaluate(() => pellix.diagnostics.networkAttempts())).toEqual(['spelling-dictionary:default']);
});

test('a word with a soft hyphen is replaced whole', async () => {
  const { field } = await startWithField(temporaryFolder(), ['beauti\u00adful']);
  await chooseFromTextMenu(field, 0, 'beautiful');
  await expect.poll(() => field.inputValue()).toBe('beautiful\n');
});

test('the browser takes every dictionary', async () => {
  const userData = temporaryFolder();
  writeFileSync(join(userData, 'spelling.json'), JSON.stringify({ languages: SHIPPED.map(({ code }) => code) }));
  // In the order of the table. Each is known to that language alone, and most only through its rules.
  const right = `organised neighborhoods grenouilles Häusern cigüeñas cucchiaini
    econômicas faturámos ziekenhuizen źdźbłem kitaplarımız книгами`.split(/\s+/);
  const wrong = ['neighbuorhoodz', 'книгамми'];
  const { field } = await startWithField(userData, [...right, ...wrong]);
  await expectMarked(field, wrong);
});

test('the menu edits, replaces a word that runs through several elements, and keeps a password to itself', async () => {
  const { page, field } = await startWithField(temporaryFolder(), ['house']);
  await chooseFromTextMenu(field, 0, 'Select all');
  await chooseFromTextMenu(field, 0, 'Cut');
  await expect.poll(() => field.inputValue()).toBe('');
  await chooseFromTextMenu(field, 0, 'Paste');
  await expect.poll(() => field.inputValue()).toBe('house\n');

  const editable = await addCheckedField(page, 'div');
  await editable.evaluate(element => (element.innerHTML = '<p>first</p><p>re<b>cie</b>ve it</p>'));
  await chooseFromTextMenu(editable, 1, 'receive');
  await expect.poll(() => editable.locator('p').allInnerTexts()).toEqual(['first', expect.stringMatching(/^receive\sit$/)]);
  await page.evaluate(() => document.execCommand('undo'));
  await expect.poll(() => editable.textContent()).toMatch(/^firstrecieve\sit$/);

  await editable.evaluate((element: HTMLElement) => {
    element.contentEditable = 'false';
    element.innerHTML = '<input type="password" spellcheck="true" value="recieve">';
  });
  await editable.locator('input').selectText();
  const menu = await openTextMenu(editable.locator('input'), 0);
  expect(await menu.getByRole('menuitem', { disabled: false }).allTextContents()).toEqual(['Paste', 'Select all']);
});
