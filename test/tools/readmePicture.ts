// npm run picture: takes the README's pictures anew, with documents that are made up here.
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { programFolder } from '../../src/main/programFolder';
import { numberedPages, pdfOfPages } from '../support/fixtures/pdfFile';
import { button } from '../support/window/windowDriver';
import { pictureOfWindow } from './pictureOfWindow';

const PETROL = '0.04 0.4 0.47 rg';
const FONTS =
  '/Font<</Text<</Type/Font/Subtype/Type1/BaseFont/Times-Roman>>/Bold<</Type/Font/Subtype/Type1/BaseFont/Helvetica-Bold>>>>';
const CLAUSES = [
  [
    'The studio',
    'The owner lets the north studio on the second floor of the Old Mill to the tenant, with its store room',
    'and the shared use of the yard. It is let as a workshop for binding and restoring books, and may be',
    'put to another use only when both parties have agreed to that in writing.',
  ],
  [
    'Term and rent',
    'The lease begins on the first of March and runs for three years. Rent is paid monthly in advance and',
    'includes water, heating and the cleaning of the stairs. Either party may end the lease at the close of',
    'a quarter by giving three months of notice.',
  ],
  [
    'Care and repairs',
    'The tenant keeps the rooms in good order and reports any damage without delay. The owner maintains',
    'the roof, the windows and the goods lift, and gives two days of notice before entering the studio,',
    'except where the building is in danger.',
  ],
  [
    'Keys and access',
    'The tenant receives three keys and may come and go at any hour. Deliveries use the gate by the river',
    'between seven in the morning and six in the evening. A lost key is reported at once, and the lock is',
    'then changed at the cost of whoever lost it.',
  ],
];

const text = (font: string, size: number, y: number, words: string) => `BT /${font} ${size} Tf 64 ${y} Td (${words}) Tj ET`;

function leasePage(title: string) {
  const clauses = CLAUSES.flatMap(([heading, ...lines], index) => {
    const top = 680 - 96 * index;
    return [
      PETROL,
      text('Bold', 12, top, `${index + 1}.  ${heading}`),
      '0.1 g',
      ...lines.map((line, row) => text('Text', 11, top - 22 - 16 * row, line)),
    ];
  });
  const head = [
    PETROL,
    '64 770 48 4 re f',
    '0.1 g',
    text('Bold', 26, 734, title),
    '0.4 g',
    text('Text', 12, 714, 'The Old Mill, north studio'),
  ];
  return { content: [...head, ...clauses].join('\n'), resources: FONTS };
}

const TITLES = ['Lease agreement', 'House rules', 'Schedule of works', 'Handover record', 'Inventory', 'Insurance'];
const documents = {
  'Floor plan.pdf': numberedPages(1),
  'Inventory.pdf': numberedPages(1),
  'Studio lease.pdf': pdfOfPages([...TITLES, ...TITLES.map(title => `${title}, annex`)].map(leasePage)),
};

/** Of a line of the first page, in the window. */
async function lineWith(page: Page, words: string) {
  const { x, y, width, height } = (await page.locator('.text-layer').first().getByText(words).boundingBox())!;
  return { left: x + 1, right: x + width - 1, middle: y + height / 2 };
}

async function editText(page: Page): Promise<void> {
  const { left, middle } = await lineWith(page, 'a quarter by giving');
  await page.mouse.click(left + 20, middle);
  await page.locator('[aria-label="Paragraph text"]:focus').waitFor();
  await page.keyboard.press('Control+End');
  await page.keyboard.type(' Notice is given in writing.');
}

async function comment(page: Page): Promise<void> {
  const [from, to] = [await lineWith(page, 'The lease begins'), await lineWith(page, 'includes water')];
  await button(page, 'Highlight text').click();
  await page.mouse.move(from.left, from.middle);
  await page.mouse.down();
  await page.mouse.move((to.left + to.right) / 2, to.middle, { steps: 4 });
  await page.mouse.up();
  await button(page, 'Sticky note').click();
  await page.mouse.click(from.right + 30, from.middle);
  await page.getByLabel('Note text').fill('Is electricity included too?');
  await page.keyboard.press('Escape');
}

async function selectPages(page: Page): Promise<void> {
  const tiles = page.getByRole('listbox', { name: /^Pages of / }).getByRole('option');
  await tiles.nth(2).click();
  await tiles.nth(4).click({ modifiers: ['Shift'] });
}

const SCENES = {
  edit: { mode: 'Edit', act: editText },
  comment: { mode: 'Comment', act: comment, theme: 'dark' },
  organize: { mode: 'Organize', act: selectPages },
};

const folder = mkdtempSync(join(tmpdir(), 'pellix-picture-'));
try {
  for (const [name, bytes] of Object.entries(documents)) writeFileSync(join(folder, name), bytes);
  const files = Object.keys(documents).map(name => join(folder, name));
  for (const [name, scene] of Object.entries(SCENES)) {
    const settings = { defaultZoom: 'actual', theme: 'theme' in scene ? scene.theme : 'light' };
    writeFileSync(
      join(programFolder, `docs/${name}.png`),
      await pictureOfWindow({ ...scene, files, width: 1280, height: 800, settings }),
    );
  }
} finally {
  rmSync(folder, { recursive: true, force: true });
}
