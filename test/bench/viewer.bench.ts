// Scrolling through 1,000 pages of text in the real window, and what the page strip costs the page that is read.
import { book } from '../support/fixtures/pdfFile';
import { Reader } from '../support/window/Reader';
import { median, medianOf, type Figures } from './measure';

const PAGE_COUNT = 1000;
const RUNS = 3;

/** Scrolls by `step` pixels a frame from a share of the way down, and answers the longest time from one frame to the next. */
function longestFrame(reader: Reader, selector: string, from: number, step: number | 'all the way'): Promise<number> {
  return reader.page.locator(selector).evaluate(
    async (area, { from, step }) => {
      const frames = 240;
      const nextFrame = () => new Promise<number>(requestAnimationFrame);
      area.scrollTop = from * area.scrollHeight;
      await new Promise(resolve => setTimeout(resolve, 500));
      let longest = 0;
      let last = await nextFrame();
      for (let frame = 0; frame < frames; frame++) {
        area.scrollTop += step === 'all the way' ? area.scrollHeight / frames : step;
        const now = await nextFrame();
        longest = Math.max(longest, now - last);
        last = now;
      }
      return longest;
    },
    { from, step },
  );
}

/** As with the wheel, each time over pages not seen before, and as with the thumb. */
async function scrolling(reader: Reader, selector: string): Promise<[wheel: number, thumb: number]> {
  let run = 0;
  return [
    await medianOf(RUNS, () => longestFrame(reader, selector, 0.2 * ++run, 100)),
    await medianOf(RUNS, () => longestFrame(reader, selector, 0, 'all the way')),
  ];
}

/** From a leap to a page that was never drawn until it is sharp. */
function timeToSharp(reader: Reader, number: number): Promise<number> {
  return reader.viewer.evaluate(
    async (viewer, { number, count }) => {
      await new Promise(resolve => setTimeout(resolve, 300));
      await new Promise(requestAnimationFrame);
      const start = performance.now();
      viewer.scrollTop = ((number - 1) * (viewer.scrollHeight - 24)) / count;
      return new Promise<number>(resolve => {
        const watcher = new MutationObserver(() => {
          if (!viewer.querySelector(`[data-page="${number}"] > [aria-busy="false"]`)) return;
          watcher.disconnect();
          resolve(performance.now() - start);
        });
        watcher.observe(viewer, { subtree: true, attributes: true, childList: true });
      });
    },
    { number, count: PAGE_COUNT },
  );
}

async function withAndWithoutStrip(reader: Reader): Promise<[open: number, closed: number]> {
  const times: [number[], number[]] = [[], []];
  for (let leap = 0; leap < 42; leap++) {
    times[leap % 2]!.push(await timeToSharp(reader, 20 + 23 * leap));
    await reader.viewer.press('Control+b');
  }
  return [median(times[0]), median(times[1])];
}

export default async function measure(): Promise<Figures> {
  const reader = await Reader.open(book(PAGE_COUNT));
  try {
    await reader.zoom(1.25);
    const [pageSharpWithStripMs, pageSharpWithoutStripMs] = await withAndWithoutStrip(reader);
    const [pagesWheelLongestFrameMs, pagesThumbLongestFrameMs] = await scrolling(reader, '.viewer');
    const [stripWheelLongestFrameMs, stripThumbLongestFrameMs] = await scrolling(reader, '.page-strip-area');
    return {
      pagesWheelLongestFrameMs,
      pagesThumbLongestFrameMs,
      stripWheelLongestFrameMs,
      stripThumbLongestFrameMs,
      pageSharpWithStripMs,
      pageSharpWithoutStripMs,
      pageSharpStripRatio: pageSharpWithStripMs / pageSharpWithoutStripMs,
    };
  } finally {
    await reader.close();
  }
}
