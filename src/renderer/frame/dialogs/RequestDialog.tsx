// Draws the window's one pending question.
import { useMemo, useState } from 'react';
import { RESTORED, RESTRICTED, UNEXPECTED } from '../../app/questions';
import { Button } from '../../kit/Button';
import { Dialog } from '../../kit/dialogs/Dialog';
import { PluginBoundary } from '../../kit/PluginBoundary';
import { UnappliedMarksNotice } from '../../services/export/UnappliedMarksNotice';
import type { UiRequest } from '../../state/ui';
import { PrintOptionsForm } from './PrintOptionsForm';

const BODIES = { prompt: Prompt, confirm: Confirm, close: Close, encryption: Encryption, print: Print, dialog: Content };

export function RequestDialog({ request }: { request: UiRequest }) {
  const Body = BODIES[request.kind];
  // Built afresh for each question, also under the same title: a password typed for one must not stand in the next.
  const key = useMemo(() => crypto.randomUUID(), [request]);
  return (
    <Dialog key={key} title={request.title} className={`asks-${request.kind}`} onClose={() => request.resolve(null)}>
      <Body {...request} />
    </Dialog>
  );
}

/** `content`, where there is one, tells what the question is about. */
function Prompt({ title, initial = '', content, resolve }: UiRequest) {
  const [text, setText] = useState(initial);
  return (
    <form
      onSubmit={event => {
        event.preventDefault();
        resolve(text);
      }}
    >
      <div className="body">
        {content && <p className="muted cut">{content}</p>}
        <input
          type={/password/i.test(title) ? 'password' : 'text'}
          aria-label={title}
          autoComplete="off"
          autoFocus
          value={text}
          onFocus={event => event.target.select()}
          onChange={event => setText(event.target.value)}
        />
      </div>
      <footer>
        <Button onClick={() => resolve(null)}>Cancel</Button>
        <Button type="submit" className="primary">
          Continue
        </Button>
      </footer>
    </form>
  );
}

function Confirm({ initial, resolve }: UiRequest) {
  const isExpected = initial !== UNEXPECTED;
  return (
    <footer>
      <Button autoFocus={!isExpected} onClick={() => resolve(null)}>
        Cancel
      </Button>
      <Button className="primary" autoFocus={isExpected} onClick={() => resolve('yes')}>
        Continue
      </Button>
    </footer>
  );
}

function Close({ initial: docId, resolve }: UiRequest) {
  return (
    <>
      <div className="body">
        <p>Your changes have not been saved.</p>
        {/* What the save answers is gone with the window. */}
        <UnappliedMarksNotice docId={docId!} />
      </div>
      <footer>
        <Button onClick={() => resolve(null)}>Cancel</Button>
        <Button onClick={() => resolve('discard')}>Don't save</Button>
        <Button className="primary" autoFocus onClick={() => resolve('save')}>
          Save
        </Button>
      </footer>
    </>
  );
}

const IS_RESTRICTED =
  'This file opens without a password, but restricts what may be done with it. Keeping that needs the owner password, which only ' +
  'its maker may know. Without it, remove the protection: your changes are saved, and the file opens as before.';

function Encryption({ initial, resolve }: UiRequest) {
  return (
    <>
      <p className="body">
        {initial === RESTRICTED
          ? IS_RESTRICTED
          : 'Choose how to protect the saved file. Keeping protection needs the existing passwords.'}
      </p>
      <footer>
        <Button onClick={() => resolve(null)}>Cancel</Button>
        <Button onClick={() => resolve('remove')}>Remove protection</Button>
        <Button onClick={() => resolve('set')}>Set new password</Button>
        <Button className="primary" autoFocus disabled={initial === RESTORED} onClick={() => resolve('keep')}>
          Keep protection
        </Button>
      </footer>
    </>
  );
}

function Print({ initial, resolve }: UiRequest) {
  return <PrintOptionsForm pageCount={Number(initial)} onAnswer={choice => resolve(choice && JSON.stringify(choice))} />;
}

function Content({ content, resolve }: UiRequest) {
  return (
    <>
      <div className="body">
        <PluginBoundary name="This dialog">{content}</PluginBoundary>
      </div>
      <footer>
        <Button onClick={() => resolve('yes')}>Close</Button>
      </footer>
    </>
  );
}
