// Typing and tabbing in the real window, through a form of 700 fields on 13 pages.
import type { Page } from 'playwright-core';
import { setTimeout as sleep } from 'node:timers/promises';
import { pageObject, pdfOfPages } from '../support/fixtures/pdfFile';
import { Reader } from '../support/window/Reader';
import { medianOf, type Figures } from './measure';
import { longestFrame, timeFromEvent } from './windowTimes';

const PAGE_COUNT = 13;
const FIELDS_A_PAGE = 54;
const RUNS = 7;
const KEY_DELAY_MS = 60;

function longForm(): Uint8Array {
  // The fields are the extra objects of the file, which are numbered from `pageObject(PAGE_COUNT)`
  // on, straight after the pages. An offset into `objects` therefore becomes a reference by adding
  // that number.
  const references = (from: number, count: number) =>
    Array.from({ length: count }, (_, index) => `${pageObject(PAGE_COUNT) + from + index} 0 R`).join(' ');
  const objects = Array.from({ length: PAGE_COUNT * FIELDS_A_PAGE }, (_, index) => {
    // Two columns of 27 rows. Field 53 lands at x 310 and y 780 - 28 * 26 = 52, the last place on
    // the first page, and field 54 starts again at 50, 780 on the second.
    const [x, y] = [50 + 260 * (index % 2), 780 - 28 * ((index % FIELDS_A_PAGE) >> 1)];
    return `<</Type/Annot/Subtype/Widget/F 4/FT/Tx/T(field ${index})/Rect[${x} ${y} ${x + 240} ${y + 18}]>>`;
  });
  const pages = Array.from({ length: PAGE_COUNT }, (_, page) => ({
    entries: `/Annots[${references(page * FIELDS_A_PAGE, FIELDS_A_PAGE)}]`,
  }));
  return pdfOfPages(pages, { objects, catalog: `/AcroForm<</DA(/Helv 10 Tf 0 g)/Fields[${references(0, objects.length)}]>>` });
}

/** From Tab until the first page has been drawn anew. */
async function tabUntilShown(page: Page): Promise<number> {
  // The text changes the field, so that leaving it with Tab gives the page something new to draw.
  await page.keyboard.type('A value');
  // Lets the work caused by the typing settle before the Tab that is timed.
  await sleep(500);
  // The busy state has to be seen first: the page already says "false" before the key is pressed,
  // so waiting for that alone could end at once.
  return timeFromEvent(
    page,
    'keydown',
    ['[data-page="1"] > .page[aria-busy="true"]', '[data-page="1"] > .page[aria-busy="false"]'],
    () => page.keyboard.press('Tab'),
  );
}

export default async function measure(): Promise<Figures> {
  const reader = await Reader.open(longForm());
  const { page } = reader;
  try {
    // Puts the focus into the form once. Later Tabs go on from where the previous one stopped, so
    // the typing below starts seven Tabs further on.
    await page.getByLabel('field 0', { exact: true }).click();
    return {
      tabUntilShownMs: await medianOf(RUNS, () => tabUntilShown(page)),
      typingAndTabbingLongestFrameMs: await longestFrame(page, async () => {
        for (let field = 0; field < FIELDS_A_PAGE; field++) {
          // Five letters and a Tab at 60 ms each make 360 ms a field, so the 54 fields take at
          // least 19 seconds.
          await page.keyboard.type('Words', { delay: KEY_DELAY_MS });
          await page.keyboard.press('Tab', { delay: KEY_DELAY_MS });
        }
      }),
    };
  } finally {
    await reader.close();
  }
}
