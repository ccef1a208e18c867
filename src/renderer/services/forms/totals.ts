// Tells a person who fills in a form that its totals don't follow, before the form goes out with a wrong sum.
import { formsFollower, useForms, type Widget } from './formsStore';

const OFF_QUESTION =
  'The totals in this form are not worked out, because “Enable PDF JavaScript” is off in the settings. Turn it on? Only sums and the like are worked out; no script of the document runs.';
const UNSUPPORTED =
  'This form has totals that need a script, and scripts never run here. Check them before you pass the form on.';

/** The documents in front of which each was said. */
const asked = new Set<string>();
const warned = new Set<string>();

/** For after a value has been written. */
export async function tellOfTotals({ docId, name }: Widget): Promise<void> {
  const { context } = formsFollower;
  const { calculationInputs, unsupportedCalculations } = useForms.getState();
  if (unsupportedCalculations > 0 && !warned.has(docId)) {
    warned.add(docId);
    context.ui.toast(UNSUPPORTED);
  }
  const feedsTotal = calculationInputs.some(input => name === input || name.startsWith(`${input}.`));
  if (!feedsTotal || context.settings.get().enableJavaScript || asked.has(docId)) return;
  asked.add(docId);
  if (!(await context.ui.confirm(OFF_QUESTION))) return;
  await context.settings.set({ enableJavaScript: true });
  await context.engine.call('forms.calculate', { docId });
  await formsFollower.refresh(true);
}
