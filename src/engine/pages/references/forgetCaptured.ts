// Pages captured from the web are listed once more, with their addresses and the pictures that were fetched for them.
import type { PDFDocument, PDFObject } from 'mupdf';
import { deleteFromArray, emptyDictionary } from '../../base/dictionaries';
import { catalogOf, elements } from '../../base/pdfObjects';
import { filterNameTree, treePairs } from '../../base/trees';

const LISTS = ['IDS', 'URLS'];

/** `gone` are the numbers of pages and pictures. A record that is left with nothing goes, too. */
export function forgetCaptured(pdf: PDFDocument, gone: ReadonlySet<number>): void {
  const trees = LISTS.map(key => catalogOf(pdf).get('Names', key));
  const records = new Map(
    trees.flatMap(tree =>
      treePairs(tree, 'Names').flatMap(([, value]) => recordsIn(value).map(each => [each.asIndirect(), each] as const)),
    ),
  );
  const emptied = new Set<number>();
  for (const [number, record] of records) {
    const made = record.get('O');
    const isGone = (object: PDFObject) => gone.has(object.asIndirect());
    if (!(made.isArray() ? elements(made) : [made]).some(isGone)) continue;
    if (made.isArray()) deleteFromArray(made, isGone);
    if (made.isArray() && made.length > 0) continue;
    emptied.add(number);
    emptyDictionary(record);
  }
  if (!emptied.size) return;
  for (const tree of trees) filterNameTree(tree, ([, value]) => !recordsIn(value).every(each => emptied.has(each.asIndirect())));
}

/** An address may have been fetched more than once. */
const recordsIn = (value: PDFObject) => (value.isArray() ? elements(value) : [value]).filter(each => each.isIndirect());
