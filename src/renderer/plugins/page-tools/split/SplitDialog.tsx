// "Split document": the rule on the left, and on the right the files that it gives.
import { Files } from 'lucide-react';
import { useId, useMemo, useState, type ChangeEvent } from 'react';
import type { FileHandle } from '../../../../shared/files';
import type { PagesProgress, SplitMode, SplitOptions, SplitPart } from '../../../../shared/operations/pages';
import { Check, Field, Section } from '../../../kit/forms';
import { NumberInput } from '../../../kit/inputs';
import { EmptyState, ErrorText, Note, Notice } from '../../../kit/messages';
import { AttachedFilesNote } from '../../../services/export/AttachedFilesNote';
import { NewFileNotices } from '../../../services/export/NewFileNotices';
import { pageOp } from '../../../services/pages/pageOp';
import { groupedPlural } from '../../../services/pages/pageTexts';
import type { FolderJob } from '../folder-save/FolderSave';
import { FolderSaveSteps } from '../folder-save/FolderSaveSteps';
import { useFolderSave } from '../folder-save/useFolderSave';
import { fieldOfRadio } from '../parts/controls';
import { FileList, roughSize, type FileEntry } from '../parts/FileList';
import { ToolDialog } from '../parts/ToolDialog';
import type { ToolProps } from '../ToolProps';
import { inputProblem, LEAST_MEGABYTES, planProblem, splitRule, startingChoices, type SplitChoices } from './splitChoices';
import './SplitDialog.css';
import { useSplitPlan } from './useSplitPlan';

const TITLE = 'Split document';

/**
 * `request` and `parts` must belong together: the names come from the parts of the plan, but the
 * files come from running the request itself as `pages.split`.
 */
function splitJob(request: SplitOptions, parts: SplitPart[], nearHandle: FileHandle): FolderJob {
  return {
    title: 'Choose a folder for the split files',
    nearHandle,
    names: parts.map(part => part.name),
    async produce(progress, signal) {
      const tell = ({ done, total }: PagesProgress) =>
        progress(`Preparing ${done.toLocaleString()} of ${total.toLocaleString()} files…`);
      // Told before the call, so that a text with the total, such as "Preparing 0 of 12 files…",
      // stands there until the engine first reports.
      tell({ done: 0, total: parts.length });
      // `pageOp` can end without a result, and then this gives undefined in place of the files.
      return (await pageOp('pages.split', request, { signal, onProgress: data => tell(data as PagesProgress) }))?.files;
    },
  };
}

/**
 * Each render goes from the typed choices to a problem or a request, from the request to the
 * planned parts, and from these to a job. The button works only while there is a job, and hands it
 * to the folder steps, which then take the place of this dialog.
 */
export function SplitDialog({ tab, close }: ToolProps) {
  const { docId, pageCount, revision } = tab.info;
  const { name: baseName, handle } = tab.file;
  // The page count sets the starting choices once, at the first render. If it changes later, what
  // was typed stays and is checked against the new count.
  const [choices, setChoices] = useState(() => startingChoices(pageCount));
  const problem = inputProblem(choices, pageCount);
  // Null while the input has a problem, which also keeps the plan from being asked for. The memo
  // is needed: `useAnswer` compares the request by identity, so a new object on each render would
  // start the question again after every answer, and no plan would ever be current.
  const request = useMemo(
    () => (problem ? null : { docId, baseName, ...splitRule(choices, pageCount) }),
    [problem, docId, baseName, choices, pageCount],
  );
  // A refusal comes without parts, so a plan that failed also empties the list on the right.
  const { parts, error: refusal, isCurrent } = useSplitPlan(request, revision);
  const folder = useFolderSave();
  // Undefined without parts, null for a plan that will do, and otherwise the text to show. Only
  // the last takes the place of the folder's error below.
  const tooFewOrMany = parts && planProblem(parts);
  // After an edit the earlier parts stay in the list, but they answer another request. Without
  // `isCurrent` the job could pair the new rule with the old file names.
  const job = request && parts && isCurrent && !tooFewOrMany ? splitJob(request, parts, handle) : null;

  // This return has to stay below all the hooks, since React needs the same ones in the same order
  // on each render. The choices live in this component, so they outlast the time in which the
  // folder steps are shown.
  if (folder.isShown) return <FolderSaveSteps title={TITLE} save={folder.save} onClose={close} />;
  return (
    <ToolDialog
      title={TITLE}
      wide
      className="split"
      action={folder.action}
      disabled={!job || folder.asking}
      error={tooFewOrMany ?? folder.error}
      onAction={() => job && folder.save.review(job)}
      onClose={close}
    >
      <div className="columns">
        <SplitRuleFields choices={choices} error={problem ?? refusal} onChange={setChoices} />
        <PlanList parts={parts} isDue={!problem && !refusal} />
      </div>
      <OversizeNotice count={parts?.filter(part => part.oversize).length ?? 0} />
      <Note>The original document is not changed. Bookmarks, links and labels are kept in each file.</Note>
      <AttachedFilesNote docId={docId} />
      <NewFileNotices docId={docId} />
    </ToolDialog>
  );
}

interface SplitRuleFieldsProps {
  choices: SplitChoices;
  error: string | undefined;
  onChange(choices: SplitChoices): void;
}

/**
 * Holds no state of its own: each edit passes a whole new `SplitChoices` up, and the texts come
 * back as props.
 */
function SplitRuleFields({ choices, error, onChange }: SplitRuleFieldsProps) {
  const group = useId();
  // Only the mode changes. The texts of the other modes are kept, so going back to one finds what
  // was typed there.
  const choose = (mode: SplitMode) => () => onChange({ ...choices, mode });
  const radioOf = (mode: SplitMode) => ({ radio: group, checked: choices.mode === mode, onChange: choose(mode) });
  // The one error text serves all modes, so only the field of the chosen mode is marked invalid.
  // Focus on another field chooses its mode first, which is why the handler for typing need not
  // set it.
  const fieldOf = (mode: SplitMode) => ({
    'aria-invalid': choices.mode === mode && Boolean(error),
    ...fieldOfRadio(choices.mode === mode, choose(mode)),
  });
  // `mode` is left out because it is no free text. The values stay strings, so a half-typed "2."
  // or an empty field is kept as it is and judged by `inputProblem`.
  const textOf = (key: Exclude<keyof SplitChoices, 'mode'>) => ({
    value: choices[key],
    onChange: (event: ChangeEvent<HTMLInputElement>) => onChange({ ...choices, [key]: event.target.value }),
  });
  return (
    <div className="stack">
      <Section title="Split by">
        <div className="inline">
          <Check {...radioOf('every')} label="Number of pages" />
          <NumberInput {...textOf('every')} aria-label="Pages per file" min={1} {...fieldOf('every')} />
          <span>per file</span>
        </div>
        <div className="inline">
          <Check {...radioOf('size')} label="File size up to" />
          <NumberInput
            {...textOf('megabytes')}
            aria-label="Largest file size in MB"
            min={LEAST_MEGABYTES}
            step={0.5}
            {...fieldOf('size')}
          />
          <span>MB (estimated)</span>
        </div>
        <div className="inline">
          <Check {...radioOf('bookmarks')} label="Top-level bookmarks (one file per bookmark)" />
        </div>
        <div className="inline">
          <Check {...radioOf('before')} label="Before pages" />
          <input {...textOf('before')} aria-label="Split before pages" placeholder="5, 12" {...fieldOf('before')} />
        </div>
        <ErrorText>{error}</ErrorText>
      </Section>
      <Field label="File names" stacked>
        <input
          {...textOf('pattern')}
          aria-label="File name pattern"
          placeholder={choices.mode === 'bookmarks' ? '{bookmark}' : '{name} - part {n}'}
        />
        <small>{'{name} file name, {n} part number, {bookmark}, {first} and {last} page.'}</small>
      </Field>
    </div>
  );
}

/**
 * Pages 3 to 3 give "p. 3", and 3 to 7 give "pp. 3-7". The size is left out only when there is no
 * estimate; an estimate of 0 would still be shown.
 */
function entryOf({ name, first, last, estimatedBytes, oversize }: SplitPart): FileEntry {
  const pages = first === last ? `p. ${first}` : `pp. ${first}-${last}`;
  const size = estimatedBytes === undefined ? '' : ` · ~${roughSize(estimatedBytes)}`;
  return { name, note: pages + size, tone: oversize ? 'warning' : undefined };
}

/**
 * Parts of an earlier plan stay listed while the next is worked out, so the waiting text appears
 * only when there are none yet. `isDue` is false after a problem or a refusal, when no files are
 * on their way.
 */
function PlanList({ parts, isDue }: { parts: SplitPart[] | undefined; isDue: boolean }) {
  return (
    <div className="plan">
      <h3 className="panel-title" aria-live="polite">
        {parts ? groupedPlural(parts.length, 'file') : 'Files'}
      </h3>
      {parts ? (
        <FileList label="Files to create" entries={parts.map(entryOf)} />
      ) : (
        <div role="group" aria-label="Files to create" className="box">
          <EmptyState icon={Files}>{isDue ? 'Working out the files…' : 'The files will be listed here.'}</EmptyState>
        </div>
      )}
    </div>
  );
}

/**
 * `count` is the number of parts that the plan marks as oversize. They are a notice and no
 * problem, so they do not hold back the split.
 */
function OversizeNotice({ count }: { count: number }) {
  if (!count) return null;
  // Verb and pronoun follow the count: "is" and "its" for 1, "are" and "their" from 2 on.
  const [are, their] = count === 1 ? ['is', 'its'] : ['are', 'their'];
  return (
    <Notice>
      {groupedPlural(count, 'page')} alone {are} larger than the limit and will be saved on {their} own.
    </Notice>
  );
}
