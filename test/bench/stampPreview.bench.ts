// How soon the header dialog of a long document shows what was typed.
import { book } from '../support/fixtures/pdfFile';
import { Reader } from '../support/window/Reader';
import { runCommand } from '../support/window/windowDriver';
import { medianOf, type Figures } from './measure';

/**
 * Types one letter at a time into a header field and times from the key event to the frame in
 * which the top of the page's preview looks different. Each turn adds another W to the same field,
 * so the picture has something new to show every time.
 */
export default async function measure(): Promise<Figures> {
  const reader = await Reader.open(book(1000));
  const { page } = reader;

  async function typeAndWait(): Promise<number> {
    const watch = await page.getByRole('img', { name: 'Preview of page 1' }).evaluateHandle((canvas: HTMLCanvasElement) => {
      // The pixels of the top 20 rows, joined to one string, so that two pictures can be compared
      // with ===.
      const header = () => canvas.getContext('2d')!.getImageData(0, 0, canvas.width, 20).data.join();
      async function timeUntilChanged(): Promise<number> {
        const before = header();
        const key = await new Promise<Event>(resolve => addEventListener('keydown', resolve, { capture: true, once: true }));
        while (header() === before) await new Promise(requestAnimationFrame);
        return performance.now() - key.timeStamp;
      }
      // The promise is wrapped in an object because evaluateHandle would wait for a bare one, and
      // the key is pressed only after it returns. By then the old pixels are read and the listener
      // is in place.
      return { time: timeUntilChanged() };
    });
    await page.getByLabel('Header left').press('W');
    return watch.evaluate(({ time }) => time);
  }

  try {
    await runCommand(page, 'Header and footer');
    return { headerPreviewMs: await medianOf(5, typeAndWait) };
  } finally {
    await reader.close();
  }
}
