// The text of a whole document as one selection. Only the pages around the view are in the window, so the browser's own
// selection holds one page in their stead. What ends that ends this too.
import type { OnPage } from '../../../shared/operations/core';
import type { FormWidget } from '../../../shared/operations/forms';
import { pageCountText } from '../../../shared/plural';
import { PRIORITY } from '../../engine-client/priorities';
import { engine } from '../../state/engine';
import { tabFor } from '../../state/store';
import { toast } from '../../state/ui';
import { copiedText } from './copiedText';
import { copyInEvent } from './copyInEvent';
import { rowPlace } from '../../../shared/text/tableCells';
import { wholeLines } from './textLines';
import { withWrittenLines, writtenLines } from './writtenLines';

/** While one answer travels, the engine reads on; and whoever needs it waits for no more than these. */
const PAGES_AT_ONCE = 8;

interface Reading {
  docId: string;
  revision: number;
  pageCount: number;
  pages: string[];
  pagesFailed: number;
  ended: boolean;
  /** The user has asked for a copy, which is made when the last page has been read. */
  copyDue: boolean;
}

let selected: { docId: string; standIn: Range } | undefined;
let reading: Reading | undefined;

/** The page with this index stands in for all. */
export function selectWholeText(viewer: HTMLElement, index: number): void {
  const { docId } = viewer.dataset;
  const page = viewer.querySelector(`.page-box[data-page="${index + 1}"]`);
  if (!docId || !page) return;
  const selection = getSelection()!;
  selection.selectAllChildren(page);
  // Both ranges follow the page's changes alike.
  selected = { docId, standIn: selection.getRangeAt(0).cloneRange() };
  readingOf(docId);
}

/** The id of the document whose text is selected as a whole. */
export function wholeTextSelected(): string | undefined {
  const selection = getSelection();
  if (!selected || !selection?.rangeCount || selection.isCollapsed) return undefined;
  const range = selection.getRangeAt(0);
  const isSame = [Range.START_TO_START, Range.END_TO_END].every(ends => !range.compareBoundaryPoints(ends, selected!.standIn));
  return isSame ? selected.docId : undefined;
}

/** What has been read, or is being read, of the document as it is now. */
function readingOf(docId: string): Reading | undefined {
  const info = tabFor(docId)?.info;
  if (!info) return undefined;
  if (reading?.docId === docId && reading.revision === info.revision) return reading;
  const { revision, pageCount } = info;
  reading = { docId, revision, pageCount, pages: [], pagesFailed: 0, ended: false, copyDue: false };
  void read(
    reading,
    info.pages.map(page => page.id),
  );
  return reading;
}

/** Nothing of a page without text. */
async function readPage(page: OnPage, widgets: FormWidget[]): Promise<string | undefined> {
  const priority = PRIORITY.wholeText;
  const text = await engine.call('core.text', page, { priority });
  const { items } = await engine.call('annots.list', page, { priority }).catch(() => ({ items: [] }));
  const fields = widgets.filter(({ pageId }) => pageId === page.pageId);
  const lines = withWrittenLines(text.lines.map(rowPlace), writtenLines(items, fields));
  if (!lines.length) return undefined;
  const ruled = await engine.call('core.ruledTables', page, { priority }).catch(() => []);
  return copiedText(lines, wholeLines(lines.map(line => line?.text ?? '')), ruled);
}

async function read(run: Reading, pageIds: number[]): Promise<void> {
  const { docId, pageCount } = run;
  const { widgets } = await engine.call('forms.list', { docId }, { priority: PRIORITY.wholeText }).catch(() => ({ widgets: [] }));
  for (let first = 0; first < pageIds.length; first += PAGES_AT_ONCE) {
    const pages = await Promise.allSettled(
      pageIds.slice(first, first + PAGES_AT_ONCE).map(pageId => readPage({ docId, pageId }, widgets)),
    );
    if (reading !== run) return;
    if (!tabFor(docId) || (!run.copyDue && wholeTextSelected() !== docId)) return void (reading = undefined);
    for (const page of pages) {
      if (page.status === 'rejected') run.pagesFailed++;
      else if (page.value !== undefined) run.pages.push(page.value);
    }
    if (run.copyDue) toast(stillReading(pageCount));
  }
  run.ended = true;
  if (!run.copyDue) return;
  // The browser lets a window copy by itself only for some seconds after a key or a click.
  const done = copyInEvent(clipboard => give(run, clipboard));
  if (!done) toast(`The text of ${pageCountText(pageCount)} has been read. Now copy it again.`);
}

const stillReading = (pageCount: number) =>
  `The text of ${pageCountText(pageCount)} is still being read, and will then be copied.`;

/** The clipboard takes only what is there at once. The rest follows when it has been read, unless something else is copied first. */
export function copyWholeText(docId: string, clipboard: DataTransfer): void {
  const run = readingOf(docId);
  if (!run) return;
  if (run.ended) return give(run, clipboard);
  run.copyDue = true;
  const takesClipboard = () => (run.copyDue = false);
  for (const type of ['copy', 'cut']) window.addEventListener(type, takesClipboard, { once: true, capture: true });
  toast(stillReading(run.pageCount));
}

function give({ pages, pageCount, pagesFailed }: Reading, clipboard: DataTransfer): void {
  const text = pages.join('\n');
  if (text.trim()) clipboard.setData('text/plain', text);
  toast(resultText(Boolean(text.trim()), pageCount, pagesFailed));
}

function resultText(hasText: boolean, pageCount: number, pagesFailed: number): string {
  if (!hasText)
    return pagesFailed ? 'Nothing was copied: the text could not be read.' : 'Nothing was copied: there is no text here.';
  if (pagesFailed) return `The text was copied without that of ${pageCountText(pagesFailed)}, which could not be read.`;
  return `The text of ${pageCountText(pageCount)} was copied.`;
}
