// Holds a saved file against its original in readers that are not MuPDF, which forgives its own mistakes.
import { deepStrictEqual } from 'node:assert';
import type { PDFDocumentProxy } from '../../support/secondReader';
import { Unjudged, type FileTrial } from '../frame/FileTrial';
import { assertSamePixels } from '../frame/Picture';

const PAGES_DRAWN = 3;
const LONGEST_SIDE = 600;
/** In pixels. Numbers are rounded in their eighth digit, which may move a letter by a quarter of one. */
const MOVED_LETTER = 8;

interface Bookmark {
  items: Bookmark[];
}
const countBookmarks = (list: Bookmark[]): number => list.reduce((sum, { items }) => sum + 1 + countBookmarks(items), 0);

export async function compareInOtherReaders(trial: FileTrial): Promise<void> {
  const { original, info } = trial;
  // Every reader repairs a damaged file in its own way.
  if (info.repaired) throw new Unjudged('The original is damaged, so it is no measure.');
  const before = await original.ask(inventory).catch(() => Promise.reject(new Unjudged('pdf.js cannot read the original.')));
  const saved = await trial.unchanged();
  deepStrictEqual(await saved.ask(inventory), before);
  deepStrictEqual(await saved.attachments(), await original.attachments(), 'The attachments differ.');
  for (let index = 0; index < Math.min(PAGES_DRAWN, info.pageCount); index++) {
    const picture = await original.picture(index, LONGEST_SIDE).catch(() => undefined);
    const complaint = `Page ${index + 1} looks different`;
    if (picture) assertSamePixels(picture, await saved.picture(index, LONGEST_SIDE), complaint, undefined, MOVED_LETTER);
  }
}

async function inventory(document: PDFDocumentProxy) {
  let annotations = 0;
  for (let page = 1; page <= document.numPages; page++)
    annotations += (await (await document.getPage(page)).getAnnotations()).length;
  return {
    bookmarks: countBookmarks((await document.getOutline()) ?? []),
    fields: Object.keys((await document.getFieldObjects()) ?? {}).length,
    annotations,
  };
}
