// The resources that a copy of a page needs. Pages often share one dictionary, which lists what all of them draw.
import type { PDFDocument, PDFObject } from 'mupdf';
import { copyEntries, entryCount } from '../../base/dictionaries';
import { elements, get, nameOf } from '../../base/pdfObjects';
import { prunedCopy, Usage } from '../../content/changing/pruneResources';
import { CATEGORIES, drawingsOnPage, noNames, type UsedNames } from '../../content/drawings';

/** They are drawn anew when their text changes, with fonts that no content names yet. */
const TYPED_INTO = ['Widget', 'FreeText'];

/** A page that lists one font at most and nothing else need not be read to know what it needs. */
function isPlain(page: PDFObject): boolean {
  const resources = page.getInheritable('Resources');
  const listsFew = (category: string) => entryCount(get(resources, category)) <= (category === 'Font' ? 1 : 0);
  return CATEGORIES.every(listsFew) && page.get('Annots').length === 0;
}

/** Never changes the document, and reads each page and form once. */
export class DrawnResources {
  /** By object number, the dictionaries of the forms and patterns on the pages asked for so far, with pruned resources. */
  readonly standIns = new Map<number, PDFObject>();
  private readonly byPage = new Map<number, PDFObject>();
  private readonly usage = new Usage();

  constructor(private readonly pdf: PDFDocument) {}

  of(page: PDFObject): PDFObject {
    const resources = this.byPage.get(page.asIndirect()) ?? this.read(page);
    this.byPage.set(page.asIndirect(), resources);
    return resources;
  }

  private read(page: PDFObject): PDFObject {
    const { pdf, usage } = this;
    const resources = page.getInheritable('Resources');
    if (isPlain(page)) return resources;
    const keepsFonts = elements(page.get('Annots')).some(annotation => TYPED_INTO.includes(nameOf(annotation.get('Subtype'))));
    const categories = CATEGORIES.filter(category => category !== 'Font' || !keepsFonts);

    const readBefore = usage.drawings.length;
    const onPage = drawingsOnPage(page).map(drawing => ({ ...drawing, used: usage.read(drawing) }));
    for (const [{ holder }, used] of usage.drawings.slice(readBefore + 1)) {
      const pruned = holder.isIndirect() && prunedCopy(pdf, get(holder, 'Resources'), used, categories);
      if (!pruned) continue;
      const standIn = copyEntries(pdf, holder, key => key !== 'Resources');
      standIn.put('Resources', pruned);
      this.standIns.set(holder.asIndirect(), standIn);
    }
    const borrowing = onPage.filter(drawing => drawing.resources.pointer === resources.pointer);
    return prunedCopy(pdf, resources, union(borrowing.map(({ used }) => used)), categories) ?? resources;
  }
}

function union(all: UsedNames[]): UsedNames {
  const names = noNames();
  for (const used of all) for (const category of CATEGORIES) for (const name of used[category]) names[category].add(name);
  return names;
}
