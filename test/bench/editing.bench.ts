// Edit mode in the real window: a moved picture, a page of 5,000 objects, and the text editor on a page of 5,000 letters.
import { book, pdfOfPages } from '../support/fixtures/pdfFile';
import { Reader } from '../support/window/Reader';
import { medianOf, type Figures } from './measure';
import { longestFrame, timeFromRelease } from './windowTimes';

const RUNS = 5;

function squares(count: number): string {
  const square = (index: number) => `q 0 0.4 0.8 rg ${40 + (index % 70) * 7} ${740 - Math.floor(index / 70) * 9} 5 5 re f Q`;
  return Array.from({ length: count }, (_, index) => square(index)).join('\n');
}

async function inEditMode<T>(bytes: Uint8Array, work: (reader: Reader) => Promise<T>): Promise<T> {
  const reader = await Reader.open(bytes);
  try {
    await reader.press('Inspector');
    await reader.press('Edit');
    await reader.zoom('fit-page');
    await reader.frames();
    await reader.sharp(1);
    return await work(reader);
  } finally {
    await reader.close();
  }
}

/** Until the page is read, nothing answers the pointer. */
async function hoverUntilOutlined({ page }: Reader, at: [number, number]): Promise<void> {
  do await page.mouse.move(at[0] + Math.random(), at[1]);
  while ((await page.locator('.edit-hover').count()) === 0);
}

async function movedUntilSharp(reader: Reader): Promise<Figures> {
  let at = await reader.pointOn(1, 0.2, 0.5);
  await hoverUntilOutlined(reader, at);
  const objectMovedUntilSharpMs = await medianOf(RUNS, () =>
    timeFromRelease(reader.page, ['.page[aria-busy="true"]', '.page[aria-busy="false"]'], () =>
      reader.drag(at, (at = [at[0] + 25, at[1]])),
    ),
  );
  return { objectMovedUntilSharpMs };
}

async function manyObjects(reader: Reader): Promise<Figures> {
  const { page } = reader;
  const first = await reader.pointOn(1, 42.5 / 595, 99.5 / 842);
  const [corner, farCorner] = [await reader.pointOn(1, 0.02, 0.02), await reader.pointOn(1, 0.97, 0.97)];
  await hoverUntilOutlined(reader, first);
  const sweep = () => page.mouse.move(...farCorner, { steps: 60 });
  const dragFrom = (start: [number, number], end: () => Promise<unknown>) =>
    longestFrame(page, async () => {
      await page.mouse.move(...start);
      await page.mouse.down();
      await sweep();
      await end();
    });
  const giveUp = () => page.keyboard.press('Escape').then(() => page.mouse.up());
  return {
    hoverLongestFrameMs: await longestFrame(page, sweep),
    dragLongestFrameMs: await dragFrom(first, giveUp),
    bandLongestFrameMs: await dragFrom(corner, () => page.mouse.up()),
    dragAllLongestFrameMs: await dragFrom(first, giveUp),
  };
}

async function textEditor(reader: Reader): Promise<Figures> {
  const { page } = reader;
  const at = await reader.pointOn(1, 0.3, 0.3);
  await hoverUntilOutlined(reader, at);
  const open = () => timeFromRelease(page, ['[contenteditable]:focus'], () => page.mouse.click(...at));
  return {
    firstCaretMs: await open(),
    laterCaretMs: await medianOf(RUNS, () => page.keyboard.press('Escape').then(open)),
    typingLongestFrameMs: await longestFrame(page, () => page.keyboard.type('a few more words are typed here ', { delay: 60 })),
  };
}

export default async function measure(): Promise<Figures> {
  const ordinary = pdfOfPages([{ text: 'An ordinary page', content: `${squares(50)}\nq 1 0 0 rg 80 380 80 80 re f Q` }]);
  return {
    ...(await inEditMode(ordinary, movedUntilSharp)),
    ...(await inEditMode(pdfOfPages([{ content: squares(5000) }]), manyObjects)),
    ...(await inEditMode(book(1), textEditor)),
  };
}
