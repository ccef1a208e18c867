// Resources that belong to one page or form alone, so that names can be added without touching what others share.
import type { PDFDocument, PDFObject } from 'mupdf';
import { copyEntries, ownList } from '../base/dictionaries';
import { isPresent } from '../base/pdfObjects';
import { serializeName } from '../content/syntax/operands';

/** By the prefix of a new name, the group that it goes into. */
const GROUP_OF_PREFIX = {
  PellixForm: 'XObject',
  PellixInline: 'XObject',
  PellixImage: 'XObject',
  PellixAlpha: 'ExtGState',
  PellixFont: 'Font',
  PellixPattern: 'Pattern',
  PellixLayer: 'Properties',
  PellixSpan: 'Properties',
} as const;
type Prefix = keyof typeof GROUP_OF_PREFIX;

export class PrivateResources {
  private readonly dictionary: PDFObject;
  /** Thousands of names may be added in a row, so the search for a free one goes on where it ended. */
  private readonly lastNumbers = new Map<Prefix, number>();

  /** Gives the owner a copy of the resources in force. The fonts and pictures themselves stay shared. */
  constructor(
    private readonly doc: PDFDocument,
    owner: PDFObject,
    inForce: PDFObject,
  ) {
    this.dictionary = owner.put('Resources', copyEntries(doc, inForce));
  }

  /** Names may be added to it and taken from it. */
  list(group: string): PDFObject {
    return ownList(this.doc, this.dictionary, group);
  }

  /** Answers the new name: the prefix and the smallest free number. */
  add(prefix: Prefix, object: PDFObject): string {
    const list = this.list(GROUP_OF_PREFIX[prefix]);
    let count = (this.lastNumbers.get(prefix) ?? 0) + 1;
    while (isPresent(list.get(`${prefix}${count}`))) count++;
    this.lastNumbers.set(prefix, count);
    list.put(`${prefix}${count}`, object);
    return `${prefix}${count}`;
  }

  /** The content, marked as belonging to the layer. */
  inLayer(layer: PDFObject, content: string): string {
    return `\n/OC ${serializeName(this.add('PellixLayer', layer))} BDC\n${content}EMC\n`;
  }
}

export function pageResources(doc: PDFDocument, pageIndex: number): PrivateResources {
  const page = doc.findPage(pageIndex);
  return new PrivateResources(doc, page, page.getInheritable('Resources'));
}
