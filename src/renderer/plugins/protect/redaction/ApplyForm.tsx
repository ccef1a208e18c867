// "Apply redactions": lists the marks, lets some be taken back, and removes what lies under the others.
import { SquareDashed } from 'lucide-react';
import { useEffect, useEffectEvent, useState } from 'react';
import type { RedactApplyProgress, RedactionMark, RedactionOptions } from '../../../../shared/operations/redact';
import { pageCountText, plural } from '../../../../shared/plural';
import { mayOpenDialog } from '../../../app/mayOpenDialog';
import type { PluginContext } from '../../../host/types';
import { Button } from '../../../kit/Button';
import { Select, type Option } from '../../../kit/choices';
import { DialogForm } from '../../../kit/dialogs/DialogForm';
import { openDialog } from '../../../kit/dialogs/openDialog';
import { useAttempt } from '../../../kit/dialogs/useAttempt';
import { Check, Field, Section } from '../../../kit/forms';
import { EmptyState, Notice } from '../../../kit/messages';
import { isSecondClick } from '../../../kit/presses';
import { sendFieldFonts, useLackingLetter } from '../../../services/fonts/fieldFonts';
import { queueOf } from '../../../state/engine';
import { makePermanentAtSave } from '../permanence';
import { unmarkedText, unsureText } from './appliedText';
import { HiddenWordsNotice } from './HiddenWordsNotice';
import { pagesAmong, RowList } from './RowList';
import { tellRedaction } from './tellRedaction';

const USUAL_OVERLAY = 'Redacted';
const LONGEST_OVERLAY = 40;

type Choices = Required<RedactionOptions> & { overlay: boolean };

const FIRST_CHOICES: Choices = {
  blackBoxes: true,
  overlay: false,
  overlayText: '',
  images: 'pixels',
  lineArt: 'covered',
  removeAnnotations: true,
};

interface ApplyOptions {
  /** By a search, which may have missed some: who applies its marks at once hasn't been told there yet. */
  areFound?: boolean;
}

export async function applyRedactions(context: PluginContext, docId: string, options?: ApplyOptions): Promise<void> {
  if (!(await mayOpenDialog(docId))) return;
  const render = (close: () => void) => <ApplyForm context={context} docId={docId} close={close} {...options} />;
  await openDialog('Apply redactions', render, { wide: true });
}

interface ApplyFormProps extends ApplyOptions {
  context: PluginContext;
  docId: string;
  close(): void;
}

function ApplyForm({ context, docId, close, areFound }: ApplyFormProps) {
  const { engine, ui } = context;
  const [marks, setMarks] = useState<RedactionMark[]>();
  const [choices, setChoices] = useState(FIRST_CHOICES);
  const [progress, setProgress] = useState<RedactApplyProgress>();
  const lacking = useLackingLetter(engine, docId, choices.overlayText);
  const { busy, error, attempt } = useAttempt(ui.toast);

  const loadMarks = async () => setMarks(await engine.call('redact.marks', { docId }));
  const onOpen = useEffectEvent(() => void attempt(loadMarks));
  useEffect(() => onOpen(), []);

  const remove = (ids: string[] | 'all') =>
    attempt(() =>
      queueOf(docId)
        .change(() => engine.call('redact.removeMarks', { docId, ids }))
        .then(loadMarks),
    );

  async function apply(): Promise<void> {
    const onProgress = (data: unknown) => setProgress(data as RedactApplyProgress);
    await sendFieldFonts(engine, docId, choices.overlayText);
    const applying = queueOf(docId).change(() =>
      engine.call('redact.apply', { docId, options: optionsOf(choices) }, { onProgress }),
    );
    const report = await applying.finally(() => setProgress(undefined));
    if (!report.applied) throw new Error('There are no redaction marks to apply.');
    makePermanentAtSave(docId, report);
    await tellRedaction(context, docId, report);
    close();
  }

  const unmarked = [...new Set(marks?.flatMap(mark => mark.unmarked ?? []))];
  const unsure = marks?.flatMap(({ pageIndex, isUnsure }) => (isUnsure ? pageIndex : [])) ?? [];
  return (
    <DialogForm
      action={`Apply ${marks?.length ? plural(marks.length, 'redaction') : 'redactions'}`}
      destroys
      busy={busy}
      progress={progress && `Redacted ${progress.page} of ${progress.pages} pages…`}
      stoppable={!marks}
      disabled={!marks?.length}
      error={error}
      onAction={() => attempt(apply)}
      onClose={close}
    >
      <Marks marks={marks} onRemove={remove} />
      {areFound && <HiddenWordsNotice docId={docId} isAnswered isFree={!busy} />}
      {unsure.length > 0 && <Notice>{unsureText(unsure)}</Notice>}
      {choices.removeAnnotations && unmarked.length > 0 && <Notice>{unmarkedText(unmarked)}</Notice>}
      <Options choices={choices} lacking={lacking} onChange={changed => setChoices({ ...choices, ...changed })} />
      <Notice>
        Applying removes the marked content from this document. After you save, undo history and recovery copies are cleared so it
        cannot be brought back.
      </Notice>
    </DialogForm>
  );
}

function optionsOf({ overlay, overlayText, ...options }: Choices): RedactionOptions {
  return overlay && options.blackBoxes ? { ...options, overlayText: overlayText.trim() || USUAL_OVERLAY } : options;
}

function Marks({ marks, onRemove }: { marks: RedactionMark[] | undefined; onRemove(ids: string[] | 'all'): void }) {
  if (!marks?.length) {
    return (
      <EmptyState icon={SquareDashed}>
        {marks ? 'No redaction marks yet. Mark text with Find and redact, or an area with Mark area.' : 'Loading marks…'}
      </EmptyState>
    );
  }
  return (
    <>
      <div className="inline redaction-head">
        <h3 className="panel-title">
          {plural(marks.length, 'mark')} on {pageCountText(pagesAmong(marks))}
        </h3>
        <Button className="link" onClick={() => onRemove('all')}>
          Remove all marks
        </Button>
      </div>
      <RowList label="Redaction marks" items={marks}>
        {({ id, pageIndex, text }) => (
          <>
            <small className="muted">Page {pageIndex + 1}</small>
            <span className={text ? 'cut' : 'cut muted'} dir="auto" title={text}>
              {text || 'Area without text'}
            </span>
            <Button
              className="link"
              aria-label={`Remove mark on page ${pageIndex + 1}`}
              // The second click of a double click would take the next mark, which has moved up.
              onClick={click => (isSecondClick(click) && click.detail < 3) || onRemove([id])}
            >
              Remove
            </Button>
          </>
        )}
      </RowList>
    </>
  );
}

const IMAGE_CHOICES: Option<Choices['images']>[] = [
  ['pixels', 'Blank the covered pixels'],
  ['remove', 'Remove the whole image'],
  ['none', 'Leave images unchanged'],
];

function Options({
  choices,
  lacking,
  onChange,
}: {
  choices: Choices;
  lacking?: string;
  onChange(changed: Partial<Choices>): void;
}) {
  const showsText = choices.overlay && choices.blackBoxes;
  return (
    <Section title="Options">
      <Check
        label="Fill redacted areas with black boxes"
        help="When off, the areas are left blank."
        checked={choices.blackBoxes}
        onChange={blackBoxes => onChange({ blackBoxes })}
      />
      <div className="inline">
        <Check
          label="Show text on the boxes"
          checked={showsText}
          disabled={!choices.blackBoxes}
          onChange={overlay => onChange({ overlay })}
        />
        <input
          aria-label="Overlay text"
          placeholder={USUAL_OVERLAY}
          maxLength={LONGEST_OVERLAY}
          disabled={!showsText}
          value={choices.overlayText}
          onChange={event => onChange({ overlayText: event.target.value })}
        />
      </div>
      {showsText && lacking && <Notice>The boxes can’t show “{lacking}”: the fonts here lack it.</Notice>}
      <Field label="Images under marks">
        <Select options={IMAGE_CHOICES} value={choices.images} onChange={images => onChange({ images })} />
      </Field>
      {choices.images === 'none' && (
        <Notice>The file keeps what images show under the marks. On a scanned page, that includes the words.</Notice>
      )}
      <Check
        label="Remove lines and shapes under marks"
        checked={choices.lineArt !== 'none'}
        onChange={isTicked => onChange({ lineArt: isTicked ? 'covered' : 'none' })}
      />
      <Check
        label="Remove comments and form fields under marks"
        checked={choices.removeAnnotations}
        onChange={removeAnnotations => onChange({ removeAnnotations })}
      />
    </Section>
  );
}
