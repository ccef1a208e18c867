// Says what was redacted, and after a later change what of that still holds.
import type { RedactionReport } from '../../../../shared/operations/redact';
import type { PluginContext } from '../../../host/types';
import { renewNotices } from '../../../state/ui';
import { appliedText, needsCare, NOT_SAVED_YET } from './appliedText';
import { searchAttached } from './searchAttached';

export async function tellRedaction(
  context: PluginContext,
  docId: string,
  report: RedactionReport & { applied: true },
): Promise<void> {
  const attached = await searchAttached(context, docId, report);
  /** Where the words still stand may change; nothing else that a notice tells of a redaction does. */
  async function renew(told: string): Promise<string> {
    const named = await context.engine.call('redact.namedElsewhere', { docId, covered: report.covered });
    const now: RedactionReport = { ...report, named };
    if (!needsCare(now)) return '';
    const hasSameFiles = named.unsearched.files === report.named.unsearched.files;
    const text = appliedText(now, hasSameFiles ? attached : await searchAttached(context, docId, now));
    return told.includes(NOT_SAVED_YET) ? text : text.replace(NOT_SAVED_YET, '').trim();
  }
  // This one may have removed what those before it have named.
  await renewNotices(docId, report.journal);
  const text = appliedText(report, attached);
  // Who can't read again what to look at shares the file.
  if (needsCare(report)) context.ui.notify(docId, text, report.journal, renew);
  else context.ui.toast(text);
}
