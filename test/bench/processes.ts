// What the processes of a running program use, as Linux counts it.
import { readFileSync } from 'node:fs';
import type { Page } from 'playwright-core';

const TICK_MS = 10;

export async function browserProcessIds(page: Page): Promise<number[]> {
  const browser = await page.context().browser()!.newBrowserCDPSession();
  const { processInfo } = await browser.send('SystemInfo.getProcessInfo');
  await browser.detach();
  return processInfo.map(({ id }) => id);
}

/** What they hold of their own, workers and pictures included. */
export function bytesHeld(ids: number[]): number {
  const kilobytes = ids.flatMap(id => [...readFileSync(`/proc/${id}/status`, 'utf8').matchAll(/Rss(?:Anon|Shmem):\s*(\d+)/g)]);
  return 1024 * kilobytes.reduce((sum, [, count]) => sum + Number(count), 0);
}

/** The processor time that they take during the work. */
export async function processorMs(ids: number[], work: () => Promise<unknown>): Promise<number> {
  const ticksOf = (id: number) => {
    const [user, system] = readFileSync(`/proc/${id}/stat`, 'utf8').split(') ')[1]!.split(' ').slice(11, 13);
    return Number(user) + Number(system);
  };
  const ticks = () => ids.reduce((sum, id) => sum + ticksOf(id), 0);
  const before = ticks();
  await work();
  return (ticks() - before) * TICK_MS;
}
