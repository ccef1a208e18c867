// Says what was redacted, and after a later change what of that still holds.
import type { AttachedWords, RedactionReport } from '../../../../shared/operations/redact';
import type { PluginContext, Renewal } from '../../../host/types';
import { appliedText, namedText, needsCare } from './appliedText';
import { searchAttached } from './searchAttached';

export async function tellRedaction(
  context: PluginContext,
  docId: string,
  report: RedactionReport & { applied: true },
): Promise<void> {
  const attached = await searchAttached(context, docId, report);
  const text = appliedText(report, attached);
  // Who can't read again what to look at shares the file.
  if (needsCare(report)) context.ui.notify(docId, text, report.journal, renewalOf(context, docId, report, attached));
  else context.ui.toast(text);
}

/** Where the words still stand may change; nothing else that a notice tells of a redaction does. */
function renewalOf(
  context: PluginContext,
  docId: string,
  report: RedactionReport,
  attached: AttachedWords[],
): Renewal | undefined {
  const told = namedText(report.named, attached);
  if (!told) return undefined;
  return async text => {
    const named = await context.engine.call('redact.namedElsewhere', { docId, covered: report.covered });
    const now = { ...report, named };
    if (!needsCare(now)) return { text: '' };
    const stillAttached = await searchAttached(context, docId, now);
    return {
      text: text.replace(told, () => namedText(named, stillAttached)),
      renew: renewalOf(context, docId, now, stillAttached),
    };
  };
}
