// The screens of saving into a folder, which take the place of a dialog's choices: the list to review, and the summary.
import { TriangleAlert } from 'lucide-react';
import { useEffect, useRef } from 'react';
import { useStore } from 'zustand';
import type { PlannedFile } from '../../../../shared/files';
import { bridge } from '../../../bridge';
import { Button } from '../../../kit/Button';
import { Dialog } from '../../../kit/dialogs/Dialog';
import { ErrorText, Note, Notice, Working } from '../../../kit/messages';
import { groupedPlural } from '../../../services/pages/pageTexts';
import { FileList, type FileEntry } from '../parts/FileList';
import type { FolderSave, PlanStep } from './FolderSave';
import { useSaveState } from './useFolderSave';
import './FolderSaveSteps.css';
import { filesWere, isReplaceable, keptLines, takenNote } from './folderTexts';

/**
 * Draws what the store of a `FolderSave` holds: nothing without a step, the list while files are
 * reviewed or saved, and the summary once all are written. The buttons call `review`, `write`,
 * `back` and `stop`, and the next screen follows from the store, not from the buttons themselves.
 * After a failure the same list comes back, with the saved files first and the rest planned again.
 */
interface ScreenProps {
  save: FolderSave;
  onClose(): void;
}

/**
 * Answers null as long as there is no step, which leaves the place to the dialog's own choices.
 */
export function FolderSaveSteps({ title, save, onClose }: ScreenProps & { title: string }) {
  const step = useStore(save.store, state => state.step);
  if (!step) return null;
  // While saving, Cancel and the dialog's own closing only stop the making of the files. The
  // dialog stays, and `write` then leads back to the list.
  const leave = step.kind === 'saving' ? () => save.stop() : onClose;
  return (
    // Until all is saved, it stands for the choices of the dialog whose place it takes.
    <Dialog title={title} wide clickBesideCloses={step.kind === 'done'} className="page-tool folder-save" onClose={leave}>
      {step.kind === 'done' ? <Summary save={save} onClose={leave} /> : <Review save={save} step={step} onClose={leave} />}
    </Dialog>
  );
}

function Review({ save, step, onClose }: ScreenProps & { step: PlanStep }) {
  const { asking, writing, error, saved } = useSaveState(save);
  const { files, folderName } = step.plan;
  // Saving keeps the plan in its step, so the list stays on the screen with its buttons held.
  const isSaving = step.kind === 'saving';
  // While another folder is being chosen, the list on the screen is not the one that counts.
  const isHeld = isSaving || asking;
  const primary = useRef<HTMLButtonElement>(null);
  // A disabled button cannot take the focus, so it is given again when the hold ends, and also
  // when a new plan arrives.
  useEffect(() => primary.current!.focus(), [step, isHeld]);
  // After 2 of 5 files were saved, this gives two rows marked Saved and then the three of the new
  // plan. A free name has no note, and spreading undefined adds nothing.
  const entries: FileEntry[] = [
    ...saved.map(({ name }): FileEntry => ({ name, tag: 'Saved', tone: 'success' })),
    ...files.map((file): FileEntry => ({ name: file.name, ...takenNote(file), tone: file.exists ? 'warning' : undefined })),
  ];

  // Back is there only until a first file is saved, because `back` drops the waiting files but
  // leaves the saved ones in the store. Replace needs at least one replaceable file. When the only
  // taken name is a locked one, Keep both stands alone. Keep both and the plain Save are the same
  // call, since a free name needs no number.
  return (
    <>
      <div className="body">
        <div className="inline lead">
          <p>
            {saved.length > 0 && `${groupedPlural(saved.length, 'file is', 'files are')} saved. `}
            {files.length === 1 ? 'This file' : `These ${files.length.toLocaleString()} files`} will be saved in{' '}
            <strong>{folderName}</strong>.
          </p>
          <Button disabled={isHeld} onClick={() => save.review(step.job, true)}>
            Change folder…
          </Button>
        </div>
        <ErrorText>{error}</ErrorText>
        <Clashes files={files} />
        <FileList label="Files to save" entries={entries} />
        <Note>
          {saved.length
            ? 'The files marked Saved are in the folder. The others are not saved yet.'
            : 'Nothing has been saved yet.'}
        </Note>
      </div>
      <footer>
        <div className="footer-start">
          {saved.length === 0 && (
            <Button disabled={isHeld} onClick={() => save.back()}>
              Back
            </Button>
          )}
          {isSaving && <SaveProgress save={save} />}
        </div>
        <Button disabled={writing} onClick={() => onClose()}>
          {saved.length ? 'Close' : 'Cancel'}
        </Button>
        {files.some(isReplaceable) && (
          <Button disabled={isHeld} onClick={() => save.write(step, false)}>
            Replace
          </Button>
        )}
        <Button ref={primary} className="primary" disabled={isHeld} onClick={() => save.write(step, true)}>
          {files.some(file => file.exists) ? 'Keep both' : `Save ${groupedPlural(files.length, 'file')}`}
        </Button>
      </footer>
    </>
  );
}

/**
 * Subscribes to the progress alone, so a new text draws this line again and not the whole list.
 */
function SaveProgress({ save }: { save: FolderSave }) {
  return <Working progress={useStore(save.store, state => state.progress)} />;
}

/**
 * Warns of taken names above the list, in two parts: the files that Replace would overwrite, and
 * those that stay in either case.
 */
function Clashes({ files }: { files: PlannedFile[] }) {
  const replaceable = files.filter(isReplaceable).length;
  const kept = keptLines(files);
  // With only locked files the notice still appears, but without the paragraph on Keep both and
  // Replace.
  if (!replaceable && !kept.length) return null;
  const noun = replaceable === 1 ? 'file' : 'files';
  return (
    <div role="status" className="notice clashes">
      <TriangleAlert />
      <div>
        {replaceable > 0 && (
          <p>
            <strong>
              {replaceable === 1
                ? 'A file with one of these names is'
                : `${replaceable.toLocaleString()} files with these names are`}
            </strong>{' '}
            already in this folder. Keep both saves the new {noun} with a number added. Replace puts the new {noun} in place of
            the old.
          </p>
        )}
        {kept.map(line => (
          <p key={line}>{line}</p>
        ))}
      </div>
    </div>
  );
}

/**
 * Shown only after the last waiting file was written, so there is at least one saved file whose
 * handle "Show in folder" can use. A failure to show it is ignored, since the files are saved
 * anyway.
 */
function Summary({ save, onClose }: ScreenProps) {
  const { saved, replaced } = useSaveState(save);
  // The folder can be changed between two attempts. With two files in one folder and three in
  // another, the text says "2 folders" and each row names its own.
  const folders = [...new Set(saved.map(file => file.folderName))];
  const isOneFolder = folders.length === 1;
  const entries = saved.map(({ name, folderName, oversize }): FileEntry => ({
    name,
    note: isOneFolder ? undefined : `In ${folderName}`,
    ...(oversize && { tag: 'Above the size limit', tone: 'warning' }),
  }));
  // Counts over all attempts, as `saved` does.
  const tooLarge = saved.filter(file => file.oversize).length;
  return (
    <>
      <div className="body">
        <p role="status" className="lead">
          Saved {groupedPlural(saved.length, 'file')} in{' '}
          {isOneFolder ? <strong>{folders[0]}</strong> : `${folders.length} folders`}.
          {replaced > 0 && ` ${filesWere(replaced)} replaced.`}
        </p>
        {tooLarge > 0 && (
          <Notice>{groupedPlural(tooLarge, 'file is', 'files are')} larger than the size limit that you chose.</Notice>
        )}
        <FileList label="Saved files" entries={entries} />
      </div>
      <footer>
        <Button onClick={() => bridge.reveal(saved[0]!.handle).catch(() => {})}>Show in folder</Button>
        <Button className="primary" autoFocus onClick={() => onClose()}>
          Done
        </Button>
      </footer>
    </>
  );
}
