// Lets the person pick a saved signature or saved initials, or make new ones.
import { Trash2 } from 'lucide-react';
import type { SignItem } from '../../../../shared/requests';
import { Button, IconButton } from '../../../kit/Button';
import { openSharedDialog } from '../../../kit/dialogs/sharedDialogs';
import {
  loadSignStore,
  pictureUrl,
  removeSignItem,
  usableItems,
  useSignStore,
} from '../../../services/annotations/pictures/signStore';
import type { SignKind } from '../placing';
import { SignatureDialog } from './SignatureDialog';
import './signatures.css';

/** Nothing when the dialog is closed first, even though an item that was being made then is still kept. */
export async function chooseSignature(kind: SignKind): Promise<SignItem | undefined> {
  await loadSignStore();
  const hasSaved = usableItems(useSignStore.getState()).some(item => item.kind === kind);
  const picked = hasSaved ? await pick(kind) : 'new';
  return picked === 'new' ? create(kind) : picked;
}

async function pick(kind: SignKind): Promise<SignItem | 'new' | undefined> {
  let picked: SignItem | 'new' | undefined;
  await openSharedDialog(kind === 'initials' ? 'Your initials' : 'Your signatures', close => (
    <SignaturePicker kind={kind} close={close} onPick={choice => (picked = choice)} />
  ));
  return picked;
}

async function create(kind: SignKind): Promise<SignItem | undefined> {
  let made: SignItem | undefined;
  await openSharedDialog(
    `Create ${kind}`,
    close => <SignatureDialog kind={kind} close={close} onDone={item => (made = item)} />,
    { wide: true },
  );
  return made;
}

function SignaturePicker({ kind, close, onPick }: { kind: SignKind; close(): void; onPick(choice: SignItem | 'new'): void }) {
  const items = usableItems(useSignStore()).filter(item => item.kind === kind);
  function closeWith(choice: SignItem | 'new'): void {
    onPick(choice);
    close();
  }
  return (
    <>
      <div className="body" role="group" aria-label={`Saved ${kind}`}>
        {items.map(item => (
          <div key={item.id} className="saved-signature">
            <Button className="signature-paper" aria-label={`Use ${item.name}`} onClick={() => closeWith(item)}>
              <img src={pictureUrl(item)} alt={item.name} />
            </Button>
            <IconButton label={`Delete ${item.name}`} title={`Delete saved ${kind}`} onClick={() => removeSignItem(item.id)}>
              <Trash2 />
            </IconButton>
          </div>
        ))}
      </div>
      <footer>
        <Button onClick={close}>Cancel</Button>
        <Button className="primary" onClick={() => closeWith('new')}>
          New {kind}
        </Button>
      </footer>
    </>
  );
}
