// Takes out of the structure tree what it repeats of deleted pages: the texts that stand in for their content.
import type { PDFDocument, PDFObject } from 'mupdf';
import { deleteEntries } from '../../base/dictionaries';
import { catalogOf, elements, firstVisits } from '../../base/pdfObjects';

const MOST_LEVELS = 256;
/** /Stm and /StmOwn lead to the forms that hold the tagged content, and /AF to a formula's source. */
const TELLING_KEYS = ['Alt', 'ActualText', 'E', 'T', 'Stm', 'StmOwn', 'AF'];

/** Where the content below a tag lies. */
interface Whereabouts {
  onDeleted: boolean;
  onKept: boolean;
}

/** `deleted` are the object numbers of the pages. A tag that goes on on a page that stays is left alone. */
export function silenceTags(pdf: PDFDocument, deleted: ReadonlySet<number>): void {
  const isFirstVisit = firstVisits();
  const on = (page: number): Whereabouts => ({ onDeleted: deleted.has(page), onKept: page !== 0 && !deleted.has(page) });

  function visit(node: PDFObject, pageAbove: number, depth: number): Whereabouts {
    if (!node.isDictionary() || depth > MOST_LEVELS || !isFirstVisit(node)) return on(pageAbove);
    const page = node.get('Pg').asIndirect() || pageAbove;
    const below = kidsOf(node).map(kid => visit(kid, page, depth + 1));
    const { onDeleted, onKept } = below.length ? joined(below) : on(page);
    if (onDeleted && !onKept) deleteEntries(node, key => TELLING_KEYS.includes(key));
    return { onDeleted, onKept };
  }

  visit(catalogOf(pdf).get('StructTreeRoot'), 0, 0);
}

function kidsOf(node: PDFObject): PDFObject[] {
  const kids = node.get('K');
  if (kids.isArray()) return elements(kids);
  return kids.isNull() ? [] : [kids];
}

function joined(all: Whereabouts[]): Whereabouts {
  return { onDeleted: all.some(({ onDeleted }) => onDeleted), onKept: all.some(({ onKept }) => onKept) };
}
