// Looks for redacted words in attached files. A PDF file among them may keep an engine busy for ever or end it: so a copy of the
// document is searched, and only for so long.
import type { AttachedWords, RedactionReport } from '../../../../shared/operations/redact';
import type { PluginContext } from '../../../host/types';
import { withIsolatedCopy } from '../../../services/isolated-copy/withIsolatedCopy';

const LONGEST_SEARCH_MS = 15_000;

/** Of files that can't be searched it answers nothing: the report counts them. */
export async function searchAttached(
  context: PluginContext,
  docId: string,
  { covered, named }: RedactionReport,
): Promise<AttachedWords[]> {
  const found: AttachedWords[] = [];
  if (!named.unsearched.files) return found;
  const search = withIsolatedCopy(context, docId, (client, copy) => {
    const timeIsUp = new Promise<void>(resolve => setTimeout(resolve, LONGEST_SEARCH_MS));
    const searching = async () => {
      for (const kind of ['text', 'pdf'] as const)
        found.push(...(await client.call('redact.searchAttached', { docId: copy.docId, covered, kind })));
    };
    return Promise.race([searching(), timeIsUp]);
  });
  await search.catch(() => {});
  return found;
}
