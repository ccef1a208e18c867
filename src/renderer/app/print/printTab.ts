// A print run: the question, then the chosen pages as pictures, one by one into a job of the main process.
import type { PageInfo } from '../../../shared/documents';
import { pageCountText } from '../../../shared/plural';
import { bridge } from '../../bridge';
import { pageNotShown } from '../../engine-client/errors';
import { queueOf } from '../../state/engine';
import { blockedPages } from '../../state/notShown';
import { showWhileLong } from '../../state/longWork';
import { tabFor } from '../../state/store';
import type { DocumentTab } from '../../state/types';
import { notify, toast, toastInTurn } from '../../state/ui';
import { useFrame } from '../frameStore';
import { printChoice } from '../questions';
import { questionsBeforePrinting } from './beforePrinting';
import { drawPrintPage } from './drawPrintPage';
import { pagesToPrint } from './pagesToPrint';

/** A print server may take long to answer. */
const WAITING = 'Printing…';

export async function printTab({ info: { docId }, file }: DocumentTab): Promise<void> {
  const pages = await queueOf(docId).read(() => tabFor(docId)?.info.pages);
  await questionsBeforePrinting(docId);
  const choice = pages && (await printChoice(pages.length));
  if (!choice) return;
  const { range, ...options } = choice;
  const chosen = pagesToPrint(docId, pages, range);

  const token = await showWhileLong(WAITING, bridge.printStream.begin({ name: file.name, ...options }));
  try {
    if (!(await sendPages(token, docId, chosen))) return;
    const { text, isWaiting } = await showWhileLong(WAITING, bridge.printStream.finish(token));
    if (isWaiting) notify(docId, text);
    else toastInTurn(text);
  } finally {
    // A failure here must not hide why the run has ended.
    await bridge.printStream.cancel(token).catch(console.error);
  }
}

/** Answers whether there is something to print. */
async function sendPages(token: string, docId: string, pages: PageInfo[]): Promise<boolean> {
  let cancelled = false;
  let leftOut = 0;
  function cancel(): void {
    cancelled = true;
    useFrame.setState({ printing: null });
  }
  try {
    for (const { index, page, picture } of drawnAhead(docId, pages)) {
      useFrame.setState({ printing: { page: index + 1, total: pages.length, cancel } });
      const png = await picture;
      if (cancelled) return false;
      if (png) await bridge.printStream.addPage(token, { png, width: page.width, height: page.height });
      else leftOut++;
      if (cancelled) return false;
    }
  } finally {
    // After a cancel, the progress shown may be that of the next run.
    if (!cancelled) useFrame.setState({ printing: null });
  }
  if (leftOut > 0) toast(leftOutText(leftOut, pages.length));
  return leftOut < pages.length;
}

/** Each page comes when the next is begun too: so the engine draws, the window encodes and the main process reads side by side. */
function* drawnAhead(docId: string, pages: PageInfo[]) {
  let waiting;
  for (const [index, page] of pages.entries()) {
    const picture = pictureOf(docId, page);
    picture.catch(() => {}); // met in its turn, unless the run has ended by then
    if (waiting) yield waiting;
    waiting = { index, page, picture };
  }
  if (waiting) yield waiting;
}

/** Null for a page that can't be drawn. */
async function pictureOf(docId: string, page: PageInfo): Promise<ArrayBuffer | null> {
  if (isBlocked(docId, page)) return null;
  try {
    return await drawPrintPage(docId, page);
  } catch (error) {
    if (pageNotShown(error)) return null;
    throw error;
  }
}

function isBlocked(docId: string, page: PageInfo): boolean {
  return blockedPages(docId).includes(page.id);
}

function leftOutText(leftOut: number, total: number): string {
  if (leftOut === total) return 'Nothing was printed: the chosen pages could not be drawn.';
  return `${pageCountText(leftOut)} could not be drawn and ${leftOut === 1 ? 'was' : 'were'} left out of the print.`;
}
