// Writes a field's value so that every reader finds the same one, wherever it looks for it.
import type { PDFDocument, PDFObject } from 'mupdf';
import { appearanceOf } from '../annots/appearance';
import type { BoxFonts } from '../annots/drawing/BoxFonts';
import { deleteEntries } from '../base/dictionaries';
import { forgetXfa } from '../base/forgetXfa';
import { elements, exactName, get, identityOf, isPresent } from '../base/pdfObjects';
import { OFF, onStateOf, stateNamedBy, statesOf } from './describeWidget';
import { drawWidget, holdStatesInPlace, lacksLetters } from './drawing/drawWidget';
import { hasDrawnStates, leavesDrawingToReaders, leaveToReaders } from './drawing/takeOverDrawing';
import { fieldOf, inherited, isToggle, lineageOf, type Field, type Widget } from './fieldTree';

/** `value` is null for none. `indexes` are those of a list box's chosen options. */
export function storeValue(
  pdf: PDFDocument,
  fonts: BoxFonts,
  field: Field,
  value: PDFObject | null,
  indexes: number[] = [],
): void {
  const { holders, others } = placesOfValue(field);
  // Chosen indexes and rich text belong to the old value, so they go from every node before the
  // new value is written, even from nodes that get none.
  for (const node of [...holders, ...others]) deleteEntries(node, key => key === 'I' || key === 'RV');
  // The holders always take the value. The others take it only where they already have a V of
  // their own, so that no old copy contradicts the new one.
  const places = [...holders, ...others.filter(node => isPresent(node.get('V')))];
  for (const node of places) {
    if (value) node.put('V', value);
    else node.delete('V');
    if (indexes.length) node.put('I', indexes);
  }
  // A value further up belongs to other fields too, and must not show through.
  const nothing = isToggle(field.type) ? pdf.newName(OFF) : pdf.newString('');
  // This has to follow the deletion above: while a holder still had its own V, that would be found
  // instead of one inherited from further up.
  for (const node of holders) if (!value && isPresent(inherited(node, 'V'))) node.put('V', nothing);

  for (const widget of field.widgets) {
    if (isToggle(field.type)) showState(pdf, fonts, widget, value ? stateNamedBy(value) : OFF);
    else drawWidget(pdf, widget, fonts);
  }
  forgetXfa(pdf);
  // Toggles show states rather than text, so letters missing from the fonts matter only for the
  // other types. The first widget answers for the whole field.
  if (!isToggle(field.type) && lacksLetters(field.widgets[0], fonts)) leaveToReaders(pdf, field, fonts);
}

/** `holders` bear the field's name. `others` are the widgets below them, and parents that have no other field. */
function placesOfValue({ widgets }: Field): { holders: PDFObject[]; others: PDFObject[] } {
  // Both maps go by identity, so a node reached from several widgets is counted once.
  const holders = new Map<number, PDFObject>();
  const own = new Map<number, PDFObject>();
  for (const { dictionary } of widgets) {
    const lineage = lineageOf(dictionary);
    const holder = lineage.find(node => node.get('T').isString()) ?? fieldOf(dictionary);
    holders.set(identityOf(holder), holder);
    const holderLevel = lineage.findIndex(node => identityOf(node) === identityOf(holder));
    // Up to the holder each node is taken unchecked. Above it, a parent is taken only when all its
    // kids are already in `own`, and the climb ends at the first that fails. If two holders share
    // a parent, the first widget's climb stops there, and the second's gets through once both
    // holders are known.
    for (const [level, node] of lineage.entries()) {
      if (level > holderLevel && !elements(get(node, 'Kids')).every(kid => own.has(identityOf(kid)))) break;
      own.set(identityOf(node), node);
    }
  }
  return {
    holders: [...holders.values()],
    others: [...own].flatMap(([identity, node]) => (holders.has(identity) ? [] : [node])),
  };
}

function showState(pdf: PDFDocument, fonts: BoxFonts, widget: Widget, state: string): void {
  const { dictionary } = widget;
  // A widget that does not know the state is turned off below. In a group of radio buttons, this
  // clears those that were not chosen.
  const shown = [...statesOf(dictionary), onStateOf(dictionary)].find(candidate => exactName(candidate) === state);
  const wasLeftToReaders = leavesDrawingToReaders(pdf) && !hasDrawnStates(dictionary);
  dictionary.put('AS', shown ?? OFF);
  // A state other than Off that has no drawing to show calls for one. Otherwise existing drawings
  // stay, and changing AS is enough to switch between them.
  const lacksState = shown && state !== OFF && !(statesOf(dictionary).length && appearanceOf(dictionary));
  if (wasLeftToReaders || lacksState) drawWidget(pdf, widget, fonts);
  holdStatesInPlace(pdf, dictionary);
}
