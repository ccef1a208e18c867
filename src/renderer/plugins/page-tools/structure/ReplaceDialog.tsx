// "Replace pages": pages of another file take the place of a run of pages.
import { useState } from 'react';
import { useBusy } from '../../../kit/dialogs/useBusy';
import { useErrorLine } from '../../../kit/dialogs/useErrorLine';
import { Field } from '../../../kit/forms';
import { NumberInput } from '../../../kit/inputs';
import { ErrorText, Note } from '../../../kit/messages';
import { notifyArrival, pageSourceOf } from '../../../services/pages/commands/insertFiles';
import type { FileToInsert } from '../../../services/pages/commands/sourceFiles';
import { pageOp } from '../../../services/pages/pageOp';
import { groupedPlural } from '../../../services/pages/pageTexts';
import { toast } from '../../../state/ui';
import { ToolDialog } from '../parts/ToolDialog';
import { wholeNumber } from '../parts/typedNumbers';
import { usePageScope } from '../parts/usePageScope';
import type { ToolProps } from '../ToolProps';
import { FileField } from './FileField';

/**
 * The number of chosen pages also sets how many are taken from the new file: a run of the same
 * length from the starting page on. Whether the file has that many is found out only by the
 * operation, whose failure appears under the starting page.
 */
export function ReplaceDialog({ tab, close }: ToolProps) {
  const scope = usePageScope(tab, { takesAway: true, label: 'Pages to replace' });
  // Undefined until a file is chosen, which keeps Replace disabled.
  const [file, setFile] = useState<FileToInsert>();
  // Kept as typed, so that the field can be empty for a moment while a new number is entered.
  const [startText, setStartText] = useState('1');
  const { error: refusal, setError: setRefusal, tell } = useErrorLine(toast);
  const { busy, run } = useBusy();
  // The engine tells which pages the file has.
  const start = wholeNumber(startText, 0);
  const counted = groupedPlural(scope.ids.length, 'page');

  async function replace(): Promise<void> {
    // The button is disabled in both cases; here the check narrows the types.
    if (!file || start === null) return;
    // The last page is counted in, hence the - 1: for 3 chosen pages from page 5 on the range is
    // "5-7", and for a single page from 4 on it is "4-4".
    const source = pageSourceOf(file, { pages: `${start}-${start + scope.ids.length - 1}` });
    setRefusal('');
    const result = await pageOp('pages.replace', { docId: tab.info.docId, pageIds: scope.ids, source }, { tell });
    // The failure has gone to `tell`, and the dialog stays open so that the file or the starting
    // page can be changed.
    if (!result) return;
    notifyArrival(`Replaced ${counted}.`, result);
    close();
  }

  return (
    <ToolDialog
      title="Replace pages"
      action="Replace"
      disabled={scope.error !== null || !file || start === null}
      busy={busy}
      onAction={() => run(replace)}
      onClose={close}
    >
      {scope.element}
      <FileField
        label="New pages from"
        files={file ? [file] : []}
        onChange={([first]) => {
          // FileField calls this only with at least one file. If several are picked, the first is
          // used and the others are ignored.
          setFile(first);
          // The failure was about the file chosen before.
          setRefusal('');
        }}
      />
      <Field label="Starting at page">
        <div className="inline">
          <NumberInput
            aria-label="Starting at page"
            aria-invalid={start === null || Boolean(refusal)}
            min={1}
            value={startText}
            onChange={event => {
              // The text is stored even when it is no number; `start` is then null, which marks
              // the field and disables Replace.
              setStartText(event.target.value);
              setRefusal('');
            }}
          />
        </div>
        <ErrorText>{refusal}</ErrorText>
        <small>Uses {counted} of the new file from this page on.</small>
      </Field>
      <Note>
        Bookmarks and links to the replaced pages are kept and point to the new pages. Files that are attached only to the
        replaced pages go with them.
      </Note>
    </ToolDialog>
  );
}
