// Selecting text with the mouse in the real window: the selection lies on the glyphs, whatever their widths and direction.
import { afterAll, beforeAll, expect, test } from 'vitest';
import { pageObject, pdfOfPages, stream, type PageSketch } from '../support/fixtures/pdfFile';
import { Reader } from '../support/window/Reader';
import { ToolWindow } from '../support/window/ToolWindow';
import { moveReleased, openTool, runCommand } from '../support/window/windowDriver';

// The red letters are to be selected. The wide spacing is nothing that a font of the system would have.
const words = (red: string, [before, after]: string[]) => `(${before}) Tj 1 0 0 rg (${red}) Tj 0 g (${after}) Tj`;
const latin = `BT /F1 30 Tf 60 200 Td 9 Tc (illi ) Tj 0 Tc ${words('HMEN', ['WW', 'iii'])} ET`;
const PAGES: (PageSketch & { why: string; selected: string; reads: 'right' | 'left' | 'down' | 'up'; turns?: number })[] = [
  { why: 'upright text', content: latin, selected: 'HMEN', reads: 'right' },
  { why: 'a page turned in the file', content: latin, entries: '/Rotate 90', selected: 'HMEN', reads: 'down' },
  {
    why: 'a link, which is not followed',
    content: latin,
    entries: '/Annots[<</Subtype/Link/Rect[0 0 400 400]/Dest[9/Fit]>>]',
    selected: 'HMEN',
    reads: 'right',
  },
  { why: 'a turned view', content: latin, turns: 3, selected: 'HMEN', reads: 'up' },
  { why: 'both', content: latin, entries: '/Rotate 90', turns: 1, selected: 'HMEN', reads: 'left' },
  {
    why: 'right-to-left text',
    content: `BT /F2 30 Tf 60 200 Td ${words('HMEN', ['BB', 'DDDD'])} ET`,
    selected: 'ודהג',
    reads: 'left',
  },
];
const count = PAGES.length + 8;
const hebrew = Object.entries({ B: 0x5d0, D: 0x5d1, H: 0x5d2, M: 0x5d4, E: 0x5d3, N: 0x5d5 });
const toUnicode = `1 begincodespacerange <00> <ff> endcodespacerange ${hebrew.length} beginbfchar ${hebrew
  .map(([glyph, letter]) => `<${glyph.charCodeAt(0).toString(16)}> <0${letter.toString(16)}>`)
  .join(' ')} endbfchar`;

let reader: Reader;
beforeAll(async () => {
  const pages = Array.from({ length: count }, (_, index): PageSketch => ({
    size: [400, 400],
    resources: `/Font<</F1 3 0 R/F2 ${pageObject(count)} 0 R>>`,
    ...(PAGES[index] ?? { text: `Sheet ${index + 1}`, content: 'BT /F1 18 Tf 40 100 Td (second line) Tj ET' }),
  }));
  const font = `<</Type/Font/Subtype/Type1/BaseFont/Helvetica/ToUnicode ${pageObject(count) + 1} 0 R>>`;
  reader = await Reader.open(pdfOfPages(pages, { objects: [font, stream(toUnicode)] }));
  await reader.zoom(1.5);
});
afterAll(() => reader.close());

async function readable(number: number): Promise<void> {
  await reader.goTo(count); // going to the current page scrolls nothing, and its top may be out of view
  await reader.goTo(number);
  await reader.sharp(number);
  await reader.box(number).locator('.text-line').first().waitFor({ state: 'attached' });
}

function copiedText({ viewer } = reader): Promise<string> {
  return viewer.evaluate(viewer => {
    const clipboardData = new DataTransfer();
    viewer.dispatchEvent(new ClipboardEvent('copy', { clipboardData, bubbles: true, cancelable: true }));
    return clipboardData.getData('text/plain');
  });
}

test.each(PAGES.map((page, index) => ({ ...page, number: index + 1 })))(
  '$why',
  async ({ number, turns = 0, reads, selected }) => {
    for (let turn = 0; turn < turns; turn++) await reader.press('Rotate view');
    await readable(number);
    const ink = await reader.pixelsWhere((red, green) => red > 200 && green < 100);
    const [x, y] = [(ink.left + ink.right) / 2, (ink.top + ink.bottom) / 2];
    const ends: [number, number][] =
      reads === 'left' || reads === 'right'
        ? [
            [ink.left, y],
            [ink.right, y],
          ]
        : [
            [x, ink.top],
            [x, ink.bottom],
          ];
    if (reads === 'left' || reads === 'up') ends.reverse();
    await reader.drag(ends[0]!, ends[1]!);
    const mark = (await reader.box(number).locator('.selected-text').boundingBox())!;
    const copied = await copiedText();
    for (let turn = turns; turn % 4; turn++) await reader.press('Rotate view');

    expect(copied).toBe(selected);
    // Along the line the mark reaches past the ink by the letters' side bearings alone.
    const margins = [ink.left - mark.x, mark.x + mark.width - ink.right, ink.top - mark.y, mark.y + mark.height - ink.bottom];
    expect(Math.min(...margins)).toBeGreaterThanOrEqual(0);
    expect(Math.max(...(reads === 'left' || reads === 'right' ? margins.slice(0, 2) : margins.slice(2)))).toBeLessThan(7);
  },
);

test('Ctrl+A takes the text of all pages, for copying and for redaction alike', async () => {
  await readable(1);
  await reader.viewer.press('Control+a');
  const last = Array.from({ length: count - PAGES.length }, (_, step) => `Sheet ${PAGES.length + step + 1}\nsecond line`);
  await expect.poll(() => copiedText()).toMatch(new RegExp(`^i l l i WWHMENiii\n[^]*\n${last.join('\n')}$`));

  await runCommand(reader.page, 'Mark selected text for redaction');
  await reader.page.getByText('Selected text marked for redaction.').waitFor();
  const dialog = await openTool(reader.page, 'Apply redactions');
  await dialog.getByText(`${count} marks on ${count} pages`).waitFor();
  await reader.page.keyboard.press('Escape');
  await reader.page.keyboard.press('Control+z');
});

test('a drag past the viewer’s edge scrolls on, and ends also when the window never hears of the release', async () => {
  const number = PAGES.length + 1;
  await readable(number);
  const viewer = (await reader.viewer.boundingBox())!;
  await reader.page.mouse.move(...(await reader.pointOn(number, 0.05, 0.14)));
  await reader.page.mouse.down();
  await reader.page.mouse.move(viewer.x + 500, viewer.y + viewer.height + 20);
  await expect.poll(() => copiedText()).toMatch(`Sheet ${number}\nsecond line\nSheet ${number + 1}\nsecond line`);
  await reader.page.mouse.move(viewer.x + 500, viewer.y + viewer.height - 5);
  const selected = await copiedText();
  await moveReleased(reader.page, [viewer.x + 500, viewer.y + 5]);
  expect(await copiedText()).toBe(selected);
  await reader.page.mouse.up();
});

test('a double click takes a word, a third the line, and Shift reaches over pages that were never drawn', async () => {
  const first = PAGES.length + 1;
  await readable(first);
  const word = await reader.pointOn(first, 0.15, 0.74);
  await reader.page.mouse.dblclick(...word);
  expect(await copiedText()).toBe('second');
  await reader.page.mouse.click(...word, { clickCount: 3 });
  expect(await copiedText()).toBe('second line');

  await reader.viewer.press('End');
  await reader.box(count).locator('.text-line').first().waitFor({ state: 'attached' });
  await reader.page.keyboard.down('Shift');
  await reader.page.mouse.click(...(await reader.pointOn(count, 0.9, 0.14)));
  await reader.page.keyboard.up('Shift');
  const sheets = Array.from({ length: count - first }, (_, step) => `second line\nSheet ${first + step + 1}`);
  await expect.poll(() => copiedText()).toBe(sheets.join('\n'));
});

test('a selection of which some text has not arrived yet is not copied in part', async () => {
  await readable(1);
  const copied = await reader.viewer.evaluate(viewer => {
    const [first, second] = viewer.querySelectorAll('.text-layer');
    getSelection()!.setBaseAndExtent(first!, 0, second!, second!.childNodes.length);
    second!.setAttribute('aria-busy', 'true');
    const clipboardData = new DataTransfer();
    viewer.dispatchEvent(new ClipboardEvent('copy', { clipboardData, bubbles: true, cancelable: true }));
    return clipboardData.getData('text/plain');
  });
  expect(copied).toBe('');
  await reader.page.getByText('Nothing was copied').waitFor();
});

test('a drag that begins beside a short line, over a watermark, takes the line alone', async () => {
  const watermark = 'BT /F1 90 Tf 0.7 0.7 -0.7 0.7 130 100 Tm (DRAFT) Tj ET';
  const letter = await Reader.open(
    pdfOfPages([{ content: `${watermark} BT /F1 12 Tf 40 200 Td (Kind regards) Tj ET`, size: [400, 400] }]),
  );
  try {
    await letter.box(1).locator('.text-line').first().waitFor({ state: 'attached' });
    await letter.drag(await letter.pointOn(1, 0.5, 0.49), await letter.pointOn(1, 0.09, 0.49));
    expect(await copiedText(letter)).toBe('Kind regards');
  } finally {
    await letter.close();
  }
});

test('drawn cells are copied row by row though each column is drawn by itself, of a part of the page and of all', async () => {
  const entries = ['200 342 Td (80) Tj', '200 310 Td (9) Tj', '40 350 Td (Garden) Tj 0 -16 Td (bench) Tj', '40 310 Td (Lamp) Tj'];
  const text = entries.map(entry => `BT /F1 12 Tf ${entry} ET`).join('\n');
  const rules = '30 300 300 70 re 30 325 m 330 325 l 190 300 m 190 370 l S';
  const table = await Reader.open(pdfOfPages([{ size: [400, 400], content: `${text} ${rules}` }]));
  try {
    await table.box(1).locator('.text-line').first().waitFor({ state: 'attached' });
    const window = Object.assign(new ToolWindow(400), { page: table.page });
    await window.whileHeldUp('core.ruledTables', async asked => {
      await table.drag(await table.pointOn(1, 0.09, 0.11), await table.pointOn(1, 0.6, 0.22));
      await asked();
    });
    await expect.poll(() => copiedText(table)).toBe('Garden bench\t80\nLamp\t9');
    await table.viewer.press('Control+a');
    await expect.poll(() => copiedText(table)).toBe('Garden bench\t80\nLamp\t9');
  } finally {
    await table.close();
  }
});

test('a drag along a table’s row takes the entry that was drawn after all rows, for copying and for redaction alike', async () => {
  const rows = ['40 350 Td (Name) Tj 100 0 Td (Address) Tj 160 0 Td (Age) Tj', '40 310 Td (Ann) Tj 260 0 Td (41) Tj'];
  const last = ['40 290 Td (Ben) Tj 100 0 Td (York) Tj 160 0 Td (38) Tj', '140 324 Td (Long Lane ) Tj 0 -14 Td (Oxford) Tj'];
  const content = [...rows, ...last].map(text => `BT /F1 12 Tf ${text} ET`).join('\n');
  const table = await Reader.open(pdfOfPages([{ size: [400, 400], content }]));
  try {
    await table.box(1).locator('.text-line').first().waitFor({ state: 'attached' });
    await table.drag(await table.pointOn(1, 0.09, 0.215), await table.pointOn(1, 0.8, 0.215));
    await expect.poll(() => copiedText(table)).toBe('Ann\tLong Lane Oxford\t41');
    await runCommand(table.page, 'Mark selected text for redaction');
    await table.page.getByText('Selected text marked for redaction.').waitFor();
    const dialog = await openTool(table.page, 'Apply redactions');
    await dialog.getByText(/Ann.*Oxford/).waitFor();
    expect(await dialog.getByText(/Ben|York|Name/).count()).toBe(0);
  } finally {
    await table.close();
  }
});
