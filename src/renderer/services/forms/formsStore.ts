// The form fields of the document in front, and whether fields are highlighted.
import { create } from 'zustand';
import type { FormWidget } from '../../../shared/operations/forms';
import type { Dispose, PluginContext } from '../../host/types';
import { readPreference, writePreference } from '../../kit/preferences';
import { queueOf } from '../../state/engine';
import { sendFieldFonts } from '../fonts/fieldFonts';
import { DocumentFollower, type Listed } from '../follow-document/DocumentFollower';

/** Page ids repeat between documents, and a field may be left by a switch of tabs, so it names its document. */
export type Widget = FormWidget & { docId: string };

interface FormsState extends Listed {
  /** In tab order. */
  widgets: Widget[];
  hasScripts: boolean;
  isPlaceholder: boolean;
  unsupportedCalculations: number;
  calculationInputs: string[];
  highlight: boolean;
}

const HIGHLIGHT_KEY = 'pellix.forms.highlight';
const NO_FACTS = { hasScripts: false, isPlaceholder: false, unsupportedCalculations: 0, calculationInputs: [] };
const NO_FORM = { docId: null, revision: -1, widgets: [], ...NO_FACTS };

export const useForms = create<FormsState>(() => ({ ...NO_FORM, highlight: readPreference(HIGHLIGHT_KEY) !== '0' }));

export const formsFollower = new DocumentFollower({
  notReady: 'Forms are not ready yet.',
  held: () => useForms.getState(),
  async list({ engine }, docId) {
    const listed = await engine.call('forms.list', { docId });
    const texts = listed.widgets.flatMap(({ value, options = [] }) => [value, ...options.map(({ label }) => label)]);
    if (!(await sendFieldFonts(engine, docId, texts.join(' ')))) return listed;
    // Fields that their file leaves to readers have been shown without these letters.
    void queueOf(docId)
      .change(() => engine.call('forms.redraw', { docId }))
      .catch(() => {});
    return engine.call('forms.list', { docId });
  },
  empty: () => useForms.setState(NO_FORM),
  take({ widgets, hasScripts, isPlaceholder, unsupportedCalculations, calculationInputs }, { docId, revision }) {
    const facts = { hasScripts, isPlaceholder, unsupportedCalculations, calculationInputs };
    const listed = widgets.map(widget => ({ ...widget, docId }));
    useForms.setState({ docId, revision, ...facts, widgets: [...toggles].reduce(withToggle, listed) });
  },
});

interface Toggle {
  toggled: Widget;
  checked: boolean;
}
/** Those on their way. A listing from before them would take a tick back, and the next click would then do the opposite. */
const toggles = new Set<Toggle>();

export function connectForms(context: PluginContext): Dispose {
  return formsFollower.connect(context);
}

/** Tells whenever the store has taken the fields of another document. */
export function onFormsLoaded(listener: (docId: string) => void): Dispose {
  return useForms.subscribe(({ docId }, before) => {
    if (docId !== null && docId !== before.docId) listener(docId);
  });
}

export function setHighlight(highlight: boolean): void {
  useForms.setState({ highlight });
  writePreference(HIGHLIGHT_KEY, highlight ? '1' : '0');
}

export const NO_FIELDS = 'This document has no form fields.';
export const hasControl = ({ hidden, type }: FormWidget) => !hidden && type !== 'button';
export const holdsValue = ({ type }: FormWidget) => type !== 'button' && type !== 'signature';

export function fillable(): boolean {
  return useForms.getState().widgets.some(hasControl);
}

export function sameWidget(a: FormWidget, b: FormWidget): boolean {
  return a.id === b.id && a.pageId === b.pageId;
}

export function sameRadioField(a: FormWidget, b: FormWidget): boolean {
  return a.type === 'radio' && b.type === 'radio' && a.name === b.name;
}

/** Shows a check box's or radio button's new state until the engine has answered, which the function that it answers tells. */
export function showToggle(toggled: Widget, checked: boolean): Dispose {
  const toggle = { toggled, checked };
  toggles.add(toggle);
  useForms.setState(({ widgets }) => ({ widgets: withToggle(widgets, toggle) }));
  return () => void toggles.delete(toggle);
}

function withToggle(widgets: Widget[], { toggled, checked }: Toggle): Widget[] {
  return widgets.map(widget => {
    if (widget.docId !== toggled.docId) return widget;
    if (sameWidget(widget, toggled)) return { ...widget, checked };
    return checked && sameRadioField(widget, toggled) ? { ...widget, checked: false } : widget;
  });
}
