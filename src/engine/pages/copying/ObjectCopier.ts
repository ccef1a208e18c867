// Copies what pages hold, from one document into another or within one: values, streams, destinations and actions.
import type { PDFDocument, PDFObject } from 'mupdf';
import { copier, type Copier } from '../../../mupdf/objects/copier';
import { destroyAfter } from '../../../mupdf/destroyAfter';
import { copyEntries } from '../../base/dictionaries';
import { elements, entries, nameOf, textOf } from '../../base/pdfObjects';
import { namesFields } from './fieldActions';
import type { SourceDocument } from './SourceDocument';

/** They lead to no page of the document. GoTo is mapped, and every other action dropped. */
// prettier-ignore
const SAFE_ACTIONS = [
  'URI', 'Launch', 'Named', 'GoToR', 'GoToE', 'JavaScript', 'SubmitForm', 'ResetForm', 'ImportData', 'SetOCGState',
];
const LONGEST_ACTION_CHAIN = 8;

export class ObjectCopier {
  /** Within one document, objects are shared instead of copied, and everything leads where it led. */
  readonly same: boolean;
  /** The copied actions that speak of fields by name, which may have another now. */
  readonly fieldActions: { action: PDFObject; round: number }[] = [];
  /** How many copies of the page in hand have been made before. */
  round = 0;
  private readonly copier: Copier;

  constructor(
    readonly target: PDFDocument,
    readonly source: SourceDocument,
  ) {
    const { pdf, leftOut, resources } = source;
    this.same = target === pdf;
    this.copier = copier(pdf, target, { leftOut, standIns: resources.standIns, tolerant: true });
  }

  /** By the number of each source object that has been copied, that of its copy. */
  get numbers(): Map<number, number> {
    return this.copier.numbers;
  }

  value(value: PDFObject): PDFObject {
    return this.copier.copy(value);
  }

  /** A new dictionary with the other entries. */
  without(dictionary: PDFObject, skipped: string[]): PDFObject {
    return this.value(copyEntries(this.source.pdf, dictionary, key => !skipped.includes(key)));
  }

  /** As `value`, but streams, also those in arrays and dictionaries, are never shared: the copy can be edited on its own. */
  ownStreams(value: PDFObject, depth = 0): PDFObject {
    const { target } = this;
    if (!this.same || depth > 2) return this.value(value);
    if (value.isStream())
      return destroyAfter(value.readRawStream(), data => target.addRawStream(data, this.without(value, ['Length'])));
    if (!value.isArray() && !value.isDictionary()) return this.value(value);
    const copy = value.isArray() ? target.newArray() : target.newDictionary();
    value.forEach((inner, key) =>
      typeof key === 'number' ? copy.push(this.ownStreams(inner, depth + 1)) : copy.put(key, this.ownStreams(inner, depth + 1)),
    );
    return copy;
  }

  /** The destination as an array that leads to the page's copy; none when that page was not copied. */
  mapDest(destination: PDFObject): PDFObject | undefined {
    if (this.same) return this.value(destination);
    const { destinations, leftOut } = this.source;
    const page = destinations.pageNumberOf(destination);
    const copiedPage = leftOut.has(page) && this.numbers.get(page);
    if (!copiedPage) return undefined;
    const mapped = this.value(destinations.arrayOf(destination)!.resolve());
    mapped.put(0, this.target.newIndirect(copiedPage));
    return mapped;
  }

  /** Gives `copy` those actions of an annotation or a field that still lead somewhere. */
  copyActions(original: PDFObject, copy: PDFObject): void {
    const action = this.copyAction(original.get('A'));
    if (action) copy.put('A', action);
    if (!original.get('AA').isDictionary()) return;
    const triggers = copy.put('AA', {});
    for (const [trigger, originalAction] of entries(original.get('AA'))) {
      const mapped = this.copyAction(originalAction);
      if (mapped) triggers.put(trigger, mapped);
    }
  }

  private copyAction(action: PDFObject, depth = 0): PDFObject | undefined {
    if (depth > LONGEST_ACTION_CHAIN || !action.isDictionary()) return undefined;
    const copy = this.copyOneAction(action);
    if (!copy) return undefined;
    if (namesFields(copy)) this.fieldActions.push({ action: copy, round: this.round });
    const next = action.get('Next');
    const following = (next.isArray() ? elements(next) : [next]).flatMap(later => this.copyAction(later, depth + 1) ?? []);
    if (following.length > 0) copy.put('Next', next.isArray() ? following : following[0]);
    return copy;
  }

  private copyOneAction(action: PDFObject): PDFObject | undefined {
    const type = nameOf(action.get('S'));
    if (type === 'GoTo' && !this.same) {
      const destination = this.mapDest(action.get('D'));
      return destination && this.target._toPDFObject({ S: 'GoTo', D: destination });
    }
    if (!this.same && !SAFE_ACTIONS.includes(type)) return undefined;
    const copy = this.without(action, ['Next', 'Fields']);
    const fields = action.get('Fields');
    // By name, since a reference would bring the field along from whatever page it is on.
    const names = elements(fields).map(field => textOf(field) || this.source.fieldName(field));
    if (fields.isArray())
      copy.put(
        'Fields',
        names.filter(Boolean).map(name => this.target.newString(name)),
      );
    return copy;
  }
}
