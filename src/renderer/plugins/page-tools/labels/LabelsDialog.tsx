// Edits the ranges by which a document labels its pages, and shows the labels that they give.
import { Plus, X } from 'lucide-react';
import { useState } from 'react';
import { formatSpec, specFor, type LabelRange, type LabelStyle } from '../../../../shared/pages/labels';
import { PRIORITY } from '../../../engine-client/priorities';
import { Button, IconButton } from '../../../kit/Button';
import { Select, type Option } from '../../../kit/choices';
import { useBusy } from '../../../kit/dialogs/useBusy';
import { NumberInput } from '../../../kit/inputs';
import { ErrorText, Note } from '../../../kit/messages';
import { pageContext } from '../../../services/pages/pageContext';
import { pageOp } from '../../../services/pages/pageOp';
import { toast } from '../../../state/ui';
import { ToolDialog } from '../parts/ToolDialog';
import { useAnswer } from '../parts/useAnswer';
import type { ToolProps } from '../ToolProps';
import { draftOf, nextStart, plainRange, rangesOf, tableProblem, type LabelDraft, type TableProblem } from './labelDrafts';
import './labels.css';

const STYLE_OPTIONS: Option<LabelStyle>[] = [
  ['D', '1, 2, 3'],
  ['r', 'i, ii, iii'],
  ['R', 'I, II, III'],
  ['a', 'a, b, c'],
  ['A', 'A, B, C'],
  ['', 'No number (prefix only)'],
];
/**
 * Longer documents show this many labels and then the last one.
 */
const PREVIEWED_PAGES = 16;

/**
 * The table edits drafts, which hold the text as typed. Ranges and the problem are worked out from
 * them on each render, so the preview, the error and the Apply button agree.
 */
export function LabelsDialog({ tab, close }: ToolProps) {
  const { docId, pageCount } = tab.info;
  const [drafts, setDrafts] = useDrafts(docId);
  const { busy, run } = useBusy();
  // Sorted by first page, whatever the order of the rows. They may hold unusable numbers while
  // there is a problem, so the preview and Apply wait for isSound.
  const ranges = rangesOf(drafts ?? []);
  const problem = drafts && tableProblem(drafts, pageCount);
  // Not true while the drafts are still missing, which keeps Apply disabled until the document's
  // own ranges have come.
  const isSound = drafts && !problem;

  // Null takes the labels away altogether. That path does not use the drafts, so its button works
  // even while the table has a problem.
  async function setLabels(ranges: LabelRange[] | null): Promise<void> {
    // Without a result the dialog stays open and the typed rows are kept.
    if (!(await pageOp('pages.setLabels', { docId, ranges }))) return;
    toast(ranges ? 'Page labels updated.' : 'Page labels removed; pages are numbered 1, 2, 3.');
    close();
  }

  // Adding a range does nothing before the drafts have come; a list begun then would take the
  // place of the stored ranges. With ranges at indices 0 and 4 and index 1 in view, the new one
  // gets index 5, which its row shows as page 6.
  return (
    <ToolDialog
      title="Page labels"
      wide
      busy={busy}
      disabled={!isSound}
      action="Apply"
      onAction={() => run(() => setLabels(ranges))}
      extra={
        <Button disabled={busy} onClick={() => run(() => setLabels(null))}>
          Use 1, 2, 3
        </Button>
      }
      onClose={close}
    >
      <Note>Labels are the page numbers shown in the page box and thumbnails, for example i–iv for a preface, then 1, 2, 3.</Note>
      <div>
        <RangeTable drafts={drafts ?? []} problem={problem} pageCount={pageCount} onChange={setDrafts} />
        <ErrorText>{problem?.text}</ErrorText>
      </div>
      <div>
        <Button onClick={() => drafts && setDrafts([...drafts, draftOf(plainRange(nextStart(ranges, tab.page, pageCount)))])}>
          <Plus />
          Add range
        </Button>
      </div>
      <section aria-label="Label preview" className="box label-preview">
        {isSound && <LabelList ranges={ranges} pageCount={pageCount} />}
      </section>
    </ToolDialog>
  );
}

/** There are none until the document's ranges have come. */
function useDrafts(docId: string) {
  // Undefined until the first edit. From then on it takes precedence, so a late answer cannot
  // overwrite what the user typed.
  const [edited, setEdited] = useState<LabelDraft[]>();
  const { value: stored } = useAnswer([docId], async signal => {
    // A failed call is treated like an answer of null: the table starts with one plain range from
    // the first page.
    const { ranges } = await pageContext()
      .engine.call('pages.getLabels', { docId }, { priority: PRIORITY.dialogFacts, signal })
      .catch(() => ({ ranges: null }));
    return (ranges ?? [plainRange(0)]).map(draftOf);
  });
  // The assertion keeps this a pair; otherwise both places would get the union of the two types.
  return [edited ?? stored, setEdited] as const;
}

interface RangeTableProps {
  drafts: LabelDraft[];
  problem: TableProblem | undefined;
  pageCount: number;
  /**
   * Receives the whole new list, not the changed row.
   */
  onChange(drafts: LabelDraft[]): void;
}

/**
 * Holds no state of its own. Rows stay in the order in which they were added, not sorted by page,
 * so a row does not jump while its first page is being typed.
 */
function RangeTable({ drafts, problem, pageCount, onChange }: RangeTableProps) {
  function row(draft: LabelDraft, position: number) {
    const name = `Range ${position + 1}`;
    // Compares by identity. This works because tableProblem sorts a copy of the list but returns
    // the very draft object that it was given.
    const isWrong = (field: TableProblem['field']) => problem?.row === draft && problem.field === field;
    // Makes a new list and a new draft and leaves the old ones untouched. The key is carried over,
    // so React keeps the row and its focus while typing.
    const change = (changed: Partial<LabelDraft>) => onChange(drafts.with(position, { ...draft, ...changed }));
    // Keyed by the draft, not by its position, so removing a row leaves the inputs of the others
    // with their own data. The last remaining row cannot be removed, so the table never becomes
    // empty this way.
    return (
      <tr key={draft.key}>
        <td>
          <NumberInput
            aria-label={`${name} first page`}
            aria-invalid={isWrong('start')}
            autoFocus={position === 0}
            min={1}
            max={pageCount}
            value={draft.start}
            onChange={event => change({ start: event.target.value })}
          />
        </td>
        <td>
          <Select label={`${name} style`} options={STYLE_OPTIONS} value={draft.style} onChange={style => change({ style })} />
        </td>
        <td>
          <input
            type="text"
            aria-label={`${name} prefix`}
            placeholder="None"
            spellCheck={false}
            value={draft.prefix}
            onChange={event => change({ prefix: event.target.value })}
          />
        </td>
        <td>
          <NumberInput
            aria-label={`${name} start number`}
            aria-invalid={isWrong('first')}
            min={1}
            value={draft.first}
            onChange={event => change({ first: event.target.value })}
          />
        </td>
        <td>
          <IconButton
            label={`Remove range ${position + 1}`}
            disabled={drafts.length === 1}
            onClick={() => onChange(drafts.toSpliced(position, 1))}
          >
            <X />
          </IconButton>
        </td>
      </tr>
    );
  }
  return (
    <table className="label-ranges">
      <thead>
        <tr>
          <th className="number">From page</th>
          <th className="style">Style</th>
          <th>Prefix</th>
          <th className="number">Start at</th>
          <th className="remove" aria-label="Remove" />
        </tr>
      </thead>
      <tbody>{drafts.map(row)}</tbody>
    </table>
  );
}

function LabelList({ ranges, pageCount }: { ranges: LabelRange[]; pageCount: number }) {
  // Takes a 0-based index. The dot marks a page whose label comes out empty, as with no number and
  // no prefix.
  const labelAt = (index: number) => formatSpec(specFor(ranges, index)) || '·';
  // With 40 pages this gives 16 entries and then the label of index 39 behind an ellipsis. The bdi
  // element keeps a prefix in a right-to-left script from reordering the text around it.
  return (
    <ol>
      {Array.from({ length: Math.min(pageCount, PREVIEWED_PAGES) }, (_, index) => (
        <li key={index}>
          <small className="muted">{index + 1}</small>
          <bdi>{labelAt(index)}</bdi>
        </li>
      ))}
      {pageCount > PREVIEWED_PAGES && <li>{`… ${labelAt(pageCount - 1)}`}</li>}
    </ol>
  );
}
