// A paper is reviewed in the real window, and another reader finds in the saved file what was put there.
import { readFileSync } from 'node:fs';
import { describe, expect, test } from 'vitest';
import { startMuPDFInNode } from '../../src/mupdf/node';
import { numberedPages, pdfOfPages } from '../support/fixtures/pdfFile';
import { commentsIn, firstPagePixels, greyPng, near } from '../support/window/placedItems';
import { ToolWindow, type Place } from '../support/window/ToolWindow';
import { button, drawnPage, expectCurrentPage, putFile, runCommand } from '../support/window/windowDriver';

await startMuPDFInNode();

class CommentWindow extends ToolWindow {
  static open(bytes: Uint8Array): Promise<CommentWindow> {
    return new CommentWindow(600).start('Comment', bytes);
  }

  async take(tool: string): Promise<void> {
    await button(this.page.getByRole('toolbar', { name: 'Comment tools' }), tool).click();
  }

  /** While it runs, whatever is asked of the engine about comments names a page that isn't there. */
  async whileRefused(work: () => Promise<unknown>): Promise<void> {
    const restore = await this.page.evaluateHandle(() => {
      const { postMessage } = Worker.prototype;
      Worker.prototype.postMessage = function (message, options?: object) {
        if (/^annots\.(create|update|reply)$/.test(message.method)) message.args.pageId = 999;
        postMessage.call(this, message, options);
      };
      return () => void (Worker.prototype.postMessage = postMessage);
    });
    await work();
    await this.page.getByText('Page 999 is no longer in this document.').last().waitFor();
    await restore.evaluate(run => run());
  }

  /** Waits until the panel counts them. */
  async expectComments(count: number): Promise<void> {
    await this.page.getByText(count === 1 ? '1 comment' : `${count} comments`, { exact: true }).waitFor();
  }

  /** Waits until the select tool is back, with a comment of that type. */
  async expectPlaced(type: string, count = 1): Promise<void> {
    await expect.poll(() => this.page.locator(`[data-annot-type="${type}"]`).count()).toBe(count);
  }

  /** Waits until the selected comment's frame has its middle there. */
  async expectFrameAround(place: Place): Promise<void> {
    const [x, y] = await this.inWindow(place);
    const distance = async () => {
      const frame = (await this.page.locator('.annot-frame:not([data-moved="true"])').boundingBox())!;
      return Math.hypot(frame.x + frame.width / 2 - x, frame.y + frame.height / 2 - y);
    };
    await expect.poll(distance).toBeLessThan(2.5);
  }
}

/** Two columns, at 50 and 320, with baselines every 20 points from 100 on; and on page 40 a rectangle by Maria. */
function paper(): Uint8Array {
  const column = (left: number) =>
    `BT /F1 12 Tf 20 TL ${left} 720 Td ${"(The quick brown fox jumps over the dog) ' ".repeat(10)} ET`;
  const far = '/Annots[<</Subtype/Square/Rect[100 40 200 90]/C[1 0 0]/T(Maria)/Contents(Far away)>>]';
  return pdfOfPages([
    { size: [600, 800], content: `${column(50)}\n${column(320)}` },
    ...Array.from({ length: 38 }, () => ({})),
    { entries: far },
  ]);
}

test('a paper is highlighted, noted, answered and written on, and saved in the middle of typing', async () => {
  const window = await CommentWindow.open(paper());
  const { page } = window;

  await window.take('Highlight text');
  await window.drag([48, 116], [280, 196]);
  await window.expectComments(2);

  await window.take('Sticky note');
  await window.click([100, 400]);
  await page.getByLabel('Note text').fill('Is this so?');
  await page.keyboard.press('Escape');
  await page.locator('[data-annot-type="Text"]').dblclick();
  await page.getByLabel('Reply', { exact: true }).fill('It is.');
  await page.keyboard.press('Enter');
  await page.locator('.annot-popup .annot-reply').getByText('It is.').waitFor();
  await button(page, 'Close note').click();

  async function typeAt(place: Place, text: string): Promise<void> {
    await window.take('Add text');
    await window.click(place);
    await page.getByLabel('New text').fill(text);
  }
  await typeAt([100, 500], 'Zażółć gęślą jaźń');
  await page.keyboard.press('Escape');
  await window.expectComments(4);
  await typeAt([100, 530], 'שלום עולם');
  await page.keyboard.press('Escape');
  await window.expectComments(5);
  await typeAt([100, 560], 'Բարև');
  await page.keyboard.press('Escape');
  await page.getByText('it was added as a picture of the text').waitFor();
  await page.locator('[data-annot-type="Stamp"]').dblclick();
  await page.getByLabel('Edit text').fill('Բարև Ձ');
  await window.save();
  await page.keyboard.type('եզ');
  await page.keyboard.press('Escape');
  await typeAt([100, 620], 'Not finished');
  await window.save();
  await page.keyboard.type(' yex');
  await page.keyboard.press('Backspace');
  await page.keyboard.insertText('\ufefb'); // one key of an Arabic keyboard

  expect(await commentsIn(await window.save())).toMatchObject([
    { type: 'Highlight', lines: 5, box: near([50, 108, 266, 204], 8) },
    { type: 'Text', text: 'Is this so?', isReply: false },
    { type: 'Text', text: 'It is.', isReply: true },
    { type: 'FreeText', text: 'Zażółć gęślą jaźń' },
    { type: 'FreeText', text: 'שלום עולם' },
    { type: 'Stamp', text: 'Բարև Ձեզ' },
    { type: 'FreeText', text: 'Not finished ye\u0644\u0627' },
  ]);

  await page.getByLabel('Filter comments by author').selectOption('Maria');
  await page.getByText('1 of 7 comments').waitFor();
  // On the text below its name, over which the row's button lies.
  await page.locator('.comment-row p').click({ force: true });
  await drawnPage(page, 40).locator('.annot-frame').waitFor();
  const isInView = async () => {
    const [frame, viewer] = [(await page.locator('.annot-frame').boundingBox())!, (await page.locator('.viewer').boundingBox())!];
    return frame.y > viewer.y && frame.y + frame.height < viewer.y + viewer.height;
  };
  await expect.poll(isInView).toBe(true);
  await expectCurrentPage(page, 40);

  await window.take('Flatten all comments');
  await page.getByText('such as that of notes and replies, is removed').waitFor();
  await button(page, 'Cancel').click();
});

test('a reply goes out only when it is sent, and refused text stays in its field', async () => {
  const window = await CommentWindow.open(pdfOfPages([{ size: [600, 800] }]));
  const { page } = window;
  const [text, reply] = [page.getByLabel('New text'), page.getByLabel('Reply to comment')];

  await window.take('Add text');
  await window.click([100, 100]);
  await text.fill('Kept');
  await window.whileRefused(() => page.keyboard.press('Control+Enter'));
  expect(await text.inputValue()).toBe('Kept');
  // No font has this letter.
  await text.fill('Kept \u{f0000}');
  await text.press('Control+Enter');
  await page.getByText('No font on this computer has the letter').waitFor();
  await text.press('Control+w');
  await page.getByText('Close it without this text?').waitFor();
  await button(page, 'Cancel').click();
  await text.fill('Kept');
  await text.press('Control+Enter');

  await reply.fill('Half a thou');
  await page.keyboard.press('Control+s');
  await page.getByText('Saved document.pdf').waitFor();
  expect(await reply.inputValue()).toBe('Half a thou');
  await window.take('Rectangle');
  await window.drag([300, 300], [350, 350]);
  await window.expectFrameAround([325, 325]);
  await window.click([400, 400]);
  await reply.waitFor({ state: 'detached' });
  expect(await commentsIn(await window.save())).toMatchObject([{ text: 'Kept' }, { type: 'Square' }]);
  await page.locator('.annot-hit').click();
  expect(await reply.inputValue()).toBe('Half a thou');

  await reply.fill('A thought');
  await window.whileRefused(() => reply.press('Enter'));
  await expect.poll(() => reply.inputValue()).toBe('A thought');
  await reply.press('Enter');
  expect(await commentsIn(await window.save())).toMatchObject([
    { text: 'Kept' },
    { type: 'Square' },
    { text: 'A thought', isReply: true },
  ]);
});

test('selected text is copied and marked from its bar; tools and the inspector give their styles', async () => {
  const window = await CommentWindow.open(paper());
  const { page } = window;
  const bar = page.getByRole('toolbar', { name: 'Selected text' });
  async function selectWords(): Promise<void> {
    await expect.poll(() => window.drag([48, 116], [104, 116]).then(() => bar.isVisible())).toBe(true);
  }

  await selectWords();
  const copied = await page.evaluate(() => {
    const clipboardData = new DataTransfer();
    document.body.dispatchEvent(new ClipboardEvent('copy', { clipboardData, bubbles: true, cancelable: true }));
    return clipboardData.getData('text/plain');
  });
  expect(copied).toBe('The quick');
  await runCommand(page, 'Mark selected text for redaction');
  await page.getByText('Selected text marked for redaction.').waitFor();
  await page.keyboard.press('Control+z');
  await selectWords();
  await button(bar, 'Copy text').click();
  await selectWords();
  await button(bar, 'Underline text').click();
  await window.expectPlaced('Underline');

  await window.take('Stamp');
  await button(page, 'RECEIVED').click();
  await page.getByRole('dialog').waitFor({ state: 'detached' });
  await window.click([300, 760]);
  await window.expectPlaced('Stamp');
  await page.getByLabel('Inspector', { exact: true }).getByLabel('Comment text').selectText();
  await page.keyboard.press('Control+v');
  // A press on the comment takes the keys away from the field.
  await window.click([300, 760]);
  // Some of it stays on the page, however fast the keys come.
  await window.whileHeldUp('annots.transform', async () => {
    for (let press = 0; press < 8; press++) await page.keyboard.press('Shift+ArrowDown');
  });
  await window.expectFrameAround([300, 810]);

  await window.take('Add text');
  await button(page, 'Tool colour #1f4dd9').click();
  await window.click([100, 600]);
  await page.getByLabel('New text').fill('Larger');
  await page.keyboard.press('Escape');
  await button(page, 'Text colour #1f4dd9').and(page.locator('[aria-pressed="true"]')).waitFor();
  // While it is still on its way to another place.
  await window.whileHeldUp('annots.transform', async asked => {
    await page.keyboard.press('Shift+ArrowRight');
    await asked();
    await page.keyboard.press('Enter');
    await page.getByLabel('Edit text').fill('Large');
    await page.keyboard.press('Control+Enter');
    await page.getByRole('spinbutton', { name: 'Font size' }).fill('36');
  });

  expect(await commentsIn(await window.save())).toMatchObject([
    { type: 'Underline', lines: 1 },
    { type: 'Stamp', text: 'The quick', color: '2959cc' },
    { type: 'FreeText', text: 'Large', box: near([110, 592, 230, 657]) },
  ]);

  await page.getByRole('slider', { name: 'Opacity' }).fill('40');
  await button(page, 'Delete').last().click();
  expect(await commentsIn(await window.save())).toHaveLength(2);
  expect(await page.getByText('no longer on the page').count()).toBe(0);
});

test('a colour that is chosen right behind a stroke or a highlight is for the next one', async () => {
  const window = await CommentWindow.open(paper());
  const choose = (colour: string) => button(window.page, `Tool colour ${colour}`).click();

  await window.take('Draw');
  await window.drag([100, 400], [150, 450]);
  await choose('#d42126');
  await window.drag([200, 400], [250, 450]);
  await window.take('Highlight text');
  await window.whileHeldUp('annots.create', async asked => {
    for (const y of [116, 136]) await window.drag([48, y], [104, y]);
    await asked();
    await choose('#8cd959');
  });

  expect(await commentsIn(await window.save())).toMatchObject([
    { type: 'Ink', color: expect.stringMatching(/^1f4[cd]d9$/) },
    { type: 'Ink', color: 'd42126' },
    { type: 'Highlight', color: 'ffd933' },
    { type: 'Highlight', color: 'ffd933' },
  ]);
});

test('a rectangle that is filled later on tells that it only covers the words', async () => {
  const window = await CommentWindow.open(paper());
  await window.take('Rectangle');
  await window.drag([40, 90], [300, 200]);
  await window.expectFrameAround([170, 145]);
  await button(window.page, 'Fill colour #000000').click();
  await window.page.getByText('This only covers the words.').waitFor();
});

test('a stroke and a text that wait at a switch of tabs go to their own document', async () => {
  const window = await CommentWindow.open(pdfOfPages([{ size: [600, 800] }]));
  const { page } = window;
  const other = putFile(window.folder, 'other.pdf', numberedPages(1));
  const showTab = (name: string) => page.getByRole('tab', { name }).click();
  window.system.dialogs.answers.open.push([other]);
  await page.keyboard.press('Control+o');
  await page.getByRole('tab', { name: 'other.pdf', selected: true }).waitFor();
  await showTab('document.pdf');
  await window.sharp();

  await window.take('Draw');
  await window.drag([100, 100], [150, 125], async () => {
    await page.keyboard.press('Control+s');
    await page.getByText('Saved document.pdf').waitFor();
    await page.mouse.move(...(await window.inWindow([200, 150])), { steps: 4 });
  });
  await showTab('other.pdf');
  await page.getByText('No comments yet.').waitFor();
  await showTab('document.pdf');
  await window.expectComments(1);

  await window.take('Add text');
  await window.click([100, 300]);
  await page.getByLabel('New text').fill('Mine');
  window.system.dialogs.answers.open.push([other]);
  await page.keyboard.press('Control+o');
  await page.getByText('No comments yet.').waitFor();
  await page.getByText('All changes saved').waitFor();
  await showTab('document.pdf');
  await window.expectComments(2);
  expect(await commentsIn(await window.save())).toMatchObject([
    { type: 'Ink', box: near([100, 100, 200, 150], 10) },
    { text: 'Mine' },
  ]);
});

describe.each([
  { view: 'an upright view', viewTurn: 0, size: [800, 600] as Place },
  { view: 'a turned view', viewTurn: 90, size: [600, 800] as Place },
])('on a turned page in $view', ({ viewTurn, size }) => {
  async function open(): Promise<CommentWindow> {
    const window = await CommentWindow.open(pdfOfPages([{ size, text: 'A scan', entries: '/Rotate 90' }]));
    if (viewTurn) await runCommand(window.page, 'Rotate view');
    await window.sharp();
    return window;
  }

  test('every shape lands where it is drawn, and flattening keeps the picture', async () => {
    const window = await open();
    const { page } = window;

    const dragged = [
      ['Rectangle', 'Square', 1],
      ['Ellipse', 'Circle', 1],
      ['Line', 'Line', 1],
      ['Arrow', 'Line', 2],
    ] as const;
    for (const [row, [tool, type, count]] of dragged.entries()) {
      await window.take(tool);
      await window.drag([100, 100 + 100 * row], [200, 150 + 100 * row]);
      await window.expectPlaced(type, count);
    }
    const clicked = [
      ['Polyline', 'PolyLine', 1],
      ['Polygon', 'Polygon', 1],
      ['Cloud', 'Polygon', 2],
    ] as const;
    for (const [row, [tool, type, count]] of clicked.entries()) {
      await window.take(tool);
      for (const [x, y] of [
        [300, 100],
        [400, 100],
        [350, 150],
      ] as const)
        await window.click([x, y + 100 * row]);
      // Takes back this point, and not the shape before.
      await window.click([500, 100]);
      await page.keyboard.press('Control+z');
      await page.keyboard.press('Enter');
      await window.expectPlaced(type, count);
    }
    await window.take('Draw');
    await window.drag([100, 500], [200, 550]);
    await window.drag([100, 550], [200, 500]);
    await window.take('Stamp');
    window.system.dialogs.answers.open.push([putFile(window.folder, 'seal.png', greyPng())]);
    await button(page, 'Import picture').click();
    await page.getByRole('dialog').waitFor({ state: 'detached' });
    await window.click([350, 500]);
    await window.expectPlaced('Stamp');
    await window.take('Callout');
    await window.drag([200, 750], [300, 650]);
    await page.getByLabel('New text').fill('Look here');
    await page.keyboard.press('Control+Enter');
    await window.expectComments(10);

    const commented = await window.save();
    expect(await commentsIn(commented, viewTurn)).toMatchObject([
      { type: 'Square', box: near([100, 100, 200, 150]) },
      { type: 'Circle', box: near([100, 200, 200, 250]) },
      { type: 'Line', box: near([100, 300, 200, 350]) },
      { type: 'Line', box: near([100, 400, 200, 450], 12) },
      { type: 'PolyLine', box: near([300, 100, 400, 150]) },
      { type: 'Polygon', box: near([300, 200, 400, 250]) },
      { type: 'Polygon', box: near([300, 300, 400, 350], 20) },
      { type: 'Ink', box: near([100, 500, 200, 550], 10) },
      { type: 'Stamp', text: 'seal', box: near(viewTurn ? [325, 450, 375, 550] : [300, 475, 400, 525]) },
      { type: 'FreeText', text: 'Look here' },
    ]);

    await window.take('Flatten all comments');
    await page.getByText('Flatten all 10 comments into the page?').waitFor();
    await button(page, 'Continue').click();
    await page.getByText('10 comments flattened into the page.').waitFor();
    await window.save();
    const flattened = readFileSync(window.path);
    expect(await commentsIn(flattened)).toEqual([]);
    const [before, after] = [firstPagePixels(commented), firstPagePixels(flattened)];
    expect(before.filter((level, index) => Math.abs(level - after[index]!) > 32)).toHaveLength(0);
  });

  test('a shape is moved, resized, restyled and nudged, and each is one step of the history', async () => {
    const window = await open();
    const { page } = window;
    const savedShapes = async () => commentsIn(await window.save(), viewTurn);

    await window.take('Rectangle');
    await window.drag([100, 100], [200, 200]);
    await window.expectFrameAround([150, 150]);
    await window.whileHeldUp('annots.transform', async () => {
      await window.drag([125, 100], [225, 300]);
      await window.drag([300, 400], [400, 450]);
    });
    await window.expectFrameAround([300, 375]);
    await page.keyboard.press('Shift+ArrowRight');
    await window.expectFrameAround([310, 375]);
    await button(page, 'Colour #1f4dd9').click();
    const restyled = [{ color: expect.stringMatching(/^1f4[cd]d9$/), box: near([210, 300, 410, 450]) }];
    expect(await savedShapes()).toMatchObject(restyled);

    for (let step = 0; step < 4; step++) await page.keyboard.press('Control+z');
    expect(await savedShapes()).toMatchObject([{ color: 'd42126', box: near([100, 100, 200, 200]) }]);
    for (let step = 0; step < 4; step++) await page.keyboard.press('Control+Shift+z');
    expect(await savedShapes()).toMatchObject(restyled);

    await page.keyboard.press('Delete');
    await page.getByText('No comments yet.').waitFor();
    expect(await savedShapes()).toEqual([]);
  });
});

test('a selected comment is neither moved nor deleted by keys for a dialog that is about to open, nor when scrolled out of sight', async () => {
  const window = await CommentWindow.open(numberedPages(3));
  const { page } = window;
  await window.take('Rectangle');
  await window.drag([100, 100], [200, 200]);
  await window.expectFrameAround([150, 150]);

  await window.whileHeldUp('security.status', async asked => {
    await runCommand(page, 'Add password');
    await asked();
    for (const key of ['o', 'n', 'r', 'Backspace', 'e']) await page.keyboard.press(key);
  });
  await expect.poll(() => page.getByPlaceholder('Password', { exact: true }).inputValue()).toBe('one');
  await page.keyboard.press('Escape');

  await page.getByLabel('Page number').fill('3');
  await expectCurrentPage(page, 3);
  const viewer = page.locator('.viewer');
  for (const key of ['Shift+ArrowDown', 'Shift+ArrowDown', 'Delete']) await viewer.press(key);
  expect(await commentsIn(await window.save())).toMatchObject([{ type: 'Square', box: near([100, 100, 200, 200]) }]);
});

test('who clicks another field while a text box or a note is open goes on there', async () => {
  const window = await CommentWindow.open(numberedPages(1));
  const number = window.page.getByLabel('Page number');
  for (const [index, tool] of ['Add text', 'Sticky note'].entries()) {
    await window.take(tool);
    await window.click([200, 200 + 200 * index]);
    await window.page.locator('textarea:focus').fill('Mine');
    await number.click();
    await window.expectComments(index + 1);
    expect(await number.evaluate(field => field === document.activeElement)).toBe(true);
  }
});

test('in the smallest window, neither a note nor the inspector is cut off, also far zoomed in, and in half of a screen at 200 % no file action', async () => {
  const window = await CommentWindow.open(numberedPages(1));
  const { page } = window;
  await page.setViewportSize({ width: 820, height: 600 });
  await window.zoom('fit-page');

  await window.take('Rectangle');
  await window.drag([60, 60], [200, 160]);
  await button(page, 'Dashed').waitFor();
  const overflow = await page.locator('.inspector > .panel-body').evaluate(body => body.scrollWidth - body.clientWidth);
  expect(overflow).toBe(0);

  await window.take('Sticky note');
  await window.click([420, 300]);
  const viewer = (await page.locator('.viewer').boundingBox())!;
  await expect.poll(async () => (await page.locator('.annot-popup').boundingBox())!.x).toBeGreaterThanOrEqual(viewer.x);

  await window.zoom(4);
  await window.take('Sticky note');
  await page.mouse.click(viewer.x + viewer.width - 30, viewer.y + 200);
  const rightOfNote = () => page.locator('.annot-popup').evaluate(popup => popup.getBoundingClientRect().right);
  await expect.poll(rightOfNote).toBeLessThanOrEqual(viewer.x + viewer.width);
  const scrollBy = (way: number) => page.locator('.viewer').evaluate((element, way) => element.scrollBy(0, way), way);
  await scrollBy(1000);
  await page.setViewportSize({ width: 780, height: 600 });
  await scrollBy(-1000);
  await expect.poll(rightOfNote).toBeLessThanOrEqual(viewer.x + viewer.width - 40);

  await page.setViewportSize({ width: 480, height: 500 });
  await expect.poll(async () => (await button(page, 'Settings').boundingBox())!.x).toBeLessThan(450);
});
