// Turns a form's fields into page content.
import type { PDFDocument, PDFObject } from 'mupdf';
import { FLAG, hasFlag, isHidden } from '../annots/annotations';
import { appearanceOf } from '../annots/appearance';
import { bakeIntoPage } from '../annots/bake';
import type { BoxFonts } from '../annots/drawing/BoxFonts';
import { removeFromPage } from '../annots/removeAnnots';
import { emptyDictionary } from '../base/dictionaries';
import { forgetXfa } from '../base/forgetXfa';
import { catalogOf, get, isPresent } from '../base/pdfObjects';
import { hiddenLayers } from '../document/layerVisibility';
import { describeWidget, nameTickAsDrawn, onStateOf } from './describeWidget';
import { drawWidget, lacksLetters, shownText } from './drawing/drawWidget';
import { drawMissingStates, leavesDrawingToReaders } from './drawing/takeOverDrawing';
import { fieldNodes, formOf, isToggle, typeOf, widgetsOf, type Widget } from './fieldTree';
import { byPage } from './listWidgets';

/** Hidden widgets go unseen, and so do buttons that are not meant for paper, such as "Print" and "Reset". */
export function flattenForm(pdf: PDFDocument, fonts: BoxFonts): void {
  const widgets = widgetsOf(pdf);
  if (!widgets.length) throw new Error('This document has no form fields.');
  const layers = hiddenLayers(pdf);
  // Collected while `AcroForm` still leads to them, but emptied only at the end: widgets can be
  // among these nodes, and baking needs their appearances.
  const nodes = fieldNodes(pdf);
  const shown = widgets.filter(({ dictionary }) => !isHidden(dictionary, layers) && !isForScreen(dictionary));

  // Has to come before baking, and while the form is still there, since it reads `NeedAppearances`
  // and `DR` from it.
  for (const widget of shown) completeAppearance(pdf, widget, fonts);
  for (const [index, onPage] of byPage(shown))
    bakeIntoPage(
      pdf,
      index,
      onPage.map(widget => widget.dictionary),
    );
  // Goes through `widgets`, not `shown`, so that hidden ones and screen buttons leave the page
  // too, without having been drawn.
  for (const [index, onPage] of byPage(widgets)) {
    removeFromPage(pdf.findPage(index), new Set(onPage.map(widget => widget.dictionary.asIndirect())));
  }
  nodes.forEach(emptyDictionary);
  forgetXfa(pdf);
  catalogOf(pdf).delete('AcroForm');
}

function isForScreen(widget: PDFObject): boolean {
  // Only push buttons are judged by the print flag; a text field without it is still flattened.
  return typeOf(widget) === 'button' && !hasFlag(widget, FLAG.print);
}

/** Does what the file leaves to readers, who will no longer do it once the field is gone. */
function completeAppearance(pdf: PDFDocument, widget: Widget, fonts: BoxFonts): void {
  const { dictionary } = widget;
  if (needsDrawing(pdf, widget, fonts)) {
    if (isToggle(describeWidget(dictionary).type)) drawMissingStates(pdf, widget, fonts);
    else drawWidget(pdf, widget, fonts);
  }
  nameTickAsDrawn(dictionary);
  // `AS` selects one of several state appearances, so a checked toggle without it gets its on
  // state before `appearanceOf` is asked.
  if (describeWidget(dictionary).checked && !get(dictionary, 'AS').isName()) dictionary.put('AS', onStateOf(dictionary));
  const appearance = appearanceOf(dictionary);
  const formResources = get(formOf(pdf), 'DR');
  if (appearance && !isPresent(appearance.get('Resources')) && formResources.isDictionary()) {
    // Made an object of its own, `DR` can be shared by the appearances and outlasts the deleted
    // `AcroForm`. It is then read again from the form, because `formResources` still holds the
    // direct dictionary.
    if (!formResources.isIndirect()) formOf(pdf).put('DR', pdf.addObject(formResources));
    appearance.put('Resources', formOf(pdf).get('DR'));
  }
}

function needsDrawing(pdf: PDFDocument, widget: Widget, fonts: BoxFonts): boolean {
  const { dictionary } = widget;
  const facts = describeWidget(dictionary);
  if (facts.type === 'signature' || facts.type === 'button') return false;
  // Without an appearance a field is drawn whatever the form asks for, even if letters are
  // lacking.
  if (!isPresent(dictionary.get('AP', 'N'))) return true;
  if (!leavesDrawingToReaders(pdf)) return false;
  // Reached only when readers were asked to draw. A text or combo box keeps its present appearance
  // if it would show nothing or our fonts lack its letters.
  return isToggle(facts.type) || facts.type === 'listbox' || (shownText(facts) !== '' && !lacksLetters(widget, fonts));
}
