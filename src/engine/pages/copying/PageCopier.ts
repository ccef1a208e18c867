// Copies pages with all that belongs to them, and nothing of the pages that stay behind.
import type { PDFDocument, PDFObject } from 'mupdf';
import type { RenamedField } from '../../../shared/operations/pages';
import { copyEntries } from '../../base/dictionaries';
import { elements, isPresent, nameOf } from '../../base/pdfObjects';
import { TEXT_BOXES_KEY } from '../../content/changing/ownMarks';
import { mediaBox } from '../geometry/pageBoxes';
import { carryLayers, rejoinLayers } from './carryLayers';
import { FieldCopier, type FieldOptions } from './FieldCopier';
import { ObjectCopier } from './ObjectCopier';
import type { SourceDocument } from './SourceDocument';

/** The page's own entries that are copied as they are. Its actions, beads and place among the tags are not. */
// prettier-ignore
const PAGE_KEYS = [
  'BleedBox', 'TrimBox', 'ArtBox', 'BoxColorInfo', 'Group', 'Thumb', 'Dur', 'Trans', 'UserUnit', 'Tabs', 'VP', 'Metadata', 'PZ',
  TEXT_BOXES_KEY,
];
/** Those that matter are set again, so that they lead to copies. */
const ANNOT_SKIP = ['P', 'Parent', 'Popup', 'IRT', 'StructParent', 'Dest', 'A', 'AA', 'Kids', 'AP'];

/** Serves one run of pages. Source and target may be the same document. */
export class PageCopier {
  readonly objects: ObjectCopier;
  /** The copies, once they are made. */
  pages: PDFObject[] = [];
  /** How many annotations were left out because they led to pages that were not copied. */
  droppedLinks = 0;
  private readonly fields: FieldCopier;
  /** By the object number of the original. */
  private readonly annotations = new Map<number, PDFObject>();

  constructor(
    private readonly target: PDFDocument,
    private readonly source: SourceDocument,
    private readonly options: FieldOptions = {},
  ) {
    this.objects = new ObjectCopier(target, source);
    this.fields = new FieldCopier(this.objects, options);
  }

  get hasWidgets(): boolean {
    return this.fields.hasWidgets;
  }

  get widgets(): PDFObject[] {
    return [...this.fields.widgets.values()].flat();
  }

  get renamedFields(): RenamedField[] {
    return this.fields.renamed;
  }

  /** In the order given, repeats included. The caller puts the copies into the target's tree of pages. */
  copyPages(indices: number[]): PDFObject[] {
    const { objects, source, target } = this;
    const originals = indices.map(index => source.pages[index]);
    if (!originals.every(page => page !== undefined)) throw new Error('A copied page is outside the source document.');

    // All first, so that links between them find each other. Of a page that is copied twice they find the first copy.
    this.pages = originals.map(original => {
      const page = target.createObject();
      if (!objects.numbers.has(original.asIndirect())) objects.numbers.set(original.asIndirect(), page.asIndirect());
      return page;
    });
    if (this.options.isCut && !objects.same) rejoinLayers(source.pdf, target, objects.numbers);
    // Before anything is copied, since it tells what to leave out of forms that several pages draw.
    const resources = originals.map(original => this.resourcesOf(original));
    const rounds = new Map<PDFObject, number>();
    originals.forEach((original, position) => {
      const page = this.pages[position]!;
      objects.round = rounds.get(original) ?? 0;
      rounds.set(original, objects.round + 1);
      page.writeObject(this.pageDictionary(original, resources[position]!));
      this.copyAnnotations(original, page);
    });
    this.fields.finish();
    if (!objects.same) carryLayers(source.pdf, target, objects.numbers);
    return this.pages;
  }

  /** A duplicate gets a dictionary of its own, with the same fonts and pictures. */
  private resourcesOf(page: PDFObject): PDFObject {
    return this.objects.same ? page.getInheritable('Resources').resolve() : this.source.resources.of(page);
  }

  private pageDictionary(original: PDFObject, resources: PDFObject): PDFObject {
    const { objects } = this;
    const isKept = (key: string) => PAGE_KEYS.includes(key) || (key === 'AF' && objects.same); // between documents: carryFiles
    const page = objects.value(copyEntries(this.source.pdf, original, isKept));
    page.put('Type', 'Page');
    page.put('Resources', resources.isDictionary() ? objects.value(resources) : {});
    for (const key of ['MediaBox', 'CropBox', 'Rotate']) {
      const value = original.getInheritable(key);
      if (isPresent(value)) page.put(key, objects.value(value.resolve()));
    }
    if (page.get('MediaBox').isNull()) page.put('MediaBox', mediaBox(original));
    const contents = original.get('Contents');
    if (isPresent(contents)) page.put('Contents', objects.ownStreams(contents.isArray() ? contents.resolve() : contents));
    return page;
  }

  private copyAnnotations(originalPage: PDFObject, page: PDFObject): void {
    const copied = elements(originalPage.get('Annots')).flatMap(original => {
      const copy = original.isDictionary() && this.copyAnnotation(original, page);
      return copy ? [{ original, copy }] : [];
    });
    // Only now, since a popup or a reply may stand before the annotation that it belongs to.
    const kept = copied.filter(({ original, copy }) => this.linkAnnotation(original, copy));
    if (kept.length > 0)
      page.put(
        'Annots',
        kept.map(({ copy }) => copy),
      );
  }

  /** None for one that is of no use without the page that it leads to. */
  private copyAnnotation(original: PDFObject, page: PDFObject): PDFObject | undefined {
    const { objects } = this;
    const dictionary = objects.without(original, ANNOT_SKIP);
    const destination = objects.mapDest(original.get('Dest'));
    if (destination && !destination.isNull()) dictionary.put('Dest', destination);
    objects.copyActions(original, dictionary);

    const hasLost = (key: string) => isPresent(original.get(key)) && dictionary.get(key).isNull();
    if (hasLost('Dest') || (hasLost('A') && nameOf(original.get('Subtype')) === 'Link')) {
      this.droppedLinks++;
      return undefined;
    }
    if (isPresent(original.get('AP'))) dictionary.put('AP', objects.ownStreams(original.get('AP').resolve()));
    dictionary.put('P', page);
    const copy = this.target.addObject(dictionary);
    if (original.isIndirect()) this.annotations.set(original.asIndirect(), copy);
    return copy;
  }

  /** False for a popup whose annotation was not copied. */
  private linkAnnotation(original: PDFObject, copy: PDFObject): boolean {
    const subtype = nameOf(original.get('Subtype'));
    for (const key of subtype === 'Popup' ? ['Parent'] : ['Popup', 'IRT']) {
      const related = this.annotations.get(original.get(key).asIndirect());
      if (related) copy.put(key, related);
    }
    if (subtype === 'Widget') this.fields.linkWidget(original, copy);
    return subtype !== 'Popup' || !copy.get('Parent').isNull();
  }
}
