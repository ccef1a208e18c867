// "Combine files": the list of what is to be joined, in its order.
import { Combine } from 'lucide-react';
import { useState } from 'react';
import { sourceLabel } from '../../../../shared/pages/sourceLabel';
import { Button } from '../../../kit/Button';
import { useBusy } from '../../../kit/dialogs/useBusy';
import { useErrorLine } from '../../../kit/dialogs/useErrorLine';
import { Check } from '../../../kit/forms';
import { EmptyState, ErrorText, Note, Tag } from '../../../kit/messages';
import { OrderButtons } from '../../../kit/OrderButtons';
import { NewFileNotices } from '../../../services/export/NewFileNotices';
import { openAsNewTab } from '../../../services/pages/commands/openAsNewTab';
import { pickFiles } from '../../../services/pages/commands/sourceFiles';
import { groupedPlural } from '../../../services/pages/pageTexts';
import type { DocumentTab } from '../../../state/types';
import { toast } from '../../../state/ui';
import { FileName, roughSize } from '../parts/FileList';
import { ToolDialog } from '../parts/ToolDialog';
import { isPlainRange } from '../parts/typedNumbers';
import './CombineDialog.css';
import { combineEntries, refusalOf, type CombineEntry } from './combineEntries';

/**
 * The docId stands in for the bytes: combineEntries sends such an entry as the open document
 * itself, so the empty buffer is never read as a file. The docId also serves as the row's key,
 * since only the tab that the dialog started with enters the list this way.
 */
function entryOfTab({ info: { docId }, file }: DocumentTab): CombineEntry {
  return { key: docId, name: file.name, range: '', bytes: new ArrayBuffer(0), docId };
}

/**
 * The list in `entries` is the only source of the order: rows hand back a whole changed list
 * through change, and combine sends it as it stands. The initial state is worked out once, so a
 * tab that comes to the front later neither joins the list nor replaces the document in it.
 */
export function CombineDialog({ tab, close }: { tab: DocumentTab | undefined; close(): void }) {
  const [entries, setEntries] = useState(() => (tab ? [entryOfTab(tab)] : []));
  const [bookmarks, setBookmarks] = useState(true);
  const { busy, run } = useBusy();
  const { error: refusal, setError: setRefusal, tell } = useErrorLine(toast);
  // Undefined when the list holds no open document; the notices for a new file are then left out.
  const listedDocId = entries.find(entry => entry.docId)?.docId;
  // One bad entry holds back the whole list: Combine stays disabled while a file is refused or a
  // range can't be read.
  const isWrong = entries.some(entry => entry.refusal || !isPlainRange(entry.range));
  const names = entries.map(entry => entry.name);
  // Finds the row that a failure is about by its opening words, the label of a source and then a
  // colon and a space. The row shows the rest of the text, with the label and those two characters
  // cut off. With -1, when no label fits, the dialog shows the failure in its own error line
  // instead.
  const refused = entries.findIndex((_, position) => refusal.startsWith(`${sourceLabel(names, position)}: `));

  // The last failure is tied to a position and a name in the list, so it is dropped with each
  // edit; after a move it could stand at the wrong row.
  function change(changed: CombineEntry[]): void {
    setEntries(changed);
    setRefusal('');
  }

  async function addFiles(): Promise<void> {
    // The files are checked side by side, but Promise.all keeps them in the order in which they
    // were picked. None is listed until the slowest check is done.
    const added = await Promise.all(
      (await pickFiles()).map(async ({ name, bytes }) => {
        // A random key, because the same file may be added twice and each of its rows needs a key
        // of its own.
        return { key: crypto.randomUUID(), name, bytes, range: '', refusal: await refusalOf(bytes) };
      }),
    );
    // Built on the list as it is now, not as it was at the click: rows may have been moved or
    // edited while the files were picked and checked.
    setEntries(before => [...before, ...added]);
  }

  // Runs under useBusy, whose signal goes to both steps, the joining and the opening of the new
  // tab.
  async function combine(signal: AbortSignal): Promise<void> {
    const made = await combineEntries(entries, bookmarks, { tell, signal });
    // Without a result or a new tab the dialog stays open, with its list kept for another try. The
    // success message and the closing come only after both steps.
    if (!made || !(await openAsNewTab(made.bytes, 'Combined.pdf', { signal }))) return;
    toast(`Combined ${groupedPlural(entries.length, 'file')} into ${groupedPlural(made.pageCount, 'page')}.`);
    close();
  }

  return (
    <ToolDialog
      title="Combine files"
      wide
      className="combine"
      action="Combine"
      disabled={entries.length < 2 || isWrong}
      error={refused < 0 && refusal}
      busy={busy}
      stoppable
      onAction={() => run(combine)}
      onClose={close}
    >
      <div className="inline apart">
        <Note>Files are combined in this order into a new document. Your files are not changed.</Note>
        <Button onClick={addFiles}>Add files…</Button>
      </div>
      <ol aria-label="Files to combine" className="file-list box">
        {entries.map((entry, position) => (
          <EntryRow
            key={entry.key}
            entries={entries}
            position={position}
            refusal={position === refused ? refusal.slice(sourceLabel(names, position).length + 2) : ''}
            onChange={change}
          />
        ))}
        {entries.length === 0 && (
          <li>
            <EmptyState icon={Combine}>Add PDFs or images to combine.</EmptyState>
          </li>
        )}
      </ol>
      <Check
        label="Add a bookmark for each file (keeps the files' own bookmarks under it)"
        checked={bookmarks}
        onChange={setBookmarks}
      />
      {listedDocId && <NewFileNotices docId={listedDocId} />}
    </ToolDialog>
  );
}

interface EntryRowProps {
  entries: CombineEntry[];
  position: number;
  /** What the engine has against this file or its pages. */
  refusal: string;
  onChange(entries: CombineEntry[]): void;
}

/**
 * A row keeps no state. What is typed goes up as a copy of the list with this one entry exchanged,
 * so `entries` must be the current list and not an older one.
 */
function EntryRow({ entries, position, refusal, onChange }: EntryRowProps) {
  // Always there, as the position comes from mapping this same list.
  const entry = entries[position]!;
  const { name, range, bytes, docId } = entry;
  // The file's own refusal comes first, since no change of the range can mend it. Then comes a
  // range that can't be read, and last what the engine said about the row.
  const error = entry.refusal ?? (isPlainRange(range) ? refusal : `Check the pages for ${name}.`);
  return (
    <li>
      <span className="muted small position">{position + 1}</span>
      <FileName name={name} />
      {docId ? <Tag>Open document</Tag> : <span className="muted small size"> · {roughSize(bytes.byteLength)}</span>}
      <input
        aria-label={`Pages of ${name}`}
        aria-invalid={Boolean(error)}
        placeholder="All pages"
        value={range}
        onChange={event => onChange(entries.with(position, { ...entry, range: event.target.value }))}
      />
      <OrderButtons items={entries} index={position} onChange={onChange} />
      <ErrorText>{error}</ErrorText>
    </li>
  );
}
