// A page as a picture beside the library's own, a pile of large pictures as one PDF, and the window during an export to Word.
import { join } from 'node:path';
import { destroyAfter } from '../../src/mupdf/destroyAfter';
import { heapBytes, mupdf } from '../../src/mupdf/library';
import { bufferOf } from '../support/fileRequests';
import { book } from '../support/fixtures/pdfFile';
import { startTestEngine } from '../support/testEngine';
import { Reader } from '../support/window/Reader';
import { button, runCommand } from '../support/window/windowDriver';
import { medianOf, timed, type Figures } from './measure';

/**
 * An odd number of runs gives the median a true middle value, the fourth of seven sorted ratios.
 */
const RUNS = 7;
const DPI = 300;
const PICTURES = 100;

export default async function measure(): Promise<Figures> {
  const engine = await startTestEngine();
  const { docId } = await engine.open(book(1));
  const page = engine.context.get(docId).pdf.loadPage(0);
  // PDF units are 1/72 inch, so the scale is 300 / 72, about 4.17: a page 612 units wide becomes
  // 2550 pixels wide.
  const matrix = mupdf.Matrix.scale(DPI / 72, DPI / 72);
  const direct = () => destroyAfter(page.toPixmap(matrix, mupdf.ColorSpace.DeviceRGB, false, true), pixmap => pixmap.asPNG());
  const ours = () => engine.call('export.renderPage', { docId, pageId: 1, dpi: DPI, format: 'png' });
  // Both ways are timed back to back and divided within a run, and the median is taken of the
  // quotients. A busy moment of the machine that spans a pair therefore cancels out in large part.
  const pageAsPngRatio = await medianOf(RUNS, async () => (await timed(ours)) / (await timed(direct)));

  // Drawn and encoded before the timer starts, so the cost of making the input stays out of
  // `picturesMs`. The index is also the shade, 0 to 99, so no two pictures are the same.
  const images = Array.from({ length: PICTURES }, (_, index) => ({ name: `${index}.png`, bytes: bufferOf(largePicture(index)) }));
  const picturesMs = await timed(() => engine.call('export.buildFromImages', { docId, images, pageSize: 'a4', margin: 0 }));
  // Properties are evaluated in order, so the heap is read right after the PDF was built and
  // before the window of the Word export is opened.
  return { pageAsPngRatio, picturesMs, picturesHeapBytes: heapBytes(), wordLongestFrameMs: await wordLongestFrame() };
}

/** 12 megapixels. */
function largePicture(shade: number): Uint8Array {
  return destroyAfter(new mupdf.Pixmap(mupdf.ColorSpace.DeviceRGB, [0, 0, 4000, 3000], false), pixmap => {
    pixmap.clear(shade);
    return pixmap.asPNG();
  });
}

async function wordLongestFrame(): Promise<number> {
  const reader = await Reader.open(book(100));
  const { page, system, userData } = reader.application;
  try {
    // The answer must be queued before the export is started, because the save dialog takes it
    // from there.
    system.dialogs.answers.save.push(join(userData, 'book.docx'));
    await runCommand(page, 'Export to Word');
    await button(page, 'Export').click();
    return await page.evaluate(async () => {
      const nextFrame = () => new Promise<number>(requestAnimationFrame);
      // The first frame only sets the starting time. With frames at 0, 16 and 66 ms the gaps are
      // 16 and 50, and the answer is 50.
      let [longest, last] = [0, await nextFrame()];
      // The dialog has to stay in the document until it says that the file was saved: a missing
      // one makes this line throw.
      while (!document.querySelector('[role="dialog"]')!.textContent.includes('Saved')) {
        const now = await nextFrame();
        [longest, last] = [Math.max(longest, now - last), now];
      }
      return longest;
    });
  } finally {
    await reader.close();
  }
}
