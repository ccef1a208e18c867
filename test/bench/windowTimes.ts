// Times that are taken inside the real window, while a person's hand is at work there.
import type { Page } from 'playwright-core';

/** The longest time from one frame to the next while `work` runs. */
export async function longestFrame(page: Page, work: () => Promise<unknown>): Promise<number> {
  const watch = await page.evaluateHandle(() => {
    const state = { longest: 0, running: true };
    void (async () => {
      for (let last = await new Promise<number>(requestAnimationFrame); state.running;) {
        const now = await new Promise<number>(requestAnimationFrame);
        state.longest = Math.max(state.longest, now - last);
        last = now;
      }
    })();
    return state;
  });
  await work();
  return watch.evaluate(async state => {
    for (let frame = 0; frame < 3; frame++) await new Promise(requestAnimationFrame);
    state.running = false;
    return state.longest;
  });
}

/** From the first event of that type in `work` until elements for each of the selectors have been there, in this order. */
export async function timeFromEvent(
  page: Page,
  type: string,
  selectors: string[],
  work: () => Promise<unknown>,
): Promise<number> {
  const watch = await page.evaluateHandle(
    ({ type, selectors }) => {
      let began = 0;
      window.addEventListener(type, event => (began = event.timeStamp), { capture: true, once: true });
      const time = new Promise<number>(resolve => {
        const observer = new MutationObserver(() => {
          if (began && document.querySelector(selectors[0]!)) selectors.shift();
          if (selectors.length > 0) return;
          observer.disconnect();
          resolve(performance.now() - began);
        });
        observer.observe(document.body, { subtree: true, childList: true, attributes: true });
      });
      return { time };
    },
    { type, selectors },
  );
  await work();
  return watch.evaluate(({ time }) => time);
}

export function timeFromRelease(page: Page, selectors: string[], work: () => Promise<unknown>): Promise<number> {
  return timeFromEvent(page, 'pointerup', selectors, work);
}
