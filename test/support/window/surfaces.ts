// Every dialog, panel, menu and tool state of the window with real content in it, by kind: for the pictures and for the test of all.
import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Locator, Page } from 'playwright-core';
import { fullDocument } from '../fixtures/fullDocument';
import { pngOf } from '../fixtures/objectFixture';
import { numberedPages } from '../fixtures/pdfFile';
import type { ScriptedSystem } from './ScriptedSystem';
import type { RunningApplication } from './startApplication';
import { button, drawnPage, recoverable, runCommand, withPassword } from './windowDriver';

const LONG_NAME = 'Schedule of repairs to the roof, the windows and the goods lift, third amended version.pdf';

const LONG_PICTURE = 'Photograph of the roof before the repairs, taken from the yard on the river side.png';

interface Size {
  width: number;
  height: number;
}

export interface Stage {
  application: RunningApplication;
  page: Page;
  system: ScriptedSystem;
  /** Holds the files that dialogs are given. */
  folder: string;
}

/** Leaves the window with the surface open, from a window that shows the full document and nothing else. */
type Open = (stage: Stage) => Promise<unknown>;

export interface Surfaces {
  /** What a picture shows, and what the test looks at. */
  region: string;
  states: Record<string, Open>;
}

/** Answers the paths of the documents to start with; the first comes to the front with `showDocument`. */
export async function putDocuments(folder: string): Promise<string[]> {
  mkdirSync(join(folder, 'Scans'));
  const put = (name: string, bytes: Uint8Array) => (writeFileSync(join(folder, name), bytes), join(folder, name));
  put('Inventory.pdf', numberedPages(4));
  put('Locked.pdf', await withPassword(numberedPages(1), 'user', 'owner'));
  for (const name of ['Roof.png', LONG_PICTURE]) put(name, pngOf(320, 200));
  return [put('Empty.pdf', numberedPages(1)), put(LONG_NAME, fullDocument())];
}

type Act = (dialog: Locator, stage: Stage) => Promise<unknown>;

const dialogOf = (page: Page) => page.locator('.dialog').last();

/** By a command of the palette, and then what a person does in the dialog. */
function byCommand(title: string, ...acts: Act[]): Open {
  return async stage => {
    await runCommand(stage.page, title);
    await stage.page.locator('.dialog:not(.commands)').waitFor();
    for (const act of acts) await act(dialogOf(stage.page), stage);
  };
}

/** Not the group around it, which has the same name. */
const field = (dialog: Locator, label: string) =>
  dialog.getByLabel(label, { exact: true }).and(dialog.locator('input, select, textarea'));

const fill =
  (label: string, text: string): Act =>
  dialog =>
    field(dialog, label).fill(text);
const press =
  (name: string): Act =>
  dialog =>
    button(dialog, name).click();
const tick =
  (label: string): Act =>
  dialog =>
    dialog.getByLabel(label).first().check();
const choose =
  (label: string, option: string): Act =>
  dialog =>
    field(dialog, label).selectOption(option);
const see =
  (text: string | RegExp): Act =>
  dialog =>
    dialog.getByText(text).first().waitFor();

function inMode(mode: string, ...acts: ((stage: Stage) => Promise<unknown>)[]): Open {
  return async stage => {
    await button(stage.page.locator('.mode-row'), mode).click();
    for (const act of acts) await act(stage);
  };
}

/** Puts a name on the list of files, as the system's dialog would. */
const chooseFiles =
  (name: string, ...files: string[]): Act =>
  async (dialog, { system, folder }) => {
    system.dialogs.answers.open.push(files.map(file => join(folder, file)));
    await button(dialog, name).click();
    await dialog.getByText(files.at(-1)!).first().waitFor();
  };

const DIALOG = '.dialog';
const WRONG_RANGE = '3-99';

const draw: Act = async (dialog, { page }) => {
  const { x, y } = (await dialog.getByLabel('Signature drawing area').boundingBox())!;
  await page.mouse.move(x + 40, y + 120);
  await page.mouse.down();
  await page.mouse.move(x + 160, y + 30, { steps: 6 });
  await page.mouse.move(x + 280, y + 130, { steps: 6 });
  await page.mouse.up();
};

/** Keeps the engine busy for a while, so that a dialog shows how it waits. */
const engineIsBusy = async ({ page }: Stage) => {
  for (const worker of page.workers())
    void worker.evaluate('for (const end = Date.now() + 2500; Date.now() < end; );').catch(() => {});
};

const openLocked: Open = async ({ page, system, folder }) => {
  system.dialogs.answers.open.push([join(folder, 'Locked.pdf')]);
  await page.keyboard.press('Control+o');
  await dialogOf(page).waitFor();
};

const panel =
  (name: string) =>
  async ({ page }: Stage) => {
    const toggle = button(page.locator('.rail'), name);
    if ((await toggle.getAttribute('aria-pressed')) !== 'true') await toggle.click();
  };
const inspector = async ({ page }: Stage) => {
  const toggle = button(page, 'Inspector');
  if ((await toggle.getAttribute('aria-pressed')) !== 'true') await toggle.click();
};
const tool =
  (title: string) =>
  async ({ page }: Stage) => {
    await button(page.locator('.context-toolbar .toolbar').first(), title).click();
  };
/** Of the first page, in points from its top left corner. */
const clickPage =
  (x: number, y: number, options: Parameters<Page['mouse']['click']>[2] = {}) =>
  async ({ page }: Stage) => {
    const box = (await page.locator('.page-box[data-page="1"]').boundingBox())!;
    const scale = box.width / 595;
    await page.mouse.click(box.x + x * scale, box.y + y * scale, options);
  };

const PANELS = ['Thumbnails', 'Bookmarks', 'Attachments', 'Layers', 'Search results', 'History', 'Comments'];
const MODES = ['View', 'Organize', 'Edit', 'Comment', 'Fill & Sign', 'Protect', 'Tools'];
const COMMENT_TOOLS = ['Highlight text', 'Sticky note', 'Add text', 'Callout', 'Rectangle', 'Arrow', 'Draw'];

const each = <Name extends string>(names: readonly Name[], open: (name: Name) => Open): Record<string, Open> =>
  Object.fromEntries(names.map(name => [name, open(name)]));

export const SURFACES: Record<string, Surfaces> = {
  'Page ranges': {
    region: DIALOG,
    states: {
      'Extract pages': byCommand('Extract pages'),
      'Extract pages, wrong': byCommand('Extract pages', fill('Page range', WRONG_RANGE)),
      'Delete pages': byCommand('Delete pages'),
      'Delete pages, wrong': byCommand('Delete pages', fill('Page range', WRONG_RANGE)),
      'Replace pages': byCommand('Replace pages'),
      'Crop pages': byCommand('Crop pages', fill('Top', '20')),
      'Crop pages, wrong': byCommand('Crop pages', fill('Top', '500'), fill('Page range', WRONG_RANGE)),
      'Pages per sheet': byCommand('Pages per sheet'),
      'Page size': byCommand('Page size', choose('Paper size', 'custom')),
      'Header and footer': byCommand('Header and footer', press('Page number'), press('Bates number')),
      Watermark: byCommand('Watermark'),
      'Watermark, wrong': byCommand('Watermark', fill('Page range', WRONG_RANGE)),
      Background: byCommand('Background'),
      Print: byCommand('Print'),
      'Print, wrong': byCommand('Print', fill('Print pages', WRONG_RANGE), press('Continue to print')),
      'Export pages as images': byCommand('Export pages as images'),
      'Export pages as images, wrong': byCommand(
        'Export pages as images',
        choose('Pages to export', 'range'),
        fill('Page range', WRONG_RANGE),
      ),
      'Save pages as PDF': byCommand('Save pages as PDF'),
      'Export to Word': byCommand('Export to Word'),
      'Export to Word, wrong': byCommand('Export to Word', choose('Pages to export', 'range'), fill('Page range', WRONG_RANGE)),
    },
  },
  'Lists of files': {
    region: DIALOG,
    states: {
      'Combine files': byCommand('Combine files', chooseFiles('Add files…', LONG_NAME, 'Inventory.pdf')),
      'Combine files, wrong': byCommand(
        'Combine files',
        chooseFiles('Add files…', 'Inventory.pdf'),
        fill('Pages of Inventory.pdf', 'x'),
      ),
      'Create PDF from images, empty': byCommand('Create PDF from images'),
      'Create PDF from images': byCommand('Create PDF from images', chooseFiles('Add images', 'Roof.png', LONG_PICTURE)),
      'Insert pages': byCommand('Insert pages'),
      'Insert pages, file': byCommand('Insert pages', chooseFiles('Choose…', LONG_NAME), tick('Fit images')),
      'Insert pages, wrong': byCommand('Insert pages', tick('Blank pages'), fill('Number of pages', '900')),
      'Split document': byCommand('Split document', see(/p{1,2}\. \d/)),
      'Split document, wrong': byCommand('Split document', fill('Split before pages', '99')),
      'Files to save': byCommand('Split document', see(/p{1,2}\. \d/), async (dialog, { system, folder }) => {
        system.dialogs.answers.folder.push(join(folder, 'Scans'));
        await button(dialog, 'Choose folder…').click();
        await dialog.getByText('Change folder…').waitFor();
      }),
      'Find blank pages': byCommand('Find blank pages', see('candidate')),
      'Page labels': byCommand('Page labels', press('Add range')),
      'Page labels, wrong': byCommand('Page labels', fill('Range 1 first page', '5')),
    },
  },
  Protection: {
    region: DIALOG,
    states: {
      'Add password': byCommand('Add password', tick('Restrict')),
      'Add password, wrong': byCommand(
        'Add password',
        fill('Open password', 'one'),
        fill('Confirm open password', 'two'),
        press('Protect and save'),
      ),
      'Find and redact': byCommand('Find and redact'),
      'Find and redact, nothing typed': byCommand('Find and redact', press('Find')),
      'Find and redact, none': byCommand('Find and redact', fill('Text to find', 'Xanadu'), press('Find'), see('No results')),
      'Find and redact, results': byCommand('Find and redact', fill('Text to find', 'the'), press('Find'), see(/results? for/)),
      'Find and redact, kinds': byCommand('Find and redact', press('Common information'), press('Find'), see(/results? for/)),
      'Find and redact, busy': byCommand(
        'Find and redact',
        fill('Text to find', 'the'),
        (_, stage) => engineIsBusy(stage),
        press('Find'),
        see('Searching pages'),
      ),
      'Apply redactions': byCommand('Apply redactions', see('2 marks')),
      'Sanitize document': byCommand('Sanitize document', see('found')),
      'Reduce file size': byCommand('Reduce file size'),
      'Reduce file size, wrong': byCommand('Reduce file size', fill('Target resolution', '9'), press('Reduce file size')),
      'Reduce file size, done': byCommand('Reduce file size', press('Reduce file size'), see('Before')),
    },
  },
  'Signatures and others': {
    region: DIALOG,
    states: {
      'Create signature, typed': byCommand('Sign', fill('Your name', 'Ada Lovelace')),
      'Create signature, drawn': byCommand('Sign', dialog => dialog.getByRole('tab', { name: 'Draw' }).click(), draw),
      'Create signature, picture': byCommand(
        'Sign',
        dialog => dialog.getByRole('tab', { name: 'Image' }).click(),
        async (dialog, { system, folder }) => {
          system.dialogs.answers.open.push([join(folder, 'Roof.png')]);
          await button(dialog, 'Choose picture').click();
          await dialog.getByAltText('Imported signature').waitFor();
        },
      ),
      'Your signatures': async stage => {
        await byCommand('Sign', fill('Your name', 'Ada Lovelace'), press('Use'))(stage);
        await dialogOf(stage.page).waitFor({ state: 'detached' });
        await byCommand('Sign')(stage);
      },
      'Create initials': byCommand('Initials', fill('Initials', 'AL')),
      'Choose a stamp': byCommand('Stamp'),
      'Document properties': byCommand('Document properties', see('Fonts')),
      Settings: byCommand('Settings'),
      Commands: async ({ page }) => page.keyboard.press('Control+k'),
      'Commands, none': async ({ page }) => {
        await page.keyboard.press('Control+k');
        await page.getByLabel('Search commands').fill('Xanadu');
      },
    },
  },
  Questions: {
    region: DIALOG,
    states: {
      'Reset form': byCommand('Reset form'),
      'Flatten form': byCommand('Flatten form'),
      'Flatten all comments': byCommand('Flatten all comments'),
      'Delete selected pages': byCommand('Delete selected pages'),
      'Delete attachment': async stage => {
        await panel('Attachments')(stage);
        await stage.page.getByRole('option', { name: 'Schedule' }).click();
        await button(stage.page, 'Delete attachment').click();
      },
      'Remove logo or stamp': async ({ page }) => {
        await runCommand(page, 'Remove logo or stamp');
        const { x, y } = (await page.locator('.page-box').first().boundingBox())!;
        await page.mouse.move(x + 60, y + 60);
        await page.mouse.down();
        await page.mouse.move(x + 260, y + 160, { steps: 4 });
        await page.mouse.up();
      },
      'Object actions': inMode('Edit', inspector, clickPage(100, 240), async ({ page }) => {
        await page.getByText('Image fit').waitFor();
        await runCommand(page, 'Object actions');
      }),
    },
  },
  /** Each begins with what the one before has left. */
  'Work at stake': {
    region: DIALOG,
    states: {
      'Close without saving': async ({ page }) => {
        await runCommand(page, 'Duplicate pages');
        await page.getByText('Unsaved changes').waitFor();
        await page.keyboard.press('Control+w');
      },
      'Password to open': openLocked,
      'Save a protected document': async stage => {
        const { page } = stage;
        await openLocked(stage);
        await page.keyboard.type('user');
        await page.keyboard.press('Enter');
        await page.getByRole('tab', { name: 'Locked.pdf', selected: true }).waitFor();
        await runCommand(page, 'Duplicate pages');
        await page.getByText('of 2').waitFor();
        await page.keyboard.press('Control+s');
      },
      'New password': async ({ page }) => {
        await page.keyboard.press('Control+s');
        await button(dialogOf(page), 'Set new password').click();
        await page.getByRole('dialog', { name: 'New password' }).waitFor();
      },
      'Restore work': async stage => {
        while (!(await recoverable(stage.page)).includes(LONG_NAME)) await stage.page.waitForTimeout(100);
        stage.page = await stage.application.crashPage();
      },
    },
  },
  Panels: {
    region: '.sidebar',
    states: {
      ...each(PANELS, name => inMode('View', panel(name))),
      'Bookmarks, renamed': inMode('View', panel('Bookmarks'), async ({ page }) => {
        await page.getByRole('treeitem').nth(1).click();
        await page.keyboard.press('F2');
      }),
    },
  },
  Menus: {
    region: '[role="menu"]',
    states: {
      'More page tools': inMode('Organize', tool('More')),
      Page: inMode('Organize', ({ page }) =>
        page
          .getByRole('listbox', { name: /^Pages of / })
          .getByRole('option')
          .nth(1)
          .click({ button: 'right' }),
      ),
      'Page in the strip': inMode('View', panel('Thumbnails'), ({ page }) =>
        page.getByRole('listbox', { name: 'Page thumbnails' }).getByRole('option').first().click({ button: 'right' }),
      ),
      'Text field': async ({ page }) => {
        await page.keyboard.press('Control+f');
        await page.getByLabel('Find text').fill('rooof');
        await page.getByLabel('Find text').click({ button: 'right' });
      },
    },
  },
  Inspector: {
    region: '.inspector',
    states: {
      ...each(MODES, mode => inMode(mode, inspector)),
      ...each(COMMENT_TOOLS, title => inMode('Comment', inspector, tool(title))),
      'A comment': inMode('Comment', inspector, clickPage(350, 222)),
      'A picture': inMode('Edit', inspector, clickPage(100, 240)),
      'A shape': inMode('Edit', inspector, clickPage(330, 240)),
      'A paragraph': inMode('Edit', inspector, clickPage(100, 100)),
    },
  },
  'On the page': {
    region: '.viewer',
    states: {
      'A note': inMode('Comment', tool('Sticky note'), clickPage(450, 300), async ({ page }) => {
        await page.getByLabel('Note text').fill('Is electricity included too?');
      }),
      'New text': inMode('Comment', tool('Add text'), clickPage(100, 400), async ({ page }) => {
        await page.getByLabel('New text').fill('Read and agreed');
      }),
      'A paragraph': inMode('Edit', async ({ page }) => {
        await page.locator('.edit-overlay').first().waitFor();
        await page.keyboard.press('Control+e');
        await page.locator('.edit-overlay:focus').waitFor();
        await page.keyboard.press('Enter');
        await page.getByLabel('Paragraph text').waitFor();
      }),
      'A picture to crop': inMode('Edit', inspector, clickPage(100, 240), async ({ page }) => {
        await page.getByText('Image fit').waitFor();
        await runCommand(page, 'Crop image');
        await button(page, 'Apply crop').waitFor();
      }),
      'A field': inMode('Fill & Sign', clickPage(100, 332)),
      'An area to redact': inMode('Protect', tool('Mark area')),
    },
  },
  Windows: {
    region: 'body',
    states: {
      ...each(MODES, mode => inMode(mode)),
      'Find bar': inMode('View', async ({ page }) => {
        await page.keyboard.press('Control+f');
        await page.getByLabel('Find text').fill('studio');
        await page.getByText('1 of ').waitFor();
      }),
      'Start screen': async ({ page }) => {
        const tabs = page.getByRole('tab');
        for (let left = await tabs.count(); left > 0; left--) {
          await page.keyboard.press('Control+w');
          await tabs.nth(left - 1).waitFor({ state: 'detached' });
        }
        await page.locator('.start').waitFor();
      },
    },
  },
};

/** Waits until the full document is in front, with its first page drawn. */
export async function showDocument({ page }: Pick<Stage, 'page'>): Promise<void> {
  await page.getByRole('tab', { name: LONG_NAME, selected: true }).waitFor();
  await page.getByText('Lease agreement, page 1').first().waitFor();
  await drawnPage(page, 1).waitFor();
}

export async function openSurface(stage: Stage, region: string, open: Open): Promise<Locator> {
  await open(stage);
  const surface = stage.page.locator(region).last();
  await surface.waitFor();
  return surface;
}

/** Gives the window another size. What closes by that is opened anew. */
export async function showAt(size: Size, stage: Stage, region: string, open: Open): Promise<Locator> {
  await stage.page.setViewportSize(size);
  await stage.page.evaluate(() => new Promise(resolve => requestAnimationFrame(() => requestAnimationFrame(resolve))));
  const surface = stage.page.locator(region).last();
  if (await surface.isVisible()) return surface;
  await closeSurface(stage);
  return openSurface(stage, region, open);
}

/** Back to the plain window, by Escape, which gives the focus back to where it was. */
export async function closeSurface({ page }: Stage): Promise<void> {
  const open = page.locator('.dialog, [role="menu"], .find-bar');
  const wasOpen = await open.count();
  while (await open.count()) {
    const last = (await open.last().elementHandle())!;
    await page.keyboard.press('Escape');
    await last.waitForElementState('hidden');
  }
  if (await page.locator('.start').count()) return;
  if (wasOpen) await page.locator(':not(body):focus').waitFor();
  await button(page.locator('.mode-row'), 'View').click();
  const toggles = page.locator('.rail [aria-pressed="true"], [aria-label="View controls"] [aria-pressed="true"]');
  while (await toggles.count()) await toggles.first().click();
  await page.locator('.viewer').focus();
}
