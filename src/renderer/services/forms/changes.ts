// The changes that the window asks of a form. Each tells its own failure, and answers once the store shows the result.
import type { SetFieldValueRequest } from '../../../shared/operations/forms';
import { EngineRestartedError } from '../../engine-client/errors';
import { errorText } from '../../kit/errorText';
import { queueOf } from '../../state/engine';
import { madeAgainAfterReopen } from '../../state/madeAgain';
import { sendFieldFonts } from '../fonts/fieldFonts';
import { formsFollower, sameWidget, useForms, type Widget } from './formsStore';
import { tellOfTotals } from './totals';

export type FieldPatch = Pick<SetFieldValueRequest, 'value' | 'checked' | 'values'>;

/** Answers whether the value was written. */
export async function setFieldValue(widget: Widget, patch: FieldPatch): Promise<boolean> {
  const isWritten = await queueOf(widget.docId).change(async turn => {
    try {
      if (await turn.join(() => write(widget, patch))) formsFollower.context.ui.toast(CUT_OFF);
      return true;
    } catch (error) {
      const isWrittenAnew = error instanceof EngineRestartedError && (await turn.join(() => writeAfterReopen(widget, patch)));
      return isWrittenAnew || report(error);
    }
  });
  await formsFollower.refresh(true);
  const { lacking } = useForms.getState().widgets.find(other => other.docId === widget.docId && sameWidget(other, widget)) ?? {};
  if (isWritten && patch.value && lacking) formsFollower.context.ui.toast(keepsUndrawn(lacking));
  // The value is written, and must not wait for an answer.
  if (isWritten) void tellOfTotals(widget).catch(report);
  return isWritten;
}

const CUT_OFF = 'Some of this text is too long for its field. Look at it on the page.';
const keepsUndrawn = (letter: string) => `The field keeps “${letter}”, but it can't be printed: the fonts here lack it.`;

export function resetForm(docId: string): Promise<boolean> {
  return changeWholeForm('forms.reset', docId);
}

export function flattenForm(docId: string): Promise<boolean> {
  return changeWholeForm('forms.flatten', docId);
}

/** What `setFieldValue` sends. */
export function valueCall({ docId, pageId, id }: Widget, patch: FieldPatch) {
  const calculate = formsFollower.context.settings.get().enableJavaScript;
  return { method: 'forms.setValue', args: { docId, pageId, id, ...patch, calculate } } as const;
}

/** Answers whether the page can't show all of it. */
async function write(widget: Widget, patch: FieldPatch): Promise<boolean> {
  const { engine } = formsFollower.context;
  const { method, args } = valueCall(widget, patch);
  await sendFieldFonts(engine, widget.docId, patch.value ?? '');
  return (await engine.call(method, args)).isCutOff;
}

/** A reopened document may number its objects anew, so the widget is known by its name and place. */
async function writeAfterReopen({ docId, pageId, name, type, rect }: Widget, patch: FieldPatch): Promise<boolean> {
  await formsFollower.refresh(true);
  const liesThere = (other: Widget) => other.rect.every((side, index) => Math.abs(side - rect[index]!) <= 0.5);
  const onPage = useForms.getState().widgets.filter(other => other.docId === docId && other.pageId === pageId);
  const found = onPage.find(other => other.name === name && other.type === type && liesThere(other));
  if (!found) return false;
  try {
    await write(found, patch);
  } catch {
    return false; // the first failure is the one to tell
  }
  madeAgainAfterReopen('a form entry');
  return true;
}

async function changeWholeForm(operation: 'forms.reset' | 'forms.flatten', docId: string): Promise<boolean> {
  try {
    await queueOf(docId).changeAll(() => formsFollower.context.engine.call(operation, { docId }));
  } catch (error) {
    return report(error);
  }
  await formsFollower.refresh(true);
  return true;
}

function report(error: unknown): false {
  formsFollower.context.ui.toast(errorText(error));
  return false;
}
