// Text is corrected, restyled, retyped and added in the real window, and read from the saved file by a second reader.
import { readFileSync } from 'node:fs';
import { setTimeout as sleep } from 'node:timers/promises';
import { expect, test } from 'vitest';
import { numberedPages, pdfOfObjects, pdfOfPages, stream } from '../support/fixtures/pdfFile';
import { textPieces, textsInSecondReader, withSecondReader } from '../support/secondReader';
import { temporaryFolder } from '../support/temporaryFolder';
import { startTestEngine } from '../support/testEngine';
import { EditWindow } from '../support/window/EditWindow';
import type { Place } from '../support/window/ToolWindow';
import {
  button,
  copyOften,
  drawnPage,
  moveReleased,
  putFile,
  recoverable,
  startForTest,
  tabNames,
  withPassword,
} from '../support/window/windowDriver';

const engine = await startTestEngine();

const LEFT = ['The quick brown fox jumps over the', 'lazy dog, and the dog does not mind', 'it at all.'];
const RIGHT = ['The other column tells of something', 'else, and it must stay where it is when', 'its neighbour grows.'];
const DATE: Place = [150, 76];
const LEFT_COLUMN: Place = [120, 156];
const RIGHT_COLUMN: Place = [400, 156];

/** 600 by 800 points: a date, two columns, and a blue square. */
function paperPage(entries = '') {
  const column = (x: number, lines: string[]) =>
    `BT /F1 12 Tf 15 TL ${x} 655 Td ${lines.map(line => `(${line}) '`).join(' ')} ET`;
  const date = 'BT /F1 14 Tf 60 720 Td (Signed on 12 March 2024) Tj ET';
  const content = [date, column(60, LEFT), column(330, RIGHT), 'q 0 0 1 rg 60 400 40 40 re f Q'].join('\n');
  return { content, size: [600, 800] as [number, number], entries };
}
const paper = (entries?: string) => pdfOfPages([paperPage(entries)]);

const editorOf = ({ page }: EditWindow) => page.locator('[aria-label="Paragraph text"]:focus');
const piecesOf = (bytes: Uint8Array) => withSecondReader(bytes, document => textPieces(document, 0));
const wordsOf = async (bytes: Uint8Array) => (await textsInSecondReader(bytes))[0]!.replace(/\s+/g, ' ');

async function openEditor(window: EditWindow, place: Place, text: string): Promise<void> {
  await window.click(place);
  await editorOf(window).filter({ hasText: text }).waitFor();
}

async function press({ page }: EditWindow, ...keys: string[]): Promise<void> {
  for (const key of keys) await page.keyboard.press(key);
}

async function apply(window: EditWindow): Promise<void> {
  await press(window, 'Control+Enter');
  await window.page.locator('[data-open-editor]').waitFor({ state: 'detached' });
  await window.sharp();
}

async function addBox(window: EditWindow, place: Place): Promise<void> {
  await button(window.page, 'Add text').click();
  await window.click(place);
  await editorOf(window).waitFor();
}

async function pageOf(bytes: Uint8Array) {
  const { docId, pages } = await engine.open(bytes);
  return engine.call('text.paragraphs', { docId, pageId: pages[0]!.id });
}

/** Each piece of the paragraph with this word, as its text, weight, size and colour. */
async function looksOf(bytes: Uint8Array, word: string): Promise<string[]> {
  const { paragraphs, fonts } = await pageOf(bytes);
  return paragraphs
    .find(({ text }) => text.includes(word))!
    .lines.flatMap(({ pieces, runs }) =>
      pieces.map(({ text, runId }) => {
        const { fontKey, userSize, fill } = runs.find(run => run.id === runId)!;
        return `${text.trim()}|${fonts.find(font => font.key === fontKey)!.bold ? 'bold' : 'plain'} ${Math.round(userSize)} ${fill.join('')}`;
      }),
    );
}

test('a date is corrected, a sentence added, a word made bold and red, and the tab closed in mid-word', async () => {
  const window = await EditWindow.open(paper(), 600);
  const { page } = window;

  await openEditor(window, DATE, 'Signed');
  await press(window, 'End', 'Backspace', '9', 'Control+z', '5');
  await apply(window);
  const places = async (bytes: Uint8Array) => (await piecesOf(bytes)).map(({ text, origin }) => [text, ...origin]);
  const corrected = await window.save();
  expect(JSON.stringify(await places(corrected))).toBe(JSON.stringify(await places(paper())).replace('2024', '2025'));
  expect((await pageOf(corrected)).fonts).toHaveLength(1);

  await openEditor(window, LEFT_COLUMN, 'quick');
  await press(window, 'Control+End');
  await page.keyboard.type(' One more sentence makes this paragraph longer.');
  await openEditor(window, RIGHT_COLUMN, 'other');
  await page.mouse.dblclick(...(await window.inWindow([365, 156])));
  await button(page, 'Bold').click();
  await page.getByLabel('Text colour').fill('#ff0000');
  await button(page, 'Apply').click();
  await page.locator('[data-open-editor]').waitFor({ state: 'detached' });
  const grown = await window.save();
  expect(await wordsOf(grown)).toContain('it at all. One more sentence makes this paragraph longer.');
  expect((await pageOf(grown)).paragraphs.find(({ text }) => text.includes('longer'))!.bbox[2]).toBeLessThan(330);
  expect((await looksOf(grown, 'neighbour')).filter(look => !look.endsWith('plain 12 000'))).toEqual(['other|bold 12 100']);

  await openEditor(window, DATE, 'Signed');
  await press(window, 'End', 'Space', 'a', 'Control+w');
  await button(page.getByRole('dialog'), 'Save').click();
  await expect.poll(() => tabNames(page)).toEqual([]);
  expect(await wordsOf(readFileSync(window.path))).toContain('March 2025 a');
});

test('what is retyped, pasted, dropped or composed at 200 % is applied as it was shown', async () => {
  const window = await EditWindow.open(paper(), 600);
  const { page } = window;
  await window.zoom(2);
  await page.locator('.viewer').evaluate(viewer => viewer.scrollTo(0, 0));

  await openEditor(window, LEFT_COLUMN, 'quick');
  await press(window, 'Control+a');
  await page.keyboard.type('First\n\nThird ');
  const html =
    '<b style="color: red; font-size: 24px; position: fixed">re\u0301sume\u0301</b><img src="x"><script>evil()</script>';
  await window.transfer('paste', { html });
  expect(await editorOf(window).evaluate(editor => [...editor.querySelectorAll('*')].map(node => node.localName).join())).toBe(
    'div,div,br,div,span',
  );
  await apply(window);
  const retyped = await window.save();
  // Behind an empty line begins another paragraph.
  expect(await looksOf(retyped, 'First')).toEqual(['First|plain 12 000']);
  expect(await looksOf(retyped, 'Third')).toEqual(['Third|plain 12 000', 'résumé|bold 18 100']);

  await openEditor(window, [75, 156], 'First');
  expect(await editorOf(window).locator('> div').allTextContents()).toEqual(['First']);
  await openEditor(window, DATE, 'Signed');
  await press(window, 'End', 'Space');
  const input = await page.context().newCDPSession(page);
  await input.send('Input.imeSetComposition', { text: 'e', selectionStart: 1, selectionEnd: 1 });
  await input.send('Input.insertText', { text: 'é' });
  const { x, y } = (await editorOf(window).boundingBox())!;
  const data = { items: [{ mimeType: 'text/plain', data: 'Dropped ' }], dragOperationsMask: 1 };
  for (const type of ['dragEnter', 'dragOver', 'drop'] as const)
    await input.send('Input.dispatchDragEvent', { type, x: x + 3, y: y + 5, data });
  await press(window, 'End');
  await input.send('Input.imeSetComposition', { text: 'té', selectionStart: 2, selectionEnd: 2 });
  await window.click([200, 230]);
  await page.locator('[data-open-editor]').waitFor({ state: 'detached' });
  expect(await wordsOf(await window.save())).toMatch(/Dropped Signed.* 2024 été/);
});

test('a word goes through the clipboard, and a family that is chosen for it is shown and applied for it alone', async () => {
  const window = await EditWindow.open(paper(), 600);
  const { page } = window;
  await openEditor(window, LEFT_COLUMN, 'quick');
  await press(window, 'Control+Home', 'Control+Shift+ArrowRight');
  await page.getByLabel('Font family').selectOption('Caladea');
  const firstFamily = (element: Element) => getComputedStyle(element).fontFamily.split(',')[0];
  await expect.poll(() => editorOf(window).locator('span').evaluate(firstFamily)).toMatch(/Caladea/);
  await expect.poll(() => editorOf(window).evaluate(firstFamily)).toMatch(/Liberation.Sans/);

  await press(window, 'Control+End', 'Control+Shift+ArrowLeft', 'Control+Shift+ArrowLeft', 'Control+x', 'Home', 'Control+v');
  await apply(window);
  const saved = await window.save();
  expect(await wordsOf(saved)).toContain('mind all.it at');
  expect((await pageOf(saved)).fonts.map(font => font.baseName).join()).toMatch(/Caladea/);
});

test('boxes are added on a turned page, also in Arabic, and edited again after the file was reopened', async () => {
  const window = await EditWindow.open(paper('/Rotate 90'), 800);
  await addBox(window, [200, 300]);
  await window.page.keyboard.type('A new box');
  await addBox(window, [100, 300]);
  await window.page.keyboard.insertText('مرحبا بالعالم');
  await apply(window);
  const saved = await window.save();
  const { paragraphs } = await pageOf(saved);
  const boxes = paragraphs.filter(({ boxTag }) => boxTag);
  expect(boxes.map(({ text }) => text).sort()).toEqual(['A new box', 'مرحبا بالعالم']);

  const reopened = await EditWindow.open(saved, 800);
  const [x0, y0, x1, y1] = boxes.find(({ text }) => text === 'A new box')!.bbox;
  expect(Math.hypot(x1 - 200, y0 - 300)).toBeLessThan(5);
  await openEditor(reopened, [(x0 + x1) / 2, y0 + Math.min(20, (y1 - y0) / 2)], 'A new box');
  await press(reopened, 'End', '!');
  expect(await wordsOf(await reopened.save())).toContain('A new box!');
});

test("recognised text can be read while it is corrected, though its font's letters are black boxes", async () => {
  const program = readFileSync('resources/fonts/LiberationSans-Regular.ttf').toString('latin1');
  const scan = pdfOfObjects([
    '<</Type/Catalog/Pages 2 0 R>>',
    '<</Type/Pages/Kids[3 0 R]/Count 1>>',
    '<</Type/Page/Parent 2 0 R/MediaBox[0 0 600 800]/Resources<</Font<</F 5 0 R>>>>/Contents 4 0 R>>',
    stream('BT 3 Tr /F 14 Tf 60 720 Td (Signed on 12 March 2024) Tj ET'),
    `<</Type/Font/Subtype/TrueType/BaseFont/Boxes/Encoding/WinAnsiEncoding/FirstChar 32/LastChar 126/Widths[${'500 '.repeat(95)}]/FontDescriptor 6 0 R>>`,
    '<</Type/FontDescriptor/FontName/Boxes/Flags 32/FontBBox[0 -200 1000 900]/ItalicAngle 0/Ascent 900/Descent -200/CapHeight 700/StemV 80/FontFile2 7 0 R>>',
    stream(program, `/Length1 ${program.length}`),
  ]);
  const window = await EditWindow.open(scan, 600);
  await openEditor(window, DATE, 'Signed on 12 March 2024');
  expect(await editorOf(window).evaluate(editor => getComputedStyle(editor).fontFamily)).not.toContain('Pellix-PDF-');
});

test('clicks on text that is not open yet select the word or the paragraph, and what is typed at once takes its place', async () => {
  const window = await EditWindow.open(paper(), 600);
  await window.page.mouse.dblclick(...(await window.inWindow([145, 156])));
  await window.page.keyboard.type('slow red');
  await editorOf(window).filter({ hasText: 'The quick slow red fox jumps' }).waitFor();
  await apply(window);
  await window.page.mouse.click(...(await window.inWindow(DATE)), { clickCount: 3 });
  await window.page.keyboard.type('Not signed');
  await editorOf(window)
    .filter({ hasText: /^Not signed$/ })
    .waitFor();
  await apply(window);
  expect(await wordsOf(await window.save())).toContain('The quick slow red fox jumps over the');

  await window.page.mouse.dblclick(...(await window.inWindow([145, 156])));
  await press(window, 'Control+x');
  await editorOf(window).filter({ hasText: 'The quick slow fox' }).waitFor();
  await press(window, 'Control+End', 'Control+v');
  await editorOf(window)
    .filter({ hasText: /at all\.red ?$/ })
    .waitFor();
});

test('what is typed right after a click goes into the paragraph, and no key acts on it from outside', async () => {
  const window = await EditWindow.open(paper(), 600);
  const { page } = window;
  await button(page, 'View').click();
  await press(window, 'h');
  await button(page, 'Edit').click();
  await window.sharp();
  await window.click(DATE);
  await press(window, 'Home', 'h', 'Shift+X', 'Backspace', 'Space', 'End', 'Enter');
  await page.keyboard.type('here');
  await editorOf(window).waitFor();
  expect(await editorOf(window).locator('> div').allTextContents()).toEqual(['h Signed on 12 March 2024', 'here']);

  // Neither the bar's keys nor Ctrl+Z in the panel reach the page. A letter goes on into the text.
  await press(window, 'Tab', 'Backspace', 'h');
  await expect.poll(() => editorOf(window).locator('> div').allTextContents()).toEqual(['h Signed on 12 March 2024', 'hereh']);
  await page.getByLabel('Font size').fill('20');
  await press(window, 'Control+z');
  await expect.poll(() => page.getByLabel('Font size').inputValue()).toBe('14');
  await press(window, 'Control+z');
  await editorOf(window)
    .or(page.getByLabel('Paragraph text'))
    .filter({ hasText: /^h Signed on 12 March 2024$/ })
    .waitFor();
  await page.getByLabel('Paragraph text').focus();
  await press(window, 'Escape');
  await page.locator('[data-open-editor]').waitFor({ state: 'detached' });
  expect(await wordsOf(await window.save())).toContain('h Signed on 12 March 2024');
  await press(window, 'Control+z');
  await window.click(DATE);
  await press(window, 'End', 'Control+b', '!', 'Control+b', '?');
  await editorOf(window)
    .filter({ hasText: /^Signed on 12 March 2024!\?$/ })
    .waitFor();
  await apply(window);
  expect(await looksOf(await window.save(), 'Signed')).toEqual([
    'Signed on 12 March 2024|plain 14 000',
    '!|bold 14 000',
    '?|plain 14 000',
  ]);
});

test('a release that the window never hears of ends the press too, and nothing follows the mouse any more', async () => {
  const window = await EditWindow.open(paper(), 600);
  const { page } = window;
  await page.mouse.move(...(await window.inWindow(DATE)));
  await page.mouse.down();
  await press(window, 'Home', 'h');
  await moveReleased(page, await window.inWindow([400, 600]));
  await editorOf(window).filter({ hasText: 'hSigned' }).waitFor();
  await page.mouse.up();
  await apply(window);

  const moveAway = async () => moveReleased(page, await window.inWindow([400, 600]));
  await window.drag([80, 380], [290, 480], moveAway);
  await window.expectBox([270, 460, 40, 40], 5);
});

test('who clicks from paragraph to paragraph while typing loses no letter', async () => {
  const window = await EditWindow.open(paper(), 600);
  const { page } = window;
  // All of it comes before the first paragraph is found.
  const places = await Promise.all([DATE, LEFT_COLUMN, RIGHT_COLUMN].map(place => window.inWindow(place)));
  await Promise.all(
    places.flatMap((place, index) => [
      page.mouse.click(...place),
      ...['Home', `${index}`, 'h'].map(key => page.keyboard.press(key)),
    ]),
  );
  await editorOf(window).filter({ hasText: '2h' }).waitFor();
  expect(await wordsOf(await window.save())).toMatch(/0hSigned .*1h.*2h/);
});

test('however long the engine takes, what is typed behind a click lands there, in its order, and in no other paragraph', async () => {
  const window = await EditWindow.open(paper(), 600);
  const { page } = window;
  const typeAt = async (place: Place, ...keys: string[]) => {
    await window.click(place);
    await press(window, 'Home', ...keys);
  };
  await window.whileHeldUp('text.preview', async () => {
    await typeAt(DATE, '1', 'h');
    await page.getByText('Unsaved changes', { exact: true }).waitFor();
    await typeAt(LEFT_COLUMN, '2', 'h');
    for (const mode of ['View', 'Edit']) await button(page, mode).click();
    await typeAt(DATE, '3', 'h', 'Escape', 'h');
    await typeAt(LEFT_COLUMN, '4', 'h');
  });
  await editorOf(window).filter({ hasText: '4h2h' }).waitFor();
  await window.whileHeldUp('text.commit', async asked => {
    await typeAt(DATE, '5', 'h');
    await asked();
    // That is still being applied.
    await typeAt(LEFT_COLUMN, '6', 'h');
  });
  await editorOf(window).filter({ hasText: '6h4h2h' }).waitFor();

  const input = await page.context().newCDPSession(page);
  const mark = page.locator('.text-opening');
  await window.whileHeldUp('text.preview', async asked => {
    await typeAt(DATE);
    await input.send('Input.imeSetComposition', { text: 'e', selectionStart: 1, selectionEnd: 1 });
    await asked();
    await mark.waitFor();
    await page.locator('.work').getByText('Opening…').waitFor();
  });
  // By now the editor would have opened, and broken the word off.
  await page.waitForTimeout(300);
  await input.send('Input.insertText', { text: 'é' });
  // The next word begins while it opens.
  await input.send('Input.imeSetComposition', { text: 't', selectionStart: 1, selectionEnd: 1 });
  await page.waitForTimeout(300);
  await input.send('Input.insertText', { text: 'té' });
  await press(window, 'h');
  await editorOf(window).filter({ hasText: 'étéh5h3h1hSigned' }).waitFor();
  expect(await mark.count()).toBe(0);
  expect(await wordsOf(await window.save())).toMatch(/étéh5h3h1hSigned .*6h4h2hThe quick/);

  // Who has gone on to another field stays there.
  const find = page.getByLabel('Find text');
  await window.whileHeldUp('text.preview', async asked => {
    await window.click(RIGHT_COLUMN);
    await asked();
    await press(window, 'Control+f');
    await find.pressSequentially('qu');
  });
  await page.getByLabel('Paragraph text').filter({ hasText: 'other column' }).waitFor();
  await page.keyboard.type('ick');
  expect(await find.inputValue()).toBe('quick');

  // A number of the object that was selected before is not for the text.
  const field = (name: string) => page.getByRole('spinbutton', { name, exact: true });
  await window.click([80, 380]);
  await window.expectBox([60, 360, 40, 40]);
  await window.whileHeldUp('objects.edit', async asked => {
    await field('X').fill('70');
    await press(window, 'Enter');
    await asked();
    await window.click(DATE);
    await field('Rotation').click({ clickCount: 3 });
    await press(window, '3', '0');
  });
  await editorOf(window).filter({ hasText: 'Signed' }).waitFor();
  await press(window, 'x');
  expect(await wordsOf(await window.save())).toMatch(/^étéh.*x.*12 March 2024 /);
});

test('another mode and closing wait for what was typed into an editor that is still opening, or coming back after a save', async () => {
  const window = await EditWindow.open(paper(), 600);
  const { page } = window;
  const { x, y } = (await button(page, 'View').boundingBox())!;
  const date = await window.inWindow(DATE);
  await window.whileHeldUp('text.commit', async asked => {
    await Promise.all([page.mouse.click(...date), press(window, 'Home', 'a').then(() => page.mouse.click(x + 5, y + 5))]);
    await asked();
    await page.locator('.text-layer').first().waitFor();
    await page.getByText('Unsaved changes', { exact: true }).waitFor();
  });
  await page.locator('.text-layer').filter({ hasText: 'aSigned' }).waitFor();

  await button(page, 'Edit').click();
  await window.sharp();
  await openEditor(window, DATE, 'Signed');
  await press(window, 'Home', 'b', 'Control+s');
  await page.locator('[aria-label="Paragraph text"][aria-busy="true"]').waitFor();
  await Promise.all([page.keyboard.press('c'), page.mouse.click(x + 5, y + 5)]);
  await page.locator('.text-layer').filter({ hasText: 'bcaSigned' }).waitFor();

  await button(page, 'Edit').click();
  await window.sharp();
  await Promise.all([page.mouse.click(...date), press(window, 'Home', 'd', 'Control+w')]);
  await button(page.getByRole('dialog'), 'Save').click();
  await expect.poll(() => tabNames(page)).toEqual([]);
  expect(await wordsOf(readFileSync(window.path))).toContain('dbcaSigned');
});

test('what was typed behind a click is not lost when the person scrolls on before the editor is there', async () => {
  const window = await EditWindow.open(pdfOfPages([paperPage(), ...Array(7).fill(paperPage())]), 600);
  const { page } = window;
  const behindLastLine: Place = [200, 187];
  for (const [place, distance, text] of [
    [DATE, 0, 'z'],
    [DATE, 300, 'zz'],
    [DATE, 3000, 'zzz'],
    [behindLastLine, 300, 'it at all.z'],
  ] as const) {
    await window.whileHeldUp('text.preview', async asked => {
      await window.click(place);
      await press(window, 'z');
      await asked();
      await page.locator('.viewer').evaluate((element, top) => element.scrollTo(0, top), distance);
      await page.waitForTimeout(300);
    });
    await editorOf(window).filter({ hasText: text }).waitFor({ state: 'attached' });
    await page.locator('.viewer').evaluate(element => element.scrollTo(0, 0));
    await apply(window);
  }
  expect(await wordsOf(await window.save())).toContain('zzz');
});

test('what is written in another mode, while a text is still being saved, stays there', async () => {
  const window = await EditWindow.open(paper(), 600);
  const { page } = window;
  await openEditor(window, DATE, 'Signed');
  await press(window, 'Home', 'a');
  await window.whileHeldUp('text.commit', async asked => {
    await press(window, 'Control+s');
    await asked();
    await button(page, 'Comment').click();
    await button(page.getByRole('toolbar', { name: 'Comment tools' }), 'Add text').click();
    await window.click([150, 400]);
    await page.locator('textarea:focus').waitFor();
    await press(window, 'm', 'i', 'n', 'e');
  });
  expect(await page.getByLabel('New text').inputValue()).toBe('mine');
});

test('who saves in the middle of a word, and again behind it, can go on to another paragraph at once', async () => {
  const window = await EditWindow.open(paper(), 600);
  await openEditor(window, DATE, 'Signed');
  await window.whileHeldUp('text.commit', async asked => {
    await press(window, 'Home', 'm', 'i', 'Control+s');
    await asked();
    await press(window, 'n', 'e', 'Control+s');
    await window.click(LEFT_COLUMN);
  });
  // Two changes that waited for each other would be given up after ten seconds.
  await editorOf(window).filter({ hasText: 'The quick' }).waitFor({ timeout: 8000 });
  await expect.poll(() => wordsOf(readFileSync(window.path))).toContain('mineSigned');
});

test('Ctrl+O opens another file and Ctrl+F searches from within a paragraph, and Ctrl+W right behind a press on its tab closes that one', async () => {
  const window = await EditWindow.open(paper(), 600);
  const { page } = window;
  await openEditor(window, DATE, 'Signed');
  await press(window, 'End', 'X');
  window.system.dialogs.answers.open.push([putFile(window.folder, 'other.pdf', numberedPages(1))]);
  await press(window, 'Control+o');
  await page.getByRole('tab', { name: 'other.pdf', selected: true }).waitFor();
  await page.getByRole('tab', { name: 'document.pdf' }).click();
  expect(await wordsOf(await window.save())).toContain('2024X');

  await openEditor(window, DATE, 'Signed');
  await press(window, 'Z', 'Control+f');
  await page.keyboard.type('quick');
  await page.getByText('1 of 1').waitFor();
  expect(await wordsOf(await window.save())).toContain('Z');

  await window.whileHeldUp('text.preview', async asked => {
    await window.click(DATE);
    await press(window, 'Y');
    await asked();
    await page.getByRole('tab', { name: 'other.pdf' }).click();
    await press(window, 'Control+w');
  });
  await expect.poll(() => tabNames(page)).toEqual(['document.pdf']);
});

test('Ctrl+S behind a switch of mode is heard while the editor is still opening', async () => {
  const window = await EditWindow.open(paper(), 600);
  const { page } = window;
  const [date, { x, y }] = [await window.inWindow(DATE), (await button(page, 'View').boundingBox())!];
  await page.mouse.click(...date);
  await press(window, 'X');
  await page.mouse.click(x + 5, y + 5);
  await press(window, 'Control+s');
  await page.getByText('Saved document.pdf').waitFor({ timeout: 20_000 });
  expect(await wordsOf(readFileSync(window.path))).toContain('X');
});

test('saving leaves the caret where it was, and an undo on its way is waited for', async () => {
  const window = await EditWindow.open(paper(), 600);
  const { page } = window;
  await openEditor(window, DATE, 'Signed');
  await press(window, 'End', 'Space', 'a', 's', 'Space');
  expect(await wordsOf(await window.save())).toContain('2024 as');
  await page.keyboard.type('agreed');
  expect(await wordsOf(await window.save())).toContain('2024 as agreed');
  await press(window, 'Escape');
  await page.locator('[data-open-editor]').waitFor({ state: 'detached' });
  await press(window, 'Control+z');
  await window.click(DATE);
  await press(window, 'Home', 'x');
  await editorOf(window)
    .filter({ hasText: /^xSigned on 12 March 2024 as$/ })
    .waitFor();
  expect(await wordsOf(await window.save())).toContain('xSigned on 12 March 2024 as');
});

test('a question about saving gets the keys although the editor comes back behind it, and then the caret is where it was', async () => {
  const window = await EditWindow.open(await withPassword(paper(), '', 'owner'), 600);
  const { page } = window;
  await openEditor(window, DATE, 'Signed');
  await press(window, 'End', 'ArrowLeft', 'Backspace', '3');
  await editorOf(window).evaluate(editor => (editor.dataset.before = ''));
  await press(window, 'Control+s');
  const question = page.getByRole('dialog', { name: 'Save encrypted document' });
  await question.waitFor();
  await page.locator('[aria-label="Paragraph text"]:not([data-before])').waitFor();
  await page.keyboard.type('secret');
  await press(window, 'Escape');
  await question.waitFor({ state: 'detached' });
  await editorOf(window).waitFor();
  await page.keyboard.type('0');
  expect(await editorOf(window).innerText()).toBe('Signed on 12 March 20304');
});

test('what was typed into an open editor comes back after a crash', async () => {
  const userData = temporaryFolder();
  const window = await new EditWindow(600).start('Edit', paper(), { userData });
  await copyOften(window.page);
  await openEditor(window, DATE, 'Signed');
  await press(window, 'End');
  await window.page.keyboard.insertText(' and kept');
  await expect.poll(() => recoverable(window.page)).toEqual(['document.pdf']);
  await editorOf(window).filter({ hasText: '2024 and kept' }).waitFor();
  await window.application.stop('SIGKILL');

  const { page } = await startForTest({ userData });
  await button(page.getByRole('dialog', { name: 'Restore recovered documents?' }), 'Restore').click();
  await page
    .locator('.text-layer')
    .filter({ hasText: /2024\s+and kept/ })
    .waitFor();
});

test('text that no font can show comes back into view, and can be given up with the document', async () => {
  const window = await EditWindow.open(paper(), 600);
  const { page } = window;
  await openEditor(window, DATE, 'Signed');
  await press(window, 'End');
  await page.keyboard.insertText('\u{1f984}');
  await button(page, 'View').click();
  await page.getByText('Text was not changed: ').waitFor();
  await editorOf(window).filter({ hasText: '2024\u{1f984}' }).waitFor();

  // Enter leads back to it from the frame, and doesn't take the place of what is marked there.
  await press(window, 'Control+a');
  for (const control of [page.getByLabel('Page number'), page.getByRole('tab')]) {
    await control.press('Enter');
    await editorOf(window).filter({ hasText: '2024\u{1f984}' }).waitFor();
  }

  // With its own history.
  await press(window, 'Control+z');
  await editorOf(window).filter({ hasText: /2024$/ }).waitFor();
  await press(window, 'Control+y', 'End', '!');
  // A key right behind the press on another paragraph was meant for that one, and the editor that stays takes the next.
  await page.evaluate(
    ([clientX, clientY]) => {
      const at = { clientX, clientY, pointerId: 1, bubbles: true };
      const layer = document.querySelector('.edit-overlay')!;
      for (const type of ['pointerdown', 'pointerup']) layer.dispatchEvent(new PointerEvent(type, at));
      layer.dispatchEvent(new KeyboardEvent('keydown', { key: 'z', ctrlKey: true, bubbles: true, cancelable: true }));
    },
    await window.inWindow(LEFT_COLUMN),
  );
  await editorOf(window).waitFor();
  await press(window, 'End', '?');
  await editorOf(window).filter({ hasText: '2024\u{1f984}!?' }).waitFor();
  await press(window, 'Control+w');
  await button(page.getByRole('dialog'), 'Continue').click();
  await expect.poll(() => tabNames(page)).toEqual([]);
});

test('a shape and a paragraph are nudged and deleted together; text that fails to apply is kept', async () => {
  const window = await EditWindow.open(paper(), 600);
  const { page } = window;
  await window.click([80, 380]);
  await window.click(LEFT_COLUMN, 'Shift');
  await page.getByLabel('Font family').waitFor();
  await press(window, 'Shift+ArrowRight', 'Shift+ArrowRight');
  await window.expectBox([80, 360, 40, 40]);
  expect((await piecesOf(await window.save())).find(({ text }) => text === LEFT[0])!.origin).toEqual([80, 160]);
  await press(window, 'Delete');
  await page.getByText('Select an object to see its properties.').waitFor();
  expect(await wordsOf(await window.save())).not.toContain('quick');
  await press(window, 'Control+z');
  expect(await wordsOf(await window.save())).toContain('quick');

  await drawnPage(page, 1).waitFor();
  await openEditor(window, DATE, 'Signed');
  await press(window, 'End', '!');
  await page.getByLabel('Line spacing').last().fill('-3');
  await window.click(RIGHT_COLUMN);
  await page.getByText('Text was not changed: ').waitFor();
  // A change elsewhere in the document meanwhile does not keep it from being applied.
  await button(page, 'Bookmarks').click();
  await button(page, 'Add bookmark for the current page').click();
  await page.getByLabel('Bookmark title').press('Enter');
  await button(page, 'History').click();
  await button(page, 'Add bookmark').waitFor();
  await page.getByLabel('Line spacing').last().fill('16');
  await openEditor(window, RIGHT_COLUMN, 'other');
  expect(await wordsOf(await window.save())).toContain('2024!');
});

test('a paragraph that is nudged up to another line comes there in one step, and never takes that line along', async () => {
  const lines = [...RIGHT, 'Nothing else has to move.'].map(line => `(${line}) Tj`);
  const content = `BT /F1 12 Tf 15 TL 60 600 Td ${lines[0]} 0 -40 Td ${lines.slice(1).join(' T* ')} ET`;
  const window = await EditWindow.open(pdfOfPages([{ content, size: [600, 800] }]), 600);
  const baselines = async () => (await piecesOf(await window.save())).map(({ origin }) => origin[1]);
  await window.drag([400, 285], [40, 225]);
  await window.page.locator('.edit-frame').waitFor();
  await press(window, 'Shift+ArrowUp', 'Shift+ArrowUp', ...Array<string>(5).fill('ArrowUp'));
  expect(await baselines()).toEqual([200, 215, 230, 245]);
  await press(window, 'ArrowUp', 'Control+z');
  expect(await baselines()).toEqual([200, 240, 255, 270]);
});

test('what is pressed right behind arrow keys means what is selected then, however long their move takes', async () => {
  const window = await EditWindow.open(paper(), 600);
  const { page } = window;
  const starts = async () => {
    const pieces = await piecesOf(await window.save());
    return ['Signed', 'quick', 'column'].map(word => pieces.find(({ text }) => text.includes(word))!.origin[0]);
  };
  await press(window, 'Control+e');
  await page.locator('.edit-frame').waitFor();
  await press(window, 'Shift+ArrowRight');
  await window.whileHeldUp('text.transform', async asked => {
    await press(window, 'Control+e', 'ArrowRight', 'ArrowRight');
    await asked();
    await sleep(700); // the arrows would by now have become a move
  });
  expect(await starts()).toEqual([70, 62, 330]);

  await press(window, 'Shift+ArrowRight', 'Control+e', 'Enter', '2', 'Space');
  await editorOf(window).filter({ hasText: '2 The other column' }).waitFor();
  await press(window, 'Escape', 'Escape');
  expect(await starts()).toEqual([70, 72, 330]);
});

test('a paragraph is moved by its grip and by itself, and narrowed by its grip and by a handle', async () => {
  const window = await EditWindow.open(paper(), 600);
  const { page } = window;
  const savedColumn = async () => (await pageOf(await window.save())).paragraphs.find(({ text }) => text.includes('quick'))!;
  async function dragBy(name: string, across: number, down: number): Promise<void> {
    const { x, y, width, height } = (await button(page, name).boundingBox())!;
    const [[left], [right]] = [await window.inWindow([0, 0]), await window.inWindow([1, 0])];
    await page.mouse.move(x + width / 2, y + height / 2);
    await page.mouse.down();
    await page.mouse.move(x + width / 2 + across * (right - left), y + height / 2 + down * (right - left), { steps: 3 });
    await page.mouse.up();
  }

  await openEditor(window, LEFT_COLUMN, 'quick');
  await dragBy('Move paragraph', 0, 300);
  await page.locator('[data-open-editor]').waitFor({ state: 'detached' });
  const wide = await savedColumn();
  expect(Math.abs(wide.lines[0]!.baseline - 460)).toBeLessThan(1.5);

  await openEditor(window, [120, 456], 'quick');
  await dragBy('Change width', -50, 0);
  await apply(window);
  const narrow = await savedColumn();
  expect(narrow.bbox[2]).toBeLessThan(wide.bbox[2] - 40);
  // Its wraps are no breaks: it opens as it was typed.
  await openEditor(window, [120, 456], 'quick');
  expect(await editorOf(window).locator('> div').count()).toBe(narrow.lines.length);
  await press(window, 'Escape');

  await window.drag([120, 456], [320, 556]);
  await page.getByText('Unsaved changes').waitFor();
  const moved = await savedColumn();
  expect([Math.round(moved.bbox[0] / 20), await page.locator('[data-open-editor]').count()]).toEqual([13, 0]);
  await dragBy('Resize e', -50, 0);
  expect((await savedColumn()).bbox[2]).toBeLessThan(moved.bbox[2] - 45);
  await dragBy('Resize w', -20, 0);
  expect((await savedColumn()).bbox[0]).toBeLessThan(moved.bbox[0] - 15);
  await button(page, 'Resize e').waitFor();
});
