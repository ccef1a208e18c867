// Passwords, redaction, sanitising and the eraser in the real window, judged in the saved file.
import { readdirSync, readFileSync, statSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { drawnLetters, LETTERS } from '../support/fixtures/drawnLetters';
import { trappingPage } from '../support/fixtures/hostilePages';
import { numberedPages, pageObject, pdfOfPages, stream } from '../support/fixtures/pdfFile';
import { textsInSecondReader, withSecondReader } from '../support/secondReader';
import { temporaryFolder } from '../support/temporaryFolder';
import { ToolWindow } from '../support/window/ToolWindow';
import { answerPrompt, button, dragOver, drawnPage, putFile, runCommand, startForTest } from '../support/window/windowDriver';

const lines = (...texts: string[]) =>
  texts.map((text, index) => `BT /F1 18 Tf 40 ${260 - 100 * index} Td (${text}) Tj ET`).join('\n');
const textsOf = async (file: string, password?: string) =>
  (await textsInSecondReader(readFileSync(file), password)).map(text => text.replace(/\s+/g, ' ').trim());

/** Which no search finds. */
const LETTERHEAD = drawnLetters([...LETTERS, ...LETTERS], 40, 20);

function letter(): Uint8Array {
  return pdfOfPages(
    [
      { size: [400, 300], content: lines('ann@example.org', 'office@example.org', 'Verdict begins') + ` ${LETTERHEAD}` },
      { size: [400, 300], content: lines('and ends', 'bob@example.org') },
      { size: [400, 300], content: lines('Salary', 'Harmless'), entries: '/Rotate 90' },
    ],
    { objects: ['<</Author(Whistleblower)>>'], trailer: `/Info ${pageObject(3)} 0 R` },
  );
}

async function markAddresses(page: Page, finishWith: string): Promise<void> {
  await runCommand(page, 'Find and redact');
  const dialog = page.getByRole('dialog', { name: 'Find and redact' });
  await dialog.getByLabel('Text to find').fill('example');
  await button(dialog, 'Find').click();
  await dialog.getByText('3 results for "example" on 2 pages').waitFor();
  await dialog.getByLabel('Text to find').fill('exämple');
  await button(dialog, 'Find').click();
  await dialog.getByText('3 results for "exämple" on 2 pages, spelled otherwise').waitFor();
  await dialog
    .getByLabel(/ann@example.org.*Spelled otherwise/)
    .and(dialog.locator(':checked'))
    .waitFor();
  await button(dialog, 'Common information').click();
  await button(dialog, 'Mark results').and(dialog.locator(':disabled')).waitFor();
  await button(dialog, 'Find').click();
  await dialog.getByText('3 results for email addresses on 2 pages').waitFor();
  await dialog.getByLabel('office@example.org').uncheck();
  await button(dialog, finishWith).click();
}

/** The files of the data folder that hold a document. */
function documentsIn(userData: string): string[] {
  const paths = readdirSync(userData, { recursive: true, encoding: 'utf8' }).filter(name => name.endsWith('.pdf'));
  return paths.filter(name => statSync(join(userData, name)).isFile());
}

test('what is found, selected or boxed is gone from the saved file, the history and the data folder', async () => {
  const file = putFile(temporaryFolder(), 'letter.pdf', letter());
  const { page, userData } = await startForTest({ args: [file] });
  await drawnPage(page, 1).waitFor();
  await markAddresses(page, 'Mark 2 results');
  await page.getByText('Marked 2 results for redaction.').waitFor();
  await drawnPage(page, 1).waitFor();
  const [from, to] = await Promise.all(
    ['Verdict begins', 'and ends'].map(text => page.locator('.text-layer').getByText(text).elementHandle()),
  );
  await page.evaluate(([from, to]) => getSelection()!.setBaseAndExtent(from!.firstChild!, 8, to!.firstChild!, 3), [from, to]);
  // Saving changes no text.
  await page.keyboard.press('Control+s');
  await page.getByText('Saved letter.pdf').waitFor();
  expect(documentsIn(userData)).toHaveLength(1);
  await runCommand(page, 'Mark selected text for redaction');
  await page.getByText('Selected text marked for redaction.').waitFor();
  await button(page, 'Organize').click(); // where a drag would move pages
  await runCommand(page, 'Mark area for redaction');
  await dragOver(page, 3, [0.8, 0.05, 0.97, 0.4]);
  await page.getByText('Area marked for redaction.').waitFor();

  for (const isUndone of [true, false]) {
    await runCommand(page, 'Apply redactions');
    await page.getByText('5 marks on 3 pages').waitFor();
    await page.getByLabel('Show text on the boxes').check();
    await page.getByLabel('Overlay text').fill('X');
    await button(page, 'Apply 5 redactions').click();
    await page.getByRole('dialog').waitFor({ state: 'detached' });
    await page.getByText('Redacted 5 areas on 3 pages. Save to make it permanent.').waitFor();
    if (isUndone) await page.keyboard.press('Control+z');
  }
  await runCommand(page, 'Sanitize document');
  await button(page, 'Remove 1 item').click();
  await page.getByText('Removed 1 item of hidden information.').waitFor();
  await page.keyboard.press('Control+s');
  await page.getByText('Undo history cleared').waitFor();

  const texts = (await textsOf(file)).map(text => text.replace(/[X ]/g, ''));
  expect(texts).toEqual(['office@example.orgVerdict', 'ends', 'Harmless']);
  expect(JSON.stringify(await withSecondReader(readFileSync(file), pdf => pdf.getMetadata()))).not.toContain('Whistleblower');
  expect(documentsIn(userData)).toEqual([]);
});

test('a result that is likely two people is not ticked', async () => {
  const wrapped = "BT /F1 18 Tf 20 TL 40 130 Td (Is it Dr Martin?) ' (Simon asked.) ' ET";
  const content = `${lines('Ask Dr Martin? Simon knows', 'See Dr Martin. Simon left', 'Dr. Martin Simon')} ${wrapped}`;
  const page1 = { size: [400, 300] as [number, number], content };
  const file = putFile(temporaryFolder(), 'letter.pdf', pdfOfPages([page1]));
  const { page } = await startForTest({ args: [file] });
  await drawnPage(page, 1).waitFor();
  await runCommand(page, 'Find and redact');
  const dialog = page.getByRole('dialog', { name: 'Find and redact' });
  await dialog.getByLabel('Text to find').fill('Dr Martin Simon');
  await button(dialog, 'Find').click();
  await dialog.getByText('5 results for "Dr Martin Simon" on 1 page, spelled otherwise').waitFor();
  const rows = await dialog.getByRole('checkbox', { name: /^Page 1/ }).all();
  expect(await Promise.all(rows.map(row => row.isChecked()))).toEqual([false, false, true, false, false]);
});

test('results follow a change of the document, what they can’t hold is told again, and a redaction that is undone removes no backup', async () => {
  const file = putFile(temporaryFolder(), 'letter.pdf', letter());
  const { page, userData } = await startForTest({ args: [file] });
  await drawnPage(page, 1).waitFor();
  await button(page, 'Protect').click();
  await button(page, 'Find and redact').dblclick();
  const dialog = page.getByRole('dialog', { name: 'Find and redact' });
  await dialog.getByLabel('Text to find').fill('office@');
  await button(dialog, 'Find').click();
  await dialog.getByText('Page 1', { exact: true }).waitFor();
  await runCommand(page, 'Reverse page order');
  await dialog.getByText('Page 3', { exact: true }).waitFor();

  await button(dialog, 'Mark and apply').click();
  await page
    .getByRole('dialog', { name: 'Apply redactions' })
    .getByText('A few words on page 3 are pictures or shapes')
    .waitFor();
  await button(page, 'Apply 1 redaction').click();
  await page.getByText('Redacted 1 area on 1 page.').waitFor();
  await page.keyboard.press('Control+z');
  await page.keyboard.press('Control+s');
  await page.getByText('Saved letter.pdf. 1 redaction mark is not applied yet: the words under it can still be read.').waitFor();
  expect(await textsOf(file)).toContainEqual(expect.stringContaining('office@example.org'));
  expect(documentsIn(userData)).toHaveLength(1);
});

test('a redaction that is restored after the program was ended still leaves no backup', async () => {
  const [file, userData] = [putFile(temporaryFolder(), 'letter.pdf', letter()), temporaryFolder()];
  const first = await startForTest({ args: [file], userData });
  await drawnPage(first.page, 1).waitFor();
  await markAddresses(first.page, 'Mark and apply');
  await button(first.page, 'Apply 2 redactions').click();
  await first.page.getByText('Redacted 2 areas').waitFor();
  await first.stop();

  const { page, system } = await startForTest({ userData });
  await button(page.getByRole('dialog'), 'Restore').click();
  await drawnPage(page, 1).waitFor();
  system.dialogs.answers.save.push(file);
  await page.keyboard.press('Control+s');
  await page.getByText('Undo history cleared').waitFor();
  expect((await textsOf(file)).join()).not.toMatch(/ann|bob/);
  expect(documentsIn(userData)).toEqual([]);
});

test('a pattern that never ends is stopped for good; the redaction before it is kept, and still leaves no backup', async () => {
  const pages = ['Ann Smith', 'Olive Thornbury'].map(name => ({
    size: [400, 300] as [number, number],
    content: lines(name, 'The tenant shall keep the premises in good order'),
  }));
  const file = putFile(temporaryFolder(), 'lease.pdf', pdfOfPages(pages));
  const { page, userData } = await startForTest({ args: [file] });
  await drawnPage(page, 1).waitFor();
  async function redactName(number: number): Promise<void> {
    await dragOver(page, number, [0.05, 0.05, 0.9, 0.25]);
    await page.getByText('Area marked for redaction.').waitFor();
    await runCommand(page, 'Apply redactions');
    await button(page, 'Apply 1 redaction').click();
    await page.getByText('Redacted 1 area on 1 page.').waitFor();
  }
  await button(page, 'Protect').click();
  await button(page, 'Mark area').dblclick(); // as many people click on everything
  await dragOver(page, 1, [0.05, 0.5, 0.9, 0.9], 'right'); // marks nothing
  await redactName(1);
  await page.keyboard.press('Control+s');
  await page.getByText('Undo history cleared').waitFor();
  await redactName(2);

  await runCommand(page, 'Find and redact');
  const dialog = page.getByRole('dialog', { name: 'Find and redact' });
  await button(dialog, 'Pattern').click();
  await dialog.getByLabel('Regular expression').fill('(\\w+ ?)+:');
  await page.evaluate('globalThis.__pellixGuardScale = 0.1');
  await button(dialog, 'Find').click();
  await dialog.getByText('That took too long and was stopped. Your changes are kept.').waitFor();
  await page.keyboard.press('Escape');
  await runCommand(page, 'Rotate page clockwise');
  await page.keyboard.press('Control+s');
  await page.getByText('Undo history cleared').waitFor();
  expect((await textsOf(file)).join()).not.toMatch(/Ann|Olive/);
  expect(documentsIn(userData)).toEqual([]);
});

test('attached files that still hold a redacted name are told, beside one that takes its engine down', async () => {
  const first = pageObject(1);
  const data = ['<Buyer>Ann Smith</Buyer>', Buffer.from(trappingPage()).toString('latin1')];
  const letter = pdfOfPages([{ text: 'Ann Smith' }], {
    catalog: `/Names<</EmbeddedFiles<</Names[(a)${first} 0 R(b)${first + 1} 0 R]>>>>`,
    objects: [
      ...data.map((_, at) => `<</Type/Filespec/F(${at}.xml)/EF<</F ${first + 2 + at} 0 R>>>>`),
      ...data.map(own => stream(own)),
    ],
  });
  const { page } = await startForTest({ args: [putFile(temporaryFolder(), 'invoice.pdf', letter)] });
  await drawnPage(page, 1).waitFor();
  await runCommand(page, 'Mark area for redaction');
  await dragOver(page, 1, [0.02, 0.02, 0.5, 0.12]);
  await page.getByText('Area marked for redaction.').waitFor();
  await runCommand(page, 'Apply redactions');
  await button(page, 'Apply 1 redaction').click();
  const told = 'The attached file “0.xml” still holds “Ann Smith” (Sanitize removes it). 1 attached file may hold them too';
  await page.getByText(told).waitFor();
});

test('words that go with a field are told; where a name still stands only until it is sanitised, and again after an Undo', async () => {
  const field = '<</Subtype/Widget/FT/Tx/T(Parties)/V(Ann Roe and Bo Doe)/F 4/DA(/Helv 12 Tf 0 g)/Rect[40 100 240 120]>>';
  const bookmarks = pageObject(1) + 2;
  const form = pdfOfPages(
    [{ size: [400, 300], content: lines('Olive Thornbury', 'Thornbury'), entries: `/Annots[${pageObject(1)} 0 R]` }],
    {
      objects: [
        field,
        '<</Title(Ann Roe v. Thornbury)>>',
        `<</First ${bookmarks + 1} 0 R>>`,
        `<</Title(Ann Roe)/Parent ${bookmarks} 0 R>>`,
      ],
      catalog: `/Outlines ${bookmarks} 0 R`,
      trailer: `/Info ${pageObject(1) + 1} 0 R`,
    },
  );
  const { page } = await startForTest({ args: [putFile(temporaryFolder(), 'form.pdf', form)] });
  await drawnPage(page, 1).waitFor();
  async function redact(name: string, told?: string): Promise<void> {
    await runCommand(page, 'Find and redact');
    await page.getByLabel('Text to find').fill(name);
    await button(page.getByRole('dialog'), 'Find').click();
    await button(page, 'Mark and apply').click();
    if (told) await page.getByText(told).waitFor();
    await button(page, 'Apply 1 redaction').click();
    await page.getByRole('dialog').waitFor({ state: 'detached' });
  }
  const onPage = page.getByText('“Thornbury” still stands on page 1, and in the document properties (Sanitize clears them).');
  const notices = [
    '“Thornbury” still stands in the document properties (Sanitize clears them).',
    'Words that no mark covered went too: “… and Bo Doe”. “Ann Roe” still stands in the document properties (Sanitize clears them) and 1 bookmark.',
    'Words that no mark covered went too: “… and Bo Doe”. “Ann Roe” still stands in 1 bookmark.',
  ].map(text => page.getByText(text));
  const shown = () => Promise.all(notices.map(notice => notice.isVisible()));
  await redact('Olive Thornbury');
  await onPage.waitFor();
  await redact('Thornbury');
  expect(await onPage.isVisible()).toBe(false);
  await redact('Ann Roe', 'Fields are removed as a whole, and with them words that no mark covers: “… and Bo Doe”.');
  await expect.poll(shown).toEqual([true, true, false]);
  await runCommand(page, 'Sanitize document');
  await button(page, 'Remove 1 item').click();
  await page.getByText('Removed 1 item of hidden information.').waitFor();
  expect(await shown()).toEqual([false, false, true]);
  await page.keyboard.press('Control+z');
  await expect.poll(shown).toEqual([true, true, false]);
});

test('a letterhead is erased from every page of its size, and Undo brings it back', async () => {
  const pages = [400, 400, 300].map(width => ({ size: [width, 300] as [number, number], content: lines('Letterhead', 'Body') }));
  const window = await new ToolWindow(400).open(pdfOfPages(pages));
  const { page, path: file } = window;
  await runCommand(page, 'Remove logo or stamp');
  await dragOver(page, 1, [0.05, 0.03, 0.6, 0.2]);
  await page.getByLabel('Every page of this size (2 of 3)').check();
  await button(page, 'Remove').click();
  await page.getByText('Removed from 2 pages. 1 page of a different size left as they were.').waitFor();
  await page.keyboard.press('Control+s');
  await expect.poll(() => textsOf(file)).toEqual(['Body', 'Body', 'Letterhead Body']);
  await page.getByText('All changes saved').waitFor();

  const text = page.locator('.text-layer').first();
  await text.getByText('Letterhead').waitFor({ state: 'detached' });
  const body = await text.getByText('Body').elementHandle();
  await window.whileHeldUp('core.text', async () => {
    await page.keyboard.press('Control+z');
    await page.getByText('Unsaved changes').waitFor();
    await page.evaluate(body => getSelection()!.selectAllChildren(body!), body);
    await runCommand(page, 'Mark selected text for redaction');
  });
  // Another line has its number by now.
  await page.getByText('Nothing was marked: the selected text has changed meanwhile.').waitFor();
  await page.keyboard.press('Control+s');
  await expect.poll(() => textsOf(file)).toEqual(Array(3).fill('Letterhead Body'));
});

test('both passwords are added, and removed again after one question for the second', async () => {
  const [OPEN, OWNER] = ['a,b=c pässwörd', '密码'];
  const file = putFile(temporaryFolder(), 'lease.pdf', numberedPages(1));
  const { page, system } = await startForTest({ args: [file] });
  await drawnPage(page, 1).waitFor();
  await runCommand(page, 'Mark area for redaction');
  await dragOver(page, 1, [0.1, 0.05, 0.3, 0.15]);
  await page.getByText('Area marked for redaction.').waitFor();
  await runCommand(page, 'Add password');
  await page.keyboard.type('hz at once');
  await expect.poll(() => page.getByPlaceholder('Password', { exact: true }).inputValue()).toBe('hz at once');
  await page.keyboard.press('Enter');
  const refusal = page.getByText('The open passwords do not match.');
  await refusal.waitFor();
  await page.getByLabel('Restrict printing').check();
  const typed = {
    Password: OPEN,
    'Confirm password': OPEN,
    'Permissions password': OWNER,
    'Confirm permissions password': OWNER,
  };
  for (const [placeholder, text] of Object.entries(typed)) await page.getByPlaceholder(placeholder, { exact: true }).fill(text);
  expect(await refusal.count()).toBe(0);
  await page.keyboard.press('Enter');
  await page.getByText('Password added. lease.pdf is now encrypted. 1 redaction mark is not applied yet').waitFor();
  await expect(textsOf(file)).rejects.toThrow(/password/i);
  expect([await textsOf(file, OPEN), await textsOf(file, OWNER)]).toEqual([['Page 1'], ['Page 1']]);

  await page.getByRole('tab', { selected: true }).getByRole('button').click();
  system.dialogs.answers.open.push([file]);
  await page.keyboard.press('Control+o');
  await answerPrompt(page, 'Enter document password', OPEN);
  await drawnPage(page, 1).waitFor();
  await runCommand(page, 'Remove password');
  await answerPrompt(page, 'Enter the permissions password', OPEN);
  await page.getByText('That is not the permissions password for this document.').waitFor();
  await runCommand(page, 'Remove password');
  await answerPrompt(page, 'Enter the permissions password', OWNER);
  await button(page, 'Cancel').click();
  await runCommand(page, 'Remove password');
  await button(page, 'Continue').click();
  await page.getByText('Password removed.').waitFor();
  expect(await textsOf(file)).toEqual(['Page 1']);
});

test.each([
  { why: 'cancelled', dialog: () => undefined, told: /^The password was not added./ },
  { why: 'failed', dialog: () => Promise.reject(new Error()), told: /\. The password was not added./ },
])('a $why save adds no password, neither now nor the next time, and says so', async ({ dialog, told }) => {
  const folder = temporaryFolder();
  const damaged = pdfOfPages([{ text: 'Kept', entries: `/Annots[${pageObject(1)} 0 R]` }], {
    objects: ['<</Subtype/Text (slip) 1>>'],
  });
  const { page, system } = await startForTest({ args: [putFile(folder, 'damaged.pdf', damaged)] });
  await page.getByText('Some parts of the file are damaged').waitFor();
  system.dialogs.answers.save.push(dialog);
  await runCommand(page, 'Add password');
  for (const placeholder of ['Password', 'Confirm password'])
    await page.getByPlaceholder(placeholder, { exact: true }).fill('secret');
  await page.keyboard.press('Enter');
  await page.getByText(told).waitFor();

  system.dialogs.answers.save.push(join(folder, 'copy.pdf'));
  await page.keyboard.press('Control+s');
  await page.getByText('Saved copy.pdf').waitFor();
  expect(await textsOf(join(folder, 'copy.pdf'))).toEqual(['Kept']);
});
