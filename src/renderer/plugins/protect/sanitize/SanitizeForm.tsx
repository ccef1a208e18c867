// "Sanitize document": counts what the file holds out of sight, and removes the kinds that are chosen.
import { useEffect, useEffectEvent, useState } from 'react';
import { plural } from '../../../../shared/plural';
import { SANITIZE_KEYS, type SanitizeCounts, type SanitizeKey, type SanitizeOptions } from '../../../../shared/sanitizeKinds';
import { mayOpenDialog } from '../../../app/mayOpenDialog';
import type { PluginContext } from '../../../host/types';
import { DialogForm } from '../../../kit/dialogs/DialogForm';
import { openDialog } from '../../../kit/dialogs/openDialog';
import { useAttempt } from '../../../kit/dialogs/useAttempt';
import { Check, Section } from '../../../kit/forms';
import { Note, Notice, Tag } from '../../../kit/messages';
import { queueOf } from '../../../state/engine';
import { renewNotices } from '../../../state/ui';
import { makePermanentAtSave } from '../permanence';
import { NOT_SAVED_YET } from '../redaction/appliedText';
import { CoveredTextNotice } from './CoveredTextNotice';

const SANITIZE_LABELS: Record<SanitizeKey, { label: string; help: string }> = {
  metadata: { label: 'Document metadata', help: 'Title, author, dates, software names and XMP data.' },
  javascript: { label: 'JavaScript and actions', help: 'Scripts, open actions, launch actions and page actions.' },
  embeddedFiles: { label: 'Attached files', help: 'Files embedded in the document or in comments.' },
  hiddenLayers: { label: 'Hidden layers', help: 'Content on layers that are switched off.' },
  annotations: { label: 'Comments and markup', help: 'Notes, highlights, drawings and stamps. Redaction marks stay.' },
  formActions: { label: 'Form actions', help: 'Submit, reset and import actions, field scripts, and what hidden fields hold.' },
  links: { label: 'Links', help: 'Links to web pages, files and other pages.' },
  thumbnails: { label: 'Embedded page thumbnails', help: 'Small preview images stored in the file.' },
};

/**
 * Used twice: the scan asks for every kind with it, so ticking a box later needs no new scan, and
 * the closing message adds up every removed kind with it.
 */
const ALL: SanitizeOptions = Object.fromEntries(SANITIZE_KEYS.map(key => [key, true]));
/**
 * Spread over ALL, so a kind added to SANITIZE_KEYS starts ticked unless it is switched off here.
 */
const DEFAULTS: SanitizeOptions = { ...ALL, annotations: false, links: false };

export async function sanitizeDocument(context: PluginContext, docId: string): Promise<void> {
  if (!(await mayOpenDialog(docId))) return;
  await openDialog('Sanitize document', close => <SanitizeForm context={context} docId={docId} close={close} />, { wide: true });
}

/**
 * Adds up only the ticked kinds. With 3 found under metadata and 5 under links, DEFAULTS gives 3
 * and ALL gives 8. Before the scan has answered, each kind counts as 0.
 */
function totalOf(counts: SanitizeCounts | undefined, options: SanitizeOptions): number {
  return SANITIZE_KEYS.reduce((sum, key) => sum + (options[key] ? (counts?.[key] ?? 0) : 0), 0);
}

function SanitizeForm({ context: { engine, ui }, docId, close }: { context: PluginContext; docId: string; close(): void }) {
  const [counts, setCounts] = useState<SanitizeCounts>();
  const [options, setOptions] = useState(DEFAULTS);
  // The scan and the removal share this one attempt, so both report through the same busy and
  // error.
  const { busy, error, attempt } = useAttempt(ui.toast);
  const total = totalOf(counts, options);

  // Reads docId and the engine without making them dependencies, so the effect below scans when
  // the form mounts and not again at each render. If the scan fails, counts stays undefined and
  // the button stays disabled.
  const scan = useEffectEvent(() => attempt(() => engine.call('security.sanitizeScan', { docId, options: ALL }).then(setCounts)));
  useEffect(() => void scan(), []);

  async function remove(): Promise<void> {
    const result = await queueOf(docId).change(() => engine.call('security.sanitize', { docId, options }));
    // Thrown before the steps below, so an unchanged document isn't marked for clearing at save,
    // no notice is renewed and the form stays open with the error.
    if (!result.changed) throw new Error('Nothing was found to remove.');
    makePermanentAtSave(docId, result);
    await renewNotices(docId, result.journal);
    // Counts what the engine says it removed, which may differ from what the scan had found. ALL
    // is right here, for the ticks have already done their work in the call.
    ui.toast(`Removed ${plural(totalOf(result.counts, ALL), 'item')} of hidden information. ${NOT_SAVED_YET}`);
    close();
  }

  // The label tells three states apart: something ticked was found, the scan is over but the
  // ticked kinds hold nothing, or there are no counts yet. Only while counts are lacking is the
  // form stoppable; a removal that has begun is not.
  return (
    <DialogForm
      action={total ? `Remove ${plural(total, 'item')}` : counts ? 'Nothing to remove' : 'Remove'}
      destroys
      busy={busy}
      stoppable={!counts}
      disabled={!total}
      error={error}
      onAction={() => attempt(remove)}
      onClose={close}
    >
      <Note>Removes information that is not visible on the pages. Choose what to remove.</Note>
      <Notice>
        After you save, undo history and recovery copies are cleared so the removed information cannot be brought back.
      </Notice>
      <Section title="Information to remove">
        {SANITIZE_KEYS.map(key => (
          <div key={key} className="inline apart">
            <Check
              {...SANITIZE_LABELS[key]}
              checked={options[key]!}
              onChange={isTicked => setOptions({ ...options, [key]: isTicked })}
            />
            <Count count={counts?.[key]} />
          </div>
        ))}
      </Section>
      <CoveredTextNotice docId={docId} />
    </DialogForm>
  );
}

/**
 * Zero and undefined both fall through the first test, and the second line parts them: zero was
 * looked for and not found, undefined has no answer yet.
 */
function Count({ count }: { count: number | undefined }) {
  if (count) return <Tag>{count} found</Tag>;
  return <small className="muted">{count === undefined ? 'Checking' : 'None found'}</small>;
}
