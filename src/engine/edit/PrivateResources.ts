// Resources that belong to one page or form alone, so that names can be added without touching what others share.
import type { PDFDocument, PDFObject } from 'mupdf';
import { copyEntries } from '../base/dictionaries';
import { get, isPresent } from '../base/pdfObjects';
import { serializeName } from '../content/syntax/operands';

const GROUPS = ['Font', 'XObject', 'ExtGState', 'ColorSpace', 'Pattern', 'Shading', 'Properties'] as const;

/** By the prefix of a new name, the group that it goes into. */
const GROUP_OF_PREFIX = {
  PellixForm: 'XObject',
  PellixInline: 'XObject',
  PellixImage: 'XObject',
  PellixAlpha: 'ExtGState',
  PellixFont: 'Font',
  PellixLayer: 'Properties',
  PellixSpan: 'Properties',
} as const;
type Prefix = keyof typeof GROUP_OF_PREFIX;

export class PrivateResources {
  readonly dictionary: PDFObject;
  /** Thousands of names may be added in a row, so the search for a free one goes on where it ended. */
  private readonly lastNumbers = new Map<Prefix, number>();

  /** Gives the owner a copy of the resources in force. The fonts and pictures themselves stay shared. */
  constructor(
    private readonly doc: PDFDocument,
    owner: PDFObject,
    inForce: PDFObject,
  ) {
    this.dictionary = copyEntries(doc, inForce);
    for (const group of GROUPS) {
      const list = get(inForce, group);
      if (list.isIndirect()) this.dictionary.put(group, copyEntries(doc, list));
    }
    owner.put('Resources', this.dictionary);
  }

  /** Answers the new name: the prefix and the smallest free number. */
  add(prefix: Prefix, object: PDFObject): string {
    const group = GROUP_OF_PREFIX[prefix];
    if (!get(this.dictionary, group).isDictionary()) this.dictionary.put(group, this.doc.newDictionary());
    const list = get(this.dictionary, group);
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
