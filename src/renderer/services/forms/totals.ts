// Tells a person who fills in a form that its totals don't follow, before the form goes out with a wrong sum.
import { nextMessageChange } from '../../app/questions';
import { queueOf } from '../../state/engine';
import { activeTab } from '../../state/store';
import { takeBackToast, useUI } from '../../state/ui';
import { formsFollower, useForms, type Widget } from './formsStore';

const OFF = 'The totals in this form are not worked out, because “Enable PDF JavaScript” is off in the settings.';
const OFF_QUESTION = `${OFF} Turn it on? Only sums and the like are worked out; no script of the document runs.`;
const UNSUPPORTED =
  'This form has totals that need a script, and scripts never run here. Check them before you pass the form on.';
const CUT_OFF = 'A total is too long for its field. Look at it on the page.';
/** From one field to the next the focus may take this long. */
const STEP_MILLISECONDS = 500;

/** The documents in front of which each was said. */
const asked = new Set<string>();
const warned = new Set<string>();

/** The questions that wait until the fields are left. */
const waiting = new Map<string, { askNow: () => void; isSettled: Promise<void> }>();

/** On paper, the totals would be missing. */
export async function settleTotals(docId: string): Promise<void> {
  const question = waiting.get(docId);
  question?.askNow();
  await question?.isSettled;
}

/** For after a value has been written. */
export async function tellOfTotals({ docId, name }: Widget): Promise<void> {
  const { context } = formsFollower;
  const { docId: listed, calculationInputs, unsupportedCalculations } = useForms.getState();
  if (listed !== docId) return; // another document has come in front meanwhile
  const feedsTotal = calculationInputs.some(input => name === input || name.startsWith(`${input}.`));
  const isOff = feedsTotal && !context.settings.get().enableJavaScript && !asked.has(docId);
  const needsScript = unsupportedCalculations > 0 && !warned.has(docId);
  if (isOff) asked.add(docId);
  if (needsScript) warned.add(docId);
  const notice = [...(needsScript ? [UNSUPPORTED] : []), ...(isOff ? [OFF] : [])].join(' ');
  if (notice) context.ui.toast(notice);
  if (!isOff) return;

  let askNow = () => {};
  const hurry = new Promise<void>(resolve => (askNow = resolve));
  const isSettled = askToCalculate(docId, notice, hurry);
  waiting.set(docId, { askNow, isSettled });
  await isSettled.finally(() => waiting.delete(docId));
}

async function askToCalculate(docId: string, notice: string, hurry: Promise<void>): Promise<void> {
  const { context } = formsFollower;
  await Promise.race([fieldsLeft(), hurry]);
  // A click on "Reset form" leaves the field too, and its own question would be dismissed.
  while (useUI.getState().request) await nextMessageChange();
  // The list of fields lags behind the tab.
  if (activeTab()?.info.docId !== docId) return void asked.delete(docId);
  if (!(await context.ui.confirm(OFF_QUESTION))) return;
  takeBackToast(notice);
  if (notice.includes(UNSUPPORTED)) context.ui.toast(UNSUPPORTED);
  await context.settings.set({ enableJavaScript: true });
  const { isCutOff } = await queueOf(docId).change(() => context.engine.call('forms.calculate', { docId }));
  if (isCutOff) context.ui.toast(CUT_OFF);
  await formsFollower.refresh(true);
}

/** A question in the middle of typing would swallow letters, and take a blank for its answer. */
async function fieldsLeft(): Promise<void> {
  while (document.activeElement?.matches('input, select, textarea')) {
    await new Promise(resolve => document.addEventListener('focusout', resolve, { once: true }));
    await new Promise(resolve => setTimeout(resolve, STEP_MILLISECONDS));
  }
}
