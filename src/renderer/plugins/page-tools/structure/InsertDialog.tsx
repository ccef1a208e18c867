// "Insert pages": the pages of PDF and picture files, or blank ones.
import { useState } from 'react';
import type { PageInfo } from '../../../../shared/documents';
import type { PageSize } from '../../../../shared/operations/pages';
import type { PaperName } from '../../../../shared/paperSizes';
import { Radios, Select, type Option } from '../../../kit/choices';
import { useBusy } from '../../../kit/dialogs/useBusy';
import { useErrorLine } from '../../../kit/dialogs/useErrorLine';
import { Check, Field } from '../../../kit/forms';
import { NumberInput } from '../../../kit/inputs';
import { ErrorText } from '../../../kit/messages';
import { insertFiles } from '../../../services/pages/commands/insertFiles';
import { insertBlankPages, roundedSize } from '../../../services/pages/commands/pageCommands';
import type { FileToInsert } from '../../../services/pages/commands/sourceFiles';
import { toast } from '../../../state/ui';
import { ORIENTATION_OPTIONS, PAPER_OPTIONS } from '../parts/controls';
import { ToolDialog } from '../parts/ToolDialog';
import { isPlainRange, wholeNumber } from '../parts/typedNumbers';
import { paperSize, type Orientation } from '../parts/units';
import type { ToolProps } from '../ToolProps';
import { FileField } from './FileField';
import { usePosition } from './usePosition';

/**
 * Used for the check, its message and the input's upper limit, which must agree.
 */
const MOST_BLANK_PAGES = 500;
/**
 * The value of each option goes straight into `isBlank`.
 */
const SOURCES: Option<boolean>[] = [
  [false, 'From a file (PDF or image)'],
  [true, 'Blank pages'],
];

/**
 * The choices for both sources are held together, so what was typed for files is still there after
 * a switch to blank pages and back.
 */
interface Choices {
  isBlank: boolean;
  files: FileToInsert[];
  /** Holds for each of the files. */
  range: string;
  fitsImages: boolean;
  blankCount: string;
  paper: PaperName | 'same';
  orientation: Orientation;
}

/**
 * The component overrides `isBlank` at the start. The orientation has no effect while the paper is
 * 'same'.
 */
const DEFAULTS: Choices = {
  isBlank: false,
  files: [],
  range: '',
  fitsImages: false,
  blankCount: '1',
  paper: 'same',
  orientation: 'portrait',
};

/** What is wrong with the pages that are to come in. */
function problemWith({ isBlank, range, blankCount }: Choices): string {
  // Only the source that is shown is checked: an unreadable range doesn't hold back blank pages.
  // That no file has been chosen is no message here; it only keeps the button disabled.
  if (isBlank) return wholeNumber(blankCount, 1, MOST_BLANK_PAGES) ? '' : `Insert between 1 and ${MOST_BLANK_PAGES} blank pages.`;
  return isPlainRange(range) ? '' : 'Use page numbers like 1-3, 7.';
}

/**
 * With 'same' the reference page gives the size, rounded, and the chosen orientation is ignored.
 */
function targetSize({ paper, orientation }: Choices, reference: PageInfo): PageSize {
  return paper === 'same' ? roundedSize(reference) : paperSize(paper, orientation);
}

/** Answers whether the pages have arrived. */
async function insert(
  docId: string,
  at: number,
  choices: Choices,
  size: PageSize,
  tell: (failure: string) => void,
): Promise<boolean> {
  // The plain Number relies on problemWith: the button is enabled only when the text is a whole
  // number from 1 to 500.
  if (choices.isBlank) return insertBlankPages(docId, at, Number(choices.blankCount), size);
  // The size matters for files only when images are to be fitted to it; otherwise no size is
  // handed on and the paper choice is without effect.
  const options = { pages: choices.range.trim(), fitTo: choices.fitsImages ? size : undefined, announce: true, tell };
  return (await insertFiles(docId, at, choices.files, options)) !== null;
}

/**
 * Only the first choice differs: the radio buttons are still there, so one can switch to files.
 */
export function InsertBlankDialog(props: ToolProps) {
  return <InsertDialog {...props} blank />;
}

/**
 * Brings together the choices, the place from usePosition and a failure told by the engine. `at`
 * is the gap that the position row starts with, and insertAndClose uses whatever gap the row gives
 * at the click.
 */
export function InsertDialog({ tab, close, at, blank = false }: ToolProps & { blank?: boolean }) {
  const { docId, pages } = tab.info;
  // `blank` counts only when the dialog is first shown; after that the radio buttons decide.
  const [choices, setChoices] = useState({ ...DEFAULTS, isBlank: blank });
  const { error: refusal, setError: setRefusal, tell } = useErrorLine(toast);
  const { gap, element: position } = usePosition(tab, at);
  const { busy, run } = useBusy();
  const { isBlank, files, fitsImages, paper } = choices;
  // The page in front of the gap lends its size: for gap 4 that is page 4. Page 1 steps in both
  // for gap 0, which has no page in front, and for null, while the page number is wrong. That is
  // why this is || and not ??.
  const referenceNumber = gap || 1;
  const problem = problemWith(choices);
  // What is wrong with the input goes before an earlier failure. One element serves both sources,
  // of which only one is shown.
  const error = <ErrorText>{problem || refusal}</ErrorText>;

  // Merges into the latest choices, so a caller names only what changes. The failure belonged to
  // the earlier choices and goes.
  function change(patch: Partial<Choices>): void {
    setChoices(before => ({ ...before, ...patch }));
    setRefusal('');
  }

  async function insertAndClose(): Promise<void> {
    // The button is disabled in this case; the check also narrows the type for the call below.
    if (gap === null) return;
    // Otherwise the failure of the last try would still stand there during this one.
    setRefusal('');
    // The index is one less than the page number, so gap 4 reads pages[3]. The size is worked out
    // in any case, and insert uses it only for blank pages or fitted images. After a failure the
    // dialog stays open with its choices.
    if (await insert(docId, gap, choices, targetSize(choices, pages[referenceNumber - 1]!), tell)) close();
  }

  return (
    <ToolDialog
      title="Insert pages"
      action="Insert"
      disabled={gap === null || Boolean(problem) || !(isBlank || files.length)}
      busy={busy}
      onAction={() => run(insertAndClose)}
      onClose={close}
    >
      <div role="radiogroup" aria-label="Insert" className="choices">
        <Radios options={SOURCES} value={isBlank} onChange={isBlank => change({ isBlank })} />
      </div>
      {isBlank ? (
        <Field label="Number of pages">
          <div className="inline">
            <NumberInput
              min={1}
              max={MOST_BLANK_PAGES}
              aria-invalid={Boolean(problem)}
              value={choices.blankCount}
              onChange={event => change({ blankCount: event.target.value })}
            />
          </div>
          {error}
        </Field>
      ) : (
        <>
          <FileField label="File" files={files} onChange={chosen => change({ files: chosen })} />
          <Field label="Pages of the file">
            <input
              placeholder="All"
              aria-invalid={Boolean(problem || refusal)}
              value={choices.range}
              onChange={event => change({ range: event.target.value })}
            />
            {problem || refusal ? error : <small>Leave empty for all pages.</small>}
          </Field>
          <Field label="Images">
            <Check
              label="Fit images to the page size below"
              checked={fitsImages}
              onChange={isTicked => change({ fitsImages: isTicked })}
            />
          </Field>
        </>
      )}
      {(isBlank || fitsImages) && (
        <Field label="Page size">
          <div className="inline">
            <Select
              label="Page size"
              options={[['same', `Same as page ${referenceNumber}`], ...PAPER_OPTIONS]}
              value={paper}
              onChange={chosen => change({ paper: chosen })}
            />
            {paper !== 'same' && (
              <Select
                label="Orientation"
                options={ORIENTATION_OPTIONS}
                value={choices.orientation}
                onChange={orientation => change({ orientation })}
              />
            )}
          </div>
        </Field>
      )}
      {position}
    </ToolDialog>
  );
}
