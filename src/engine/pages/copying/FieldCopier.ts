// Joins copied widgets to the target's form. A field comes along as far as they need it, under a name that no other has.
import type { PDFObject } from 'mupdf';
import type { RenamedField } from '../../../shared/operations/pages';
import { fontIn } from '../../annots/textLook';
import { arrayAt, dictionaryAt } from '../../base/dictionaries';
import { catalogOf, elements, entries, get, isPresent, nameOf, s, textOf } from '../../base/pdfObjects';
import { fieldNodes, fullName } from '../../forms/fieldTree';
import { retargetAction } from './fieldActions';
import type { ObjectCopier } from './ObjectCopier';
import { MOST_FIELD_LEVELS } from './SourceDocument';

const FIELD_SKIP = ['Kids', 'Parent', 'P', 'A', 'AA', 'StructParent'];
const FORM_DEFAULTS = ['DA', 'Q'];

export interface FieldOptions {
  /** The names of top-level fields that are about to go. */
  freeNames?: ReadonlySet<string>;
  /** The pages leave their document for the clipboard, or come back: their fields go on as those of its form. */
  isCut?: boolean;
}

/** A page that is copied twice gets two sets of fields, and each set speaks of its own. */
class Round {
  /** The copies of the fields above the widgets, by the object number of the original. */
  readonly parents = new Map<number, PDFObject>();
  /** By the full name of a field or a group in the source, that of its copy. */
  readonly names = new Map<string, string>();
  /** The full names of the copied fields. */
  readonly fields = new Set<string>();

  /** Also for the groups that the field is in: "a.b" under "a" is "a_2.b" under "a_2". */
  noteName(before: string, now: string): void {
    this.fields.add(now);
    const [old, current] = [before.split('.'), now.split('.')];
    for (let levels = Math.min(old.length, current.length); levels > 0; levels--) {
      const group = old.slice(0, levels).join('.');
      if (!this.names.has(group)) this.names.set(group, current.slice(0, levels).join('.'));
    }
  }
}

export class FieldCopier {
  readonly renamed: RenamedField[] = [];
  private readonly rounds: Round[] = [];
  /** The copies, by the object number of the original. */
  readonly widgets = new Map<number, PDFObject[]>();
  /** The names that no further top-level field of the target may have. */
  private takenNames?: Set<string>;
  /** By full name, the fields of the target that have kids. */
  private withKids?: Map<string, PDFObject>;

  constructor(
    private readonly objects: ObjectCopier,
    private readonly options: FieldOptions,
  ) {}

  linkWidget(original: PDFObject, copy: PDFObject): void {
    const { source } = this.objects;
    const isField = isPresent(original.get('T')) || isPresent(original.get('FT'));
    if (source.repeatsGroupName(original)) copy.delete('T');
    if (!this.linkToParent(original, copy, 0) && isField) this.addTopLevel(copy);
    this.round.noteName(source.fieldName(original), fullName(copy));
    this.widgets.set(original.asIndirect(), [...(this.widgets.get(original.asIndirect()) ?? []), copy]);
  }

  get hasWidgets(): boolean {
    return this.widgets.size > 0;
  }

  private get round(): Round {
    return (this.rounds[this.objects.round] ??= new Round());
  }

  /** Once all widgets have come: what speaks of fields now speaks of the copies. */
  finish(): void {
    if (!this.hasWidgets) return;
    this.carryOrder();
    if (!this.objects.same) {
      this.joinFonts();
      this.mergeFormDefaults();
    }
    if (!this.options.isCut) this.retargetActions();
  }

  private retargetActions(): void {
    const { same, target, fieldActions } = this.objects;
    const firstNames = this.rounds[0]!.names; // also of the fields on pages that were copied only once
    const left = this.namesLeftBehind(firstNames);
    const leftBehind = new Set(left.values());
    let present: Set<string> | undefined;
    const hasField = (name: string) => (present ??= new Set(fieldNodes(target).map(fullName))).has(name);
    const renamings = this.rounds.map(({ names, fields }) => ({
      names: new Map([...firstNames, ...names]),
      scriptNames: new Map([...left, ...firstNames, ...names]),
      leftBehind,
      hasField,
      all: [...fields, ...(this.options.freeNames ? leftBehind : [])],
      // A field that stayed behind can only be meant within its own form.
      keepsOthers: same || this.options.freeNames !== undefined,
    }));
    for (const { action, round } of fieldActions) if (renamings[round]) retargetAction(action, renamings[round]);
  }

  /**
   * What the fields on pages that weren't copied are called here. Should they follow, they get the same ending as those that came.
   * Where a page is replaced, the rest of its form is there already.
   */
  private namesLeftBehind(copied: ReadonlyMap<string, string>): Map<string, string> {
    if (this.objects.same) return new Map();
    const [[before, now] = ['', '']] = this.renamed;
    const ending = this.options.freeNames ? '' : now.slice(before.length);
    const names = this.objects.source.fieldNames.filter(name => !copied.has(name));
    return new Map(names.map(name => [name, name.replace(/^[^.]+/, top => copied.get(top) ?? top + ending)]));
  }

  /** Other readers work out only the calculated fields that the form lists, in this order. */
  private carryOrder(): void {
    const order = elements(catalogOf(this.objects.source.pdf).get('AcroForm', 'CO')).map(field => field.asIndirect());
    const copiesOf = (number: number) => [
      ...this.rounds.flatMap(({ parents }) => parents.get(number) ?? []),
      ...(this.widgets.get(number) ?? []),
    ];
    for (const copy of order.flatMap(copiesOf)) arrayAt(this.acroForm(), 'CO').push(copy);
  }

  /** Office programs number their fonts: "F2" is another in each form. The one that comes second gets a name of its own. */
  private joinFonts(): void {
    const { source, target } = this.objects;
    const present = this.acroForm().get('DR', 'Font');
    const names = new Map<string, string>();
    for (const [name, font] of entries(catalogOf(source.pdf).get('AcroForm', 'DR', 'Font'))) {
      const isTaken = (by: PDFObject) => isPresent(by) && nameOf(by.get('BaseFont')) !== nameOf(font.get('BaseFont'));
      let freeName = name;
      for (let number = 2; isTaken(get(present, freeName)); number++) freeName = `${name}_${number}`;
      if (freeName === name) continue;
      this.putIfMissing(present, freeName, font);
      names.set(name, freeName);
    }
    const copies = [...this.rounds.flatMap(({ parents }) => [...parents.values()]), ...[...this.widgets.values()].flat()];
    for (const copy of names.size ? copies : []) {
      const look = textOf(copy.get('DA'));
      const font = fontIn(look) ?? '';
      if (!names.has(font)) continue;
      copy.put('DA', target.newString(look.replace(`/${font}`, `/${names.get(font)}`)));
      copy.delete('DR'); // some readers look there first, where the old names stand
    }
  }

  /** What the fields inherit from their form. Where the target has its own, that wins. */
  private mergeFormDefaults(): void {
    const from = catalogOf(this.objects.source.pdf).get('AcroForm');
    if (!from.isDictionary()) return;
    const form = this.acroForm();
    for (const [category, list] of entries(from.get('DR'))) {
      const resources = dictionaryAt(form, 'DR');
      if (!list.isDictionary()) this.putIfMissing(resources, category, list);
      for (const [name, resource] of entries(list)) this.putIfMissing(dictionaryAt(resources, category), name, resource);
    }
    for (const key of FORM_DEFAULTS) this.putIfMissing(form, key, from.get(key));
  }

  /** False when the original has no parent. */
  private linkToParent(original: PDFObject, copy: PDFObject, depth: number, mayRejoin = this.options.isCut): boolean {
    const parent = this.objects.source.parentField(original);
    if (depth > MOST_FIELD_LEVELS || !parent.isIndirect() || !parent.isDictionary()) return false;
    const left = mayRejoin ? this.fieldLeftBehind(parent) : undefined;
    // The widget shows the value that the field had. Where that is another now, it gets a field of its own.
    const rejoined = left && String(left.get('V')) === String(parent.get('V')) ? left : undefined;
    const parentCopy =
      this.round.parents.get(parent.asIndirect()) ?? rejoined ?? this.copyField(parent, depth, mayRejoin && !left);
    copy.put('Parent', parentCopy);
    arrayAt(parentCopy, 'Kids').push(copy);
    return true;
  }

  /** What other pages have kept of a field while some of its widgets were cut. */
  private fieldLeftBehind(field: PDFObject): PDFObject | undefined {
    this.withKids ??= new Map(
      fieldNodes(this.objects.target).flatMap(node => (node.get('Kids').isArray() ? [[fullName(node), node]] : [])),
    );
    return this.withKids.get(this.objects.source.fieldName(field));
  }

  private copyField(field: PDFObject, depth: number, mayRejoin?: boolean): PDFObject {
    const copy = this.objects.target.addObject(this.objects.without(field, FIELD_SKIP));
    this.objects.copyActions(field, copy);
    this.round.parents.set(field.asIndirect(), copy);
    if (!this.linkToParent(field, copy, depth + 1, mayRejoin)) this.addTopLevel(copy);
    return copy;
  }

  private addTopLevel(field: PDFObject): void {
    const fields = arrayAt(this.acroForm(), 'Fields');
    const taken = (this.takenNames ??= new Set(
      elements(fields)
        .map(other => s(other.get('T')))
        .filter(name => !this.options.freeNames?.has(name)),
    ));
    const name = textOf(field.get('T'));
    // Fields that shared a name are filled in as one, and go on sharing it.
    const shared = this.round.names.get(name);
    let freeName = shared ?? name;
    for (let number = 2; !shared && name && taken.has(freeName); number++) freeName = `${name}_${number}`;
    if (freeName !== name) {
      field.put('T', this.objects.target.newString(freeName));
      this.renamed.push([name, freeName]);
    }
    taken.add(freeName);
    fields.push(field);
    this.keepInheritedLook(field);
  }

  /** The field would take the font and the alignment of its new form. */
  private keepInheritedLook(field: PDFObject): void {
    const from = catalogOf(this.objects.source.pdf).get('AcroForm');
    for (const key of FORM_DEFAULTS) this.putIfMissing(field, key, from.get(key));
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
