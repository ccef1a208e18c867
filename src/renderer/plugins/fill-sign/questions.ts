// Resetting and flattening, each after its question.
import type { PluginContext } from '../../host/types';
import { annotFollower, useAnnots } from '../../services/annotations/store/annotationStore';
import { flattenAnnotations } from '../../services/annotations/store/changes';
import { flattenForm, resetForm } from '../../services/forms/changes';
import { formsFollower, holdsValue, NO_FIELDS, useForms, type Widget } from '../../services/forms/formsStore';
import { queueOf } from '../../state/engine';

const RESET = 'Clear every form field back to its default value? You can undo this.';
const FLATTEN_FORM =
  'Flatten the form? The filled values become part of the page and the fields can no longer be edited. You can undo this.';
const LOSES_LETTERS =
  ' Text in letters that this program has no font for is left out of flattened fields; add it with Add text instead.';
const FLATTEN_ITEMS =
  'Flatten your signatures and added text into the page? They can no longer be moved or removed. You can undo this.';

export async function askAndReset({ ui }: PluginContext, docId: string): Promise<void> {
  if ((await hasFields(ui, docId)) && (await ui.confirm(RESET))) await resetForm(docId);
}

export async function askAndFlattenForm({ ui }: PluginContext, docId: string): Promise<void> {
  if ((await hasFields(ui, docId)) && (await ui.confirm(flattenQuestion(useForms.getState().widgets)))) await flattenForm(docId);
}

/** In the first moment after opening, they are still being listed. */
async function hasFields(ui: PluginContext['ui'], docId: string): Promise<boolean> {
  if (!(await queueOf(docId).ask(() => true))) return false;
  await formsFollower.refresh();
  const { docId: listed, widgets } = useForms.getState();
  if (listed !== docId || widgets.some(holdsValue)) return true;
  ui.toast(NO_FIELDS);
  return false;
}

function flattenQuestion(widgets: Widget[]): string {
  return FLATTEN_FORM + (widgets.some(({ lacking }) => lacking) ? LOSES_LETTERS : '');
}

export async function askAndFlattenItems({ ui }: PluginContext, docId: string): Promise<void> {
  if (!(await queueOf(docId).ask(() => true))) return;
  await annotFollower.refresh();
  if (!useAnnots.getState().items.some(item => item.fillSign))
    return ui.toast('There are no signatures or added text to flatten.');
  if (await ui.confirm(FLATTEN_ITEMS)) await flattenAnnotations(docId, 'fill-sign');
}
