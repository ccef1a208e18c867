// Joins copied widgets to the target's form. A field comes along as far as they need it, under a name that no other has.
import type { PDFObject } from 'mupdf';
import type { RenamedField } from '../../../shared/operations/pages';
import { arrayAt, dictionaryAt } from '../../base/dictionaries';
import { catalogOf, elements, entries, isPresent, s, textOf } from '../../base/pdfObjects';
import { MOST_FIELD_LEVELS, type ObjectCopier } from './ObjectCopier';

const FIELD_SKIP = ['Kids', 'Parent', 'P', 'A', 'AA', 'StructParent'];
const FORM_DEFAULTS = ['DA', 'Q'];

export class FieldCopier {
  readonly renamed: RenamedField[] = [];
  private readonly copies = new Map<number, PDFObject>();
  private topNames?: Set<string>;
  private hasWidgets = false;

  constructor(private readonly objects: ObjectCopier) {}

  linkWidget(original: PDFObject, copy: PDFObject): void {
    this.hasWidgets = true;
    const isField = isPresent(original.get('T')) || isPresent(original.get('FT'));
    if (!this.linkToParent(original, copy, 0) && isField) this.addTopLevel(copy);
  }

  /** What the fields inherit from their form. Where the target has its own, that wins. */
  mergeFormDefaults(): void {
    const from = catalogOf(this.objects.source.pdf).get('AcroForm');
    if (!this.hasWidgets || !from.isDictionary()) return;
    const form = this.acroForm();
    for (const [category, list] of entries(from.get('DR'))) {
      const resources = dictionaryAt(form, 'DR');
      if (!list.isDictionary()) this.putIfMissing(resources, category, list);
      for (const [name, resource] of entries(list)) this.putIfMissing(dictionaryAt(resources, category), name, resource);
    }
    for (const key of FORM_DEFAULTS) this.putIfMissing(form, key, from.get(key));
    if (from.get('NeedAppearances').asBoolean()) form.put('NeedAppearances', true);
  }

  /** False when the original has no parent. */
  private linkToParent(original: PDFObject, copy: PDFObject, depth: number): boolean {
    const parent = this.objects.source.parentField(original);
    if (depth > MOST_FIELD_LEVELS || !parent.isIndirect() || !parent.isDictionary()) return false;
    const parentCopy = this.copies.get(parent.asIndirect()) ?? this.copyField(parent, depth);
    copy.put('Parent', parentCopy);
    arrayAt(parentCopy, 'Kids').push(copy);
    return true;
  }

  private copyField(field: PDFObject, depth: number): PDFObject {
    const copy = this.objects.target.addObject(this.objects.without(field, FIELD_SKIP));
    this.objects.copyActions(field, copy);
    this.copies.set(field.asIndirect(), copy);
    if (!this.linkToParent(field, copy, depth + 1)) this.addTopLevel(copy);
    return copy;
  }

  private addTopLevel(field: PDFObject): void {
    const fields = arrayAt(this.acroForm(), 'Fields');
    const taken = (this.topNames ??= new Set(elements(fields).map(other => s(other.get('T')))));
    const name = textOf(field.get('T'));
    let freeName = name;
    for (let number = 2; name && taken.has(freeName); number++) freeName = `${name}_${number}`;
    if (freeName !== name) {
      field.put('T', this.objects.target.newString(freeName));
      this.renamed.push([name, freeName]);
    }
    taken.add(freeName);
    fields.push(field);
    this.keepInheritedLook(field);
  }

  /** The field would take the font and the alignment of its new form, where that has others. */
  private keepInheritedLook(field: PDFObject): void {
    const from = catalogOf(this.objects.source.pdf).get('AcroForm');
    for (const key of FORM_DEFAULTS) {
      const had = from.get(key).resolve();
      const gets = this.acroForm().get(key).resolve();
      if (isPresent(gets) && gets.toString() !== had.toString()) this.putIfMissing(field, key, had);
    }
  }

  private acroForm(): PDFObject {
    const { target } = this.objects;
    const form = catalogOf(target).get('AcroForm');
    return form.isDictionary() ? form : catalogOf(target).put('AcroForm', target.addObject({ Fields: [] }));
  }

  private putIfMissing(dictionary: PDFObject, key: string, value: PDFObject): void {
    if (isPresent(value) && !isPresent(dictionary.get(key))) dictionary.put(key, this.objects.value(value));
  }
}
