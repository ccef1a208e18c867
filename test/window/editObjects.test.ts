// Pictures and shapes are edited in the real window, by mouse and by keyboard, into the saved file.
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { destroyAfter } from '../../src/mupdf/destroyAfter';
import { mupdf } from '../../src/mupdf/library';
import { pageObject, pdfOfPages, stream } from '../support/fixtures/pdfFile';
import { openDocument } from '../support/openDocument';
import { startTestEngine } from '../support/testEngine';
import { EditWindow } from '../support/window/EditWindow';
import type { Place } from '../support/window/ToolWindow';
import { button, putFile, runCommand, tabNames } from '../support/window/windowDriver';

const engine = await startTestEngine();

/** 600 by 800 points: a red logo at 50, 50 of 100 by 50, three squares of 40, a hairline, and a background. */
function drawing(entries = ''): Uint8Array {
  const content = [
    'q 0.95 g 0 0 600 800 re f Q',
    'q 100 0 0 50 50 700 cm /Logo Do Q',
    'q 0 0 1 rg 100 260 40 40 re f Q q 0 0 1 rg 220 220 40 40 re f Q q 0 0 1 rg 420 180 40 40 re f Q',
    'q 0.2 w 100 60 m 500 60 l S Q',
  ].join('\n');
  const logo = stream('ff0000>', '/Subtype/Image/Width 1/Height 1/ColorSpace/DeviceRGB/BitsPerComponent 8/Filter/ASCIIHexDecode');
  return pdfOfPages([{ content, size: [600, 800], entries, resources: `/XObject<</Logo ${pageObject(1)} 0 R>>` }], {
    objects: [logo],
  });
}

function greyPng(width: number, height: number, level: number): Uint8Array {
  return destroyAfter(new mupdf.Pixmap(mupdf.ColorSpace.DeviceRGB, [0, 0, width, height], false), pixmap => {
    pixmap.clear(level);
    return pixmap.asPNG().slice();
  });
}

/** The colours of a file's first page at these points, as hexadecimal digits. */
function coloursAt(bytes: Uint8Array, ...points: [number, number][]): string[] {
  return destroyAfter(mupdf.Document.openDocument(bytes, 'pdf'), document =>
    destroyAfter(document.loadPage(0).toPixmap(mupdf.Matrix.identity, mupdf.ColorSpace.DeviceRGB), pixmap =>
      points.map(([x, y]) => {
        const at = y * pixmap.getStride() + x * 3;
        return Buffer.from(pixmap.getPixels().subarray(at, at + 3)).toString('hex');
      }),
    ),
  );
}
const PAPER = 'f2f2f2';

test('a logo is snapped, resized, turned and cropped, and all of it is undone', async () => {
  const window = await EditWindow.open(drawing(), 600);
  const { page } = window;

  await window.drag([100, 75], [298, 175], () => page.locator('.edit-guide').waitFor());
  await window.expectBox([250, 150, 100, 50]);
  await window.drag(page.getByLabel('Resize se'), [450, 210]);
  await window.expectBox([250, 150, 200, 100], 1.5);
  const width = page.getByLabel('Width', { exact: true }).last();
  await width.fill('160');
  await page.keyboard.press('Enter');
  await window.expectBox([250, 150, 160, 80]);
  await width.fill('50');
  await page.keyboard.press('Escape');
  await page.keyboard.down('Shift');
  await window.drag(page.getByLabel('Rotate selection'), [500, 195]);
  await page.keyboard.up('Shift');
  await window.expectBox([290, 110, 80, 160]);

  await button(page.getByRole('toolbar', { name: 'Edit tools' }), 'Crop image').click();
  await window.drag(page.getByLabel('Crop s', { exact: true }), [330, 190]);
  await window.click([120, 520]);
  await window.whileHeldUp('objects.edit', async asked => {
    await page.keyboard.press('Enter');
    await asked();
    await window.click([240, 560]);
    await page.keyboard.press('Delete');
    await window.click([330, 150]);
  });
  await window.expectBox([290, 110, 80, 80], 1.5);
  await window.drag([330, 150], [190, 350]);
  await window.expectBox([150, 310, 80, 80], 5);
  const cropped = coloursAt(await window.save(), [190, 350], [190, 430], [100, 75], [240, 560]);
  expect(cropped).toEqual(['ff0000', PAPER, PAPER, PAPER]);

  for (let step = 0; step < 7; step++) await page.keyboard.press('Control+z');
  expect(coloursAt(await window.save(), [100, 75], [300, 175], [190, 350])).toEqual(['ff0000', PAPER, PAPER]);
});

test('a logo is replaced by a pasted picture, a dropped one is added and extracted, and both are undone', async () => {
  const window = await EditWindow.open(drawing(), 600);
  const { page } = window;

  await window.click([100, 75]);
  await button(page, 'Replace from clipboard').click();
  await window.transfer('paste', { png: greyPng(40, 20, 0x40).subarray(0, 40) });
  await page.getByText('This image is damaged and cannot be read.').waitFor();
  await button(page, 'Replace from clipboard').click();
  await window.transfer('paste', { png: greyPng(40, 20, 0x40) });
  await page.getByText('Unsaved changes').waitFor();
  expect(await page.getByText('Press Ctrl+V to replace this image.').count()).toBe(0);
  expect(coloursAt(await window.save(), [100, 75])).toEqual(['404040']);

  await window.transfer('drop', { png: greyPng(120, 60, 0x80) }, [400, 60]);
  await window.expectBox([400, 60, 120, 60], 1.5);
  expect(await tabNames(page)).toHaveLength(1);
  const extracted = join(window.folder, 'extracted.png');
  window.system.dialogs.answers.save.push(extracted);
  await button(page, 'Extract image').click();
  await page.getByText('Saved extracted.png.').waitFor();
  expect(destroyAfter(new mupdf.Image(readFileSync(extracted)), image => [image.getWidth(), image.getHeight()])).toEqual([
    120, 60,
  ]);

  await window.click([30, 600]);
  for (let step = 0; step < 2; step++) await page.keyboard.press('Control+z');
  expect(coloursAt(await window.save(), [100, 75], [450, 90])).toEqual(['ff0000', PAPER]);
});

test('shapes are recoloured, aligned, nudged and deleted; the background needs Alt, a hairline no exact hit', async () => {
  const window = await EditWindow.open(drawing(), 600);
  const { page } = window;

  await window.click([300, 742]);
  await window.expectBox([100, 740, 400, 0], 0.3);
  // Another mode doesn't mark it, so its properties are not on offer there.
  await button(page, 'View').click();
  await page.getByText('Select an object to see its properties.').waitFor();
  await button(page, 'Edit').click();
  await window.sharp();
  await window.click([30, 400], 'Alt');
  await window.expectBox([0, 0, 600, 800]);
  await page.keyboard.press('Escape');

  await window.click([120, 520]);
  await button(page.getByRole('toolbar', { name: 'Edit tools' }), 'Crop image').click();
  await page.getByText('Select one image first.').waitFor();
  await page.getByLabel('Fill color').fill('#00ff00');
  await page.getByText('Unsaved changes').waitFor();
  await window.expectBox([100, 500, 40, 40]);
  await window.drag([60, 460], [520, 660]);
  await page.getByText('3 objects').waitFor();
  await button(page, 'Align top').click();
  await window.expectBox([100, 500, 360, 40]);
  await button(page, 'Distribute horizontal').click();
  await window.expectBox([100, 500, 360, 40]);
  for (let key = 0; key < 2; key++) await page.locator('[aria-label="Object opacity"]:enabled').press('ArrowLeft');

  await window.click([200, 520]);
  await page.keyboard.press('Shift+ArrowUp');
  await page.keyboard.press('Escape');
  await window.expectBox([100, 500, 360, 40]);
  for (const key of ['ArrowRight', 'ArrowRight', 'Shift+ArrowDown']) await page.keyboard.press(key);
  const saved = await window.save();
  const { docId, pages } = await engine.open(saved);
  const { objects } = await engine.call('objects.inspect', { docId, pageId: pages[0]!.id });
  expect(
    objects.slice(2, 5).map(({ pageBBox, fill, opacity }) => [...pageBBox.map(Math.round), fill, Math.round(100 * opacity.fill)]),
  ).toEqual([
    [102, 510, 142, 550, [0, 1, 0], 98],
    [262, 510, 302, 550, [0, 0, 1], 98],
    [422, 510, 462, 550, [0, 0, 1], 98],
  ]);

  await page.keyboard.press('Delete');
  await page.getByText('Deleted 3 vector paths. Undo with Ctrl+Z.').waitFor();
  await page.getByText('Select an object to see its properties.').waitFor();
  expect(coloursAt(await window.save(), [120, 530], [280, 530], [440, 530])).toEqual([PAPER, PAPER, PAPER]);
});

test('on a turned page in a turned view, things go where the pointer and the keys point', async () => {
  const window = await EditWindow.open(drawing('/Rotate 90'), 600);
  const { page } = window;
  await runCommand(page, 'Rotate view');
  await window.sharp();

  // The page now stands on its head.
  await window.drag([500, 725], [302, 625]);
  await window.expectBox([250, 600, 100, 50], 1.5);
  await page.keyboard.press('Shift+ArrowUp');
  await window.expectBox([250, 590, 100, 50], 1.5);
  await page.getByText('Unsaved changes').waitFor();
  await window.save();
  await window.drag([250, 590], [150, 580]);
  await window.expectBox([150, 540, 200, 100], 3);
});

test('new pictures go to the page in view, a crop begins in view, and a cropped picture is replaced where it shows', async () => {
  const content = 'q 100 0 0 100 50 650 cm /Logo Do Q';
  const logo = stream('ff0000>', '/Subtype/Image/Width 1/Height 1/ColorSpace/DeviceRGB/BitsPerComponent 8/Filter/ASCIIHexDecode');
  const resources = `/XObject<</Logo ${pageObject(3)} 0 R>>`;
  const pages = [{ content, resources }, {}, {}].map(page => ({ ...page, size: [600, 800] as [number, number] }));
  const window = await EditWindow.open(pdfOfPages(pages, { objects: [logo] }), 600);
  const { page } = window;
  const tools = page.getByRole('toolbar', { name: 'Edit tools' });

  await window.click([100, 100]);
  await window.expectBox([50, 50, 100, 100]);
  await page.keyboard.press('End');
  await page.locator('.page-box[data-page="3"] .edit-overlay').waitFor();
  await button(tools, 'Crop image').click();
  const [x, y] = await window.inWindow([100, 150]);
  await page.mouse.move(x, y);
  await window.drag(page.getByLabel('Crop s', { exact: true }), [100, 100]);
  await button(page, 'Apply crop').click();
  await window.expectBox([50, 50, 100, 50], 1.5);
  await window.zoom(16);
  await button(tools, 'Crop image').click();
  const viewer = (await page.locator('.viewer').boundingBox())!;
  await expect.poll(async () => (await button(page, 'Apply crop').boundingBox())!.y).toBeGreaterThan(viewer.y);
  await page.keyboard.press('Escape');
  await window.zoom('fit-page');
  await button(page, 'Replace from clipboard').click();
  await window.transfer('paste', { png: greyPng(40, 20, 0x40) });
  await page.getByText('Unsaved changes').waitFor();
  expect(coloursAt(await window.save(), [55, 55], [145, 95], [100, 110])).toEqual(['404040', '404040', 'ffffff']);

  // Dragged onto the next page, it stays where it can be seen.
  await window.drag([100, 75], [100, 900]);
  await window.expectBox([50, 788, 100, 50], 1);

  await page.mouse.move(...(await window.inWindow([300, 400])));
  await page.mouse.wheel(0, 9999);
  await page.locator('.page-box[data-page="3"] .edit-overlay').waitFor();
  for (const width of [60, 40]) await window.transfer('paste', { png: greyPng(width, 20, 0x80) });
  await page.locator('.page-box[data-page="3"] .edit-frame').waitFor();
  await window.expectBox([280, 390, 40, 20]);
  const { docId, pages: saved } = await engine.open(await window.save());
  const { objects } = await engine.call('objects.inspect', { docId, pageId: saved[2]!.id });
  expect(objects.map(({ pageBBox }) => pageBBox[2] - pageBBox[0])).toEqual([60, 40]);
});

test('a picture that is pasted right behind arrow keys leaves their move to what was selected, and takes the next', async () => {
  const window = await EditWindow.open(drawing(), 600);
  await window.click([120, 520]);
  await window.expectBox([100, 500, 40, 40]);
  for (const key of ['Shift+ArrowRight', 'Control+v']) await window.page.keyboard.press(key);
  await window.transfer('paste', { png: greyPng(40, 20, 0x40) });
  await window.expectBox([280, 390, 40, 20]);
  await window.page.keyboard.press('ArrowRight');
  await window.expectBox([281, 390, 40, 20]);
  await window.click([145, 520]);
  await window.expectBox([110, 500, 40, 40]);
});

test('what is typed or pressed in the inspector while a nudge is on its way holds, however long that takes', async () => {
  const window = await EditWindow.open(drawing(), 600);
  const { page } = window;
  const behindNudge = (act: () => Promise<unknown>) =>
    window.whileHeldUp('objects.edit', async asked => {
      await page.locator('.edit-overlay').focus();
      await page.keyboard.press('Shift+ArrowRight');
      await act();
      await asked();
      await page.keyboard.press('Enter');
    });
  const field = (name: string) => page.getByRole('spinbutton', { name, exact: true });
  await window.click([120, 520]);
  await window.expectBox([100, 500, 40, 40]);
  await behindNudge(async () => {
    await expect.poll(() => field('X').inputValue()).toBe('110');
    await field('X').fill('200');
  });
  await window.expectBox([200, 500, 40, 40]);
  await behindNudge(() => field('Rotation').fill('90'));
  await window.expectBox([210, 500, 40, 40]);
  await expect.poll(() => field('Rotation').inputValue()).toBe('90');
  // The field shows the old number until the new one is applied. Who then types that again means the same.
  const typeTwice = (name: string, value: string) =>
    window.whileHeldUp('objects.edit', async asked => {
      for (let time = 0; time < 2; time++) {
        await field(name).fill(value);
        await page.keyboard.press('Enter');
        await asked();
      }
    });
  await typeTwice('Rotation', '0');
  await typeTwice('Y', '510');
  await window.expectBox([210, 510, 40, 40]);
  await page.keyboard.press('Control+z');
  await window.click([230, 520]);
  await window.expectBox([210, 500, 40, 40]);
  // Behind a click on another object, the panel still shows this one.
  await window.whileHeldUp('objects.edit', async asked => {
    await field('X').fill('150');
    await page.keyboard.press('Enter');
    await asked();
    await window.click([240, 560]);
    await field('Rotation').fill('30'); // at once, as an input method does
    await field('Rotation').click({ clickCount: 3 });
    await page.keyboard.type('30');
    await page.keyboard.press('Enter');
  });
  await window.expectBox([220, 540, 40, 40]);
  await page.keyboard.press('Backspace'); // for the number, which looks ready by now
  await window.click([160, 510]);
  await window.expectBox([150, 500, 40, 40]);
  expect(await field('Rotation').inputValue()).toBe('0');
  await behindNudge(() => button(page, 'Delete object').focus());
  await page.getByText('Select an object to see its properties.').waitFor();

  // Also when the person turns to another document meanwhile.
  window.system.dialogs.answers.open.push([putFile(window.folder, 'other.pdf', drawing())]);
  await page.keyboard.press('Control+o');
  const tab = (name: string) => page.getByRole('tab', { name });
  const turningAway = async (place: Place, act: () => Promise<unknown>) => {
    await tab('other.pdf').and(page.locator('[aria-selected="true"]')).waitFor();
    await tab('document.pdf').click();
    await window.sharp();
    await window.click(place);
    await field('X').waitFor();
    await window.whileHeldUp('objects.edit', async asked => {
      await page.keyboard.press('Shift+ArrowRight');
      await asked();
      await act();
      await tab('other.pdf').click();
    });
  };
  await turningAway([240, 560], () => page.keyboard.press('Delete'));
  await turningAway([440, 600], () => button(page, 'Delete object').click());
  await tab('document.pdf').click();
  expect(coloursAt(await window.save(), [250, 560], [450, 600])).toEqual([PAPER, PAPER]);
});

test('under a header, a logo at the top is reached by mouse and keys, and the focus stays where the person put it', async () => {
  const { call, save } = await openDocument(engine, drawing());
  const margins = { left: 20, right: 20, top: 20, bottom: 20 };
  const spec = { kind: 'header-footer', font: 'Helvetica', size: 9, margins, texts: { topRight: 'Draft' } } as const;
  await call('pages.stamp', { pageIds: [1], spec });
  await call('pages.stamp', { pageIds: [1], spec: { kind: 'watermark', text: 'Draft', opacity: 0.3, rotation: 45 } });
  const window = await EditWindow.open(new Uint8Array(await save()), 600);
  const { page } = window;
  const focused = (label: string) => page.getByLabel(label, { exact: true }).and(page.locator(':focus')).waitFor();

  // The first move may come before the page's objects are known.
  const hover = async (x: number) => {
    await page.mouse.move(...(await window.inWindow([x, 560])));
    return page.locator('.object-layer > .edit-hover').count();
  };
  await expect.poll(async () => (await hover(241)) + (await hover(240))).toBeGreaterThan(0);
  // Its handles leave room to take hold of a line.
  await window.click([300, 740]);
  await window.expectBox([100, 740, 400, 0], 0.3);
  await window.drag([300, 740], [320, 700]);
  await window.expectBox([120, 700, 400, 0], 5);
  await window.click([240, 560]);
  await window.expectBox([220, 540, 40, 40]);
  await window.click([100, 75]);
  await window.expectBox([50, 50, 100, 50]);
  // With Tab one types on, also while the number before is being applied, or has changed the next.
  await window.whileHeldUp('objects.edit', async () => {
    await page.getByRole('spinbutton', { name: 'X', exact: true }).fill('60');
    for (const key of ['Tab', '5', 'Tab', '8', '0', 'Tab']) await page.keyboard.press(key);
  });
  await window.expectBox([60, 5, 80, 40]);
  await focused('Height');
  await page.keyboard.type('50');
  await page.keyboard.press('Enter');
  await window.expectBox([60, 5, 100, 50]);
  // But a caret that was placed with the mouse marks nothing.
  const size = (name: string) => page.getByRole('spinbutton', { name, exact: true });
  await window.whileHeldUp('objects.edit', async () => {
    await size('Width').fill('80');
    await size('Height').click();
  });
  await window.expectBox([60, 5, 80, 40]);
  await page.keyboard.type('.5');
  await page.keyboard.press('Enter');
  await window.expectBox([60, 5, 81, 40.5]);
  // Nor does it matter that many languages have another decimal sign, or an unseen one in front.
  await page.evaluate(() => {
    const { toString } = Selection.prototype;
    Selection.prototype.toString = function () {
      return toString.call(this).replace('.', ',').replace(/^./, '\u200e$&');
    };
  });
  await window.whileHeldUp('objects.edit', async () => {
    await size('Width').fill('80');
    await page.keyboard.press('Tab');
  });
  await window.expectBox([60, 5, 80, 40]);
  await page.keyboard.type('50');
  await page.keyboard.press('Enter');
  await window.expectBox([60, 5, 100, 50]);
  await page.getByLabel('Object opacity').press('Home');
  await page.waitForTimeout(500); // the change takes the focus and gives it back
  await focused('Object opacity');
  await page.keyboard.press('End');
  await focused('Object opacity');

  await button(page.getByRole('toolbar', { name: 'Edit tools' }), 'Crop image').click();
  await page.getByLabel('Crop n', { exact: true }).hover();
  await page.getByLabel('All uses').press('Control+z');
  await button(page, 'Apply crop').waitFor({ state: 'detached' });

  await window.transfer('paste', { png: greyPng(100, 50, 0x40) });
  await window.expectBox([250, 375, 100, 50]);
  await page.keyboard.press('Shift+ArrowUp');
  await window.expectBox([250, 365, 100, 50]);
  await page.keyboard.press('Delete');
  await page.getByText('Select an object to see its properties.').waitFor();
  expect(coloursAt(await window.save(), [255, 370], [255, 420])).toEqual([PAPER, PAPER]);
});

test('a selected object that was scrolled out of sight is neither moved nor deleted', async () => {
  const window = await EditWindow.open(drawing(), 600);
  const { page } = window;
  const scroll = async (distance: number, isThere: (top: number) => boolean) => {
    await page.mouse.wheel(0, distance);
    await expect.poll(async () => isThere((await window.inWindow([0, 100]))[1])).toBe(true);
  };
  await window.zoom(1);
  await page.mouse.move(...(await window.inWindow([300, 400])));
  await scroll(-9999, logoEnd => logoEnd > 200);
  await window.click([100, 75]);
  await window.expectBox([50, 50, 100, 50]);
  await scroll(9999, logoEnd => logoEnd < 0);
  for (const key of ['Shift+ArrowDown', 'Delete']) await page.keyboard.press(key);
  await scroll(-9999, logoEnd => logoEnd > 200);
  await window.expectBox([50, 50, 100, 50]);

  await page.keyboard.press('Shift+ArrowDown');
  await window.expectBox([50, 60, 100, 50]);
  await page.keyboard.press('Delete');
  expect(coloursAt(await window.save(), [100, 75])).toEqual([PAPER]);
});

test('the line between two cells is moved and deleted together with their words', async () => {
  const words = 'BT /F1 20 Tf 100 700 Td (One) Tj 55 0 Td (Two) Tj ET';
  const content = `${words} 3 w 1 0 0 RG 147 680 m 147 730 l S`;
  const window = await EditWindow.open(pdfOfPages([{ content, size: [600, 800] }]), 600);
  const { page } = window;
  await window.drag([60, 40], [300, 150]);
  await page.locator('.edit-frame').waitFor();
  await window.drag([147, 75], [147, 275]);
  await page.getByText('Unsaved changes').waitFor();
  expect(coloursAt(await window.save(), [147, 75], [147, 275])).toEqual(['ffffff', 'ff0000']);
  await page.keyboard.press('Delete');
  const { docId } = await engine.open(await window.save());
  expect(await engine.pageTexts(docId)).toEqual(['']);
});

test('text over a selected picture opens on a click, and a drag there moves the picture', async () => {
  const content = 'q 500 0 0 700 50 50 cm /X Do Q BT /F1 20 Tf 100 600 Td (Dear Mr. Gans) Tj ET';
  const picture = stream('\xf0', '/Subtype/Image/Width 1/Height 1/BitsPerComponent 8/ColorSpace/DeviceGray');
  const pages = [{ content, size: [600, 800] as [number, number], resources: `/XObject<</X ${pageObject(1)} 0 R>>` }];
  const window = await EditWindow.open(pdfOfPages(pages, { objects: [picture] }), 600);
  await window.click([400, 400]);
  await window.expectBox([50, 50, 500, 700]);
  await window.drag([130, 195], [150, 195]);
  await window.expectBox([70, 50, 500, 700], 6);
  await window.click([130, 195]);
  await window.page.getByRole('toolbar', { name: 'Text editor' }).waitFor();
});

test('a key behind a press means what that has selected, however soon the next press comes', async () => {
  const window = await EditWindow.open(drawing(), 600);
  await window.drag([120, 520], [120, 400]);
  await window.click([240, 560]);
  await window.page.keyboard.press('Delete');
  await window.click([440, 600]);
  expect(coloursAt(await window.save(), [120, 400], [240, 560], [440, 600])).toEqual(['0000ff', PAPER, '0000ff']);

  // An undo takes back what comes before it, not what is asked behind it.
  await window.whileHeldUp('objects.edit', async () => {
    await window.drag([120, 400], [120, 300]);
    await window.click([30, 600]);
    await window.page.keyboard.press('Control+z');
    await window.click([440, 600]);
    await window.page.keyboard.press('Delete');
  });
  expect(coloursAt(await window.save(), [120, 400], [440, 600])).toEqual(['0000ff', PAPER]);

  // Nor does a key that has waited take hold of a later press.
  await window.whileHeldUp('objects.edit', async () => {
    await window.drag([120, 400], [120, 300]);
    await window.click([120, 300]);
    await window.page.keyboard.press('Delete');
    await window.page.keyboard.press('Control+z');
    await window.drag([120, 300], [300, 300]);
  });
  await window.expectBox([280, 280, 40, 40], 6);
  expect(coloursAt(await window.save(), [120, 300], [300, 300])).toEqual([PAPER, '0000ff']);

  // What was dragged before a save is in the file, though most of it has to wait.
  await window.whileHeldUp('objects.edit', async () => {
    await window.drag([300, 300], [300, 400]);
    await window.drag([100, 75], [100, 175]);
    await window.drag([300, 400], [300, 600]);
    await window.drag([100, 175], [100, 475]);
    await window.page.keyboard.press('Control+s');
  });
  await expect.poll(() => coloursAt(readFileSync(window.path), [300, 600], [100, 475])).toEqual(['0000ff', 'ff0000']);

  // Nor are arrow keys lost to a drag that comes before they have their turn.
  await window.whileHeldUp('objects.edit', async () => {
    await window.drag([300, 600], [300, 500]);
    await window.click([100, 475]);
    for (let step = 0; step < 5; step++) await window.page.keyboard.press('Shift+ArrowRight');
    await window.drag([300, 500], [300, 600]);
  });
  await window.expectBox([280, 580, 40, 40], 6);
  expect(coloursAt(await window.save(), [300, 600], [180, 475], [70, 475])).toEqual(['0000ff', 'ff0000', PAPER]);

  // Nor does a button that is pressed meanwhile get the key: what it does comes afterwards.
  await window.whileHeldUp('objects.edit', async () => {
    await window.drag([300, 600], [300, 400]);
    await window.click([150, 475]);
    await window.page.keyboard.press('Delete');
    await button(window.page, 'Save').click();
  });
  await expect.poll(() => coloursAt(readFileSync(window.path), [300, 400], [150, 475])).toEqual(['0000ff', PAPER]);
});

test('a button of the inspector means what was clicked right before, though the page is still moving something else', async () => {
  const window = await EditWindow.open(drawing(), 600);
  await window.click([120, 520]);
  await window.expectBox([100, 500, 40, 40]);
  await window.whileHeldUp('objects.edit', async () => {
    await window.page.keyboard.press('Shift+ArrowRight');
    await window.click([240, 560]);
    await button(window.page, 'Delete object').click();
  });
  expect(coloursAt(await window.save(), [145, 520], [240, 560])).toEqual(['0000ff', PAPER]);
});
