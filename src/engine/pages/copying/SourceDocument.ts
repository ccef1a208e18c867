// A document whose pages are copied. What every copy needs of it is read once, however many files are made from it.
import type { PDFDocument, PDFObject } from 'mupdf';
import { readObjects } from '../../../mupdf/objects/readObjects';
import type { LabelRange } from '../../../shared/pages/labels';
import { ownedFiles, type OwnedFile } from '../../attachments/fileOwners';
import { catalogOf, elements, get, pageRefs, textOf } from '../../base/pdfObjects';
import { fieldNodes } from '../../forms/fieldTree';
import { proveAllCodes } from '../../letters/provenCodes';
import { walkOutline, type Chain } from '../../outline/walkOutline';
import { readLabelRanges } from '../labels/labelTree';
import { Destinations, itemDest } from '../references/Destinations';
import { DrawnResources } from './DrawnResources';

/** The catalog's entries that speak of the whole document. */
const WHOLE_DOCUMENT = ['Pages', 'AcroForm', 'Outlines', 'Names', 'Dests', 'StructTreeRoot', 'Threads'];

export const MOST_FIELD_LEVELS = 32;

export interface SourceBookmark {
  object: PDFObject;
  title: string;
  open: boolean;
  /** The object number of the page that it leads to; 0 for none. */
  page: number;
  children: SourceBookmark[];
}

/** Good until the document changes. */
export class SourceDocument {
  readonly pages: PDFObject[];
  readonly destinations: Destinations;
  readonly labelRanges: LabelRange[] | null;
  readonly resources: DrawnResources;
  /** The objects that no copy may follow a reference to: a signature names the catalog, which leads to every page. */
  readonly leftOut: ReadonlySet<number>;
  private readBookmarks?: SourceBookmark[];
  private readFiles?: OwnedFile[];
  private fieldsByKid?: Map<number, PDFObject>;

  constructor(readonly pdf: PDFDocument) {
    readObjects(pdf); // so that no repair happens in the middle of a copy
    proveAllCodes(pdf);
    this.pages = pageRefs(pdf);
    this.destinations = new Destinations(pdf, this.pages);
    this.labelRanges = readLabelRanges(pdf);
    this.resources = new DrawnResources(pdf);
    this.leftOut = withParents([catalogOf(pdf), ...WHOLE_DOCUMENT.map(key => catalogOf(pdf).get(key)), ...this.pages]);
  }

  get bookmarks(): SourceBookmark[] {
    return (this.readBookmarks ??= this.bookmarksOf(walkOutline(this.pdf)));
  }

  get files(): OwnedFile[] {
    return (this.readFiles ??= ownedFiles(this.pdf, this.pages));
  }

  /** The field above a widget or a field; the null object for none. Some files say so only in the field's /Kids. */
  parentField(node: PDFObject): PDFObject {
    const parent = node.get('Parent');
    if (parent.isDictionary()) return parent;
    return (this.fieldsByKid ??= fieldsByKid(this.pdf)).get(node.asIndirect()) ?? parent;
  }

  get fieldNames(): string[] {
    return fieldNodes(this.pdf)
      .map(node => this.fieldName(node))
      .filter(Boolean);
  }

  /** The full name of a field or a widget. */
  fieldName(node: PDFObject): string {
    const names: string[] = [];
    for (let level = node; level.isDictionary() && names.length < MOST_FIELD_LEVELS; level = this.parentField(level)) {
      names.unshift(this.repeatsGroupName(level) ? '' : textOf(level.get('T')));
    }
    return names.filter(Boolean).join('.');
  }

  /** Some radio buttons stand for themselves, under the name of the group that lists them. In the group they need none. */
  repeatsGroupName(widget: PDFObject): boolean {
    const name = textOf(widget.get('T'));
    return name !== '' && !widget.get('Parent').isDictionary() && name === textOf(get(this.parentField(widget), 'T'));
  }

  private bookmarksOf(chain: Chain): SourceBookmark[] {
    return chain.items.map(({ object, title, open, children }) => {
      return {
        object,
        title,
        open,
        page: this.destinations.pageNumberOf(itemDest(object)),
        children: this.bookmarksOf(children),
      };
    });
  }
}

function fieldsByKid(pdf: PDFDocument): Map<number, PDFObject> {
  const parents = new Map<number, PDFObject>();
  const fields = elements(catalogOf(pdf).get('AcroForm', 'Fields'));
  for (const field of fields) {
    for (const kid of elements(field.get('Kids')).filter(kid => kid.isIndirect() && !parents.has(kid.asIndirect()))) {
      parents.set(kid.asIndirect(), field);
      fields.push(kid);
    }
  }
  return parents;
}

/** With the nodes of the page tree above them. Some pages name as their parent what is none, such as their own resources. */
function withParents(objects: PDFObject[]): Set<number> {
  const numbers = new Set<number>();
  for (const first of objects) {
    let object = first;
    do {
      if (object.isIndirect()) numbers.add(object.asIndirect());
      object = object.get('Parent');
    } while (object.isIndirect() && !numbers.has(object.asIndirect()) && object.get('Kids').isArray());
  }
  return numbers;
}
