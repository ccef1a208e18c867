// "Reduce file size": tries the settings on a copy, and changes the document only when that comes out smaller.
import { useEffect, useRef, useState } from 'react';
import type { ReduceProgress, ReduceResult } from '../../../shared/operations/optimize';
import { settingsProblem } from '../../../shared/reduceSettings';
import { wasCancelled } from '../../engine-client/errors';
import type { PluginContext } from '../../host/types';
import { Button } from '../../kit/Button';
import { DialogForm } from '../../kit/dialogs/DialogForm';
import { openDialog } from '../../kit/dialogs/openDialog';
import { errorText } from '../../kit/errorText';
import { formatBytes } from '../../kit/formatBytes';
import { Progress } from '../../kit/forms';
import { Note } from '../../kit/messages';
import { withIsolatedCopy } from '../../services/isolated-copy/withIsolatedCopy';
import { queueOf } from '../../state/engine';
import { tabFor } from '../../state/store';
import { settingsOf } from './presets';
import { SettingsFields, type Choice } from './SettingsFields';
import './ReduceForm.css';

/**
 * One stage is shown at a time, and each carries just what its screen needs. A run goes from
 * settings to running to done; a cancel or a failure leads back to settings.
 */
type Stage =
  | { kind: 'settings'; error?: string }
  | { kind: 'running'; phase: string; done: number; total: number }
  | { kind: 'done'; result: ReduceResult; canBeUndone: boolean };

/**
 * Steps that can't count their progress leave done and total at 0.
 */
const running = (phase: string, done = 0, total = 0): Stage => ({ kind: 'running', phase, done, total });

export async function reduceSize(context: PluginContext, docId: string): Promise<void> {
  // Takes a turn in the document's queue with a read that only answers true. Without that answer
  // no dialog opens.
  if (!(await queueOf(docId).read(() => true))) return;
  await openDialog('Reduce file size', close => <ReduceForm context={context} docId={docId} close={close} />, { wide: true });
}

/** None for a document that differs from its file. */
function knownSize(docId: string): number | undefined {
  // The size on disk describes the open document only while there is a file behind it and no
  // unsaved change. Otherwise run measures against the size of the copy.
  const tab = tabFor(docId);
  return tab?.file.handle && !tab.info.dirty ? tab.file.size : undefined;
}

function ReduceForm({ context, docId, close }: { context: PluginContext; docId: string; close(): void }) {
  // Kept apart from the stage, so after a cancel or an error the form comes back with the settings
  // that were chosen.
  const [choice, setChoice] = useState<Choice>({ preset: 'Balanced', settings: settingsOf('Balanced') });
  const [stage, setStage] = useState<Stage>({ kind: 'settings' });
  // Holds the controller only while a run may still be stopped. The Cancel button depends on it,
  // but as a ref it redraws nothing by itself: the setStage that follows a change does.
  const underWay = useRef<AbortController>(undefined);
  // Closing the form stops the work on the copy. Once run has emptied the ref there is nothing to
  // abort, so an update of the document that has begun goes on.
  useEffect(() => () => underWay.current?.abort(), []);
  const { settings } = choice;
  const size = knownSize(docId);

  async function run({ signal }: AbortController): Promise<void> {
    // Progress can still arrive after a cancel. Without the check it would put the running screen
    // back over the settings.
    const onProgress = (data: unknown) => {
      const { phase, done, total } = data as ReduceProgress;
      if (!signal.aborted) setStage(running(phase, done, total));
    };
    setStage(running('Preparing a copy'));
    // All trying out happens on the copy, with the copy's own client. A saved, unchanged file
    // gives its own size as the baseline; a document with unsaved changes gives the size of its
    // copy.
    const result = await withIsolatedCopy(context, docId, (client, copy, copySize) =>
      client.call('optimize.reduce', { docId: copy.docId, settings, baselineSize: size ?? copySize }, { signal, onProgress }),
    );
    // A cancelled run ends here with the document untouched. Nothing is awaited between this check
    // and the next line, so no cancel can slip in between them.
    if (signal.aborted) return;
    underWay.current = undefined; // from here on it runs to its end
    // When the result is kept, the document needs no change, so its queue is not entered and there
    // is nothing to undo.
    if (result.kept) return setStage({ kind: 'done', result, canBeUndone: false });
    // Must come after the ref is emptied: this render then finds no controller and shows no Cancel
    // button.
    setStage(running('Updating the document'));
    const { replacements } = result;
    // Unlike the call above, this one goes to the open document's engine, and through its queue.
    // It gets the replacements that were made on the copy, with the same settings.
    const { canBeUndone } = await queueOf(docId).change(() =>
      context.engine.call('optimize.apply', { docId, settings, replacements }),
    );
    setStage({ kind: 'done', result, canBeUndone });
  }

  function start(): void {
    const problem = settingsProblem(settings);
    if (problem) return setStage({ kind: 'settings', error: problem });
    // Each run has its own controller, and the catch below asks that one and not the ref. So a
    // cancelled run that fails late can't push a newer run off the screen.
    const controller = (underWay.current = new AbortController());
    run(controller).catch(error => {
      // A cancellation that didn't come from this controller leads back to the settings with an
      // empty message, for it is no failure to explain.
      if (!controller.signal.aborted) setStage({ kind: 'settings', error: wasCancelled(error) ? '' : errorText(error) });
    });
  }

  /** At once: the copy's worker may take a while to hear of it. */
  function cancel(): void {
    underWay.current?.abort();
    setStage({ kind: 'settings' });
  }

  if (stage.kind === 'done') return <Outcome {...stage} close={close} />;
  if (stage.kind === 'running') {
    return (
      <div className="body">
        <Progress label={stage.phase} done={stage.done} total={stage.total} onCancel={underWay.current && cancel} />
        <Note>The open document is not changed until the result is ready.</Note>
      </div>
    );
  }
  return (
    <DialogForm action="Reduce file size" error={stage.error} onAction={start} onClose={close}>
      <SettingsFields choice={choice} onChange={setChoice} />
      <Note>Current size: {size === undefined ? 'measured when you start (unsaved changes)' : formatBytes(size)}</Note>
    </DialogForm>
  );
}

function Outcome({ result, canBeUndone, close }: Extract<Stage, { kind: 'done' }> & { close(): void }) {
  const { kept, beforeSize, afterSize, imagesFound, imagesReplaced } = result;
  // From 2,000,000 bytes to 1,500,000 the saving is 100 * 500,000 / 2,000,000, so 25%. When
  // nothing was changed it is set to 0, whatever size the attempt came to.
  const figures = {
    Before: formatBytes(beforeSize),
    After: formatBytes(afterSize),
    Saved: `${kept ? 0 : Math.round((100 * (beforeSize - afterSize)) / beforeSize)}%`,
  };
  const images = imagesReplaced ? `${imagesReplaced} of ${imagesFound} images were compressed. ` : '';
  return (
    <>
      <div className="body">
        <dl className="reduce-figures">
          {Object.entries(figures).map(([name, figure]) => (
            <div key={name} className="box">
              <dt className="muted">{name}</dt>
              <dd>{figure}</dd>
            </div>
          ))}
        </dl>
        <p role="status">
          {kept
            ? 'This file is already as small as these settings allow. Nothing was changed.'
            : `${images}Save the document to keep the smaller file.${canBeUndone ? ' Undo restores the original.' : ''}`}
        </p>
      </div>
      <footer>
        <Button className="primary" autoFocus onClick={() => close()}>
          Done
        </Button>
      </footer>
    </>
  );
}
