// The passwords and permissions of a document that is to be protected.
import { useState } from 'react';
import type { EncryptionDecision } from '../../../../shared/documents';
import { PERMISSION_KEYS, PERMISSION_LABELS } from '../../../../shared/permissions';
import { DialogForm } from '../../../kit/dialogs/DialogForm';
import { Check, Field, Section } from '../../../kit/forms';
import { Note } from '../../../kit/messages';
import { decisionOf, FIRST_CHOICES, problemOf, type NewPassword, type PasswordChoices } from './passwordChoices';

export function AddPasswordForm({ close }: { close(decision?: EncryptionDecision): void }) {
  const [choices, setChoices] = useState(FIRST_CHOICES);
  const [error, setError] = useState<string | null>(null);
  const { open, owner, permissions } = choices;

  function choose(changed: Partial<PasswordChoices>): void {
    setChoices({ ...choices, ...changed });
    setError(null);
  }

  function submit(): void {
    const problem = problemOf(choices);
    if (problem) setError(problem);
    else close(decisionOf(choices));
  }

  return (
    <DialogForm action="Protect and save" error={error} onAction={submit} onClose={close}>
      <Check
        label="Require a password to open the document"
        checked={open.wanted}
        onChange={wanted => choose({ open: { ...open, wanted } })}
      />
      {open.wanted && (
        <PasswordFields
          labels={['Open password', 'Confirm open password']}
          placeholders={['Password', 'Confirm password']}
          autoFocus={!open.text}
          password={open}
          onChange={changed => choose({ open: changed })}
        />
      )}
      <Check
        label="Restrict printing, copying and editing"
        help="A separate permissions password is needed to change these restrictions."
        checked={owner.wanted}
        onChange={wanted => choose({ owner: { ...owner, wanted } })}
      />
      {owner.wanted && (
        <>
          <PasswordFields
            labels={['Permissions password', 'Confirm permissions password']}
            password={owner}
            onChange={changed => choose({ owner: changed })}
          />
          <Section title="Allowed actions">
            <div className="pair">
              {PERMISSION_KEYS.map(key => (
                <Check
                  key={key}
                  label={PERMISSION_LABELS[key]}
                  checked={permissions[key]}
                  onChange={allowed => choose({ permissions: { ...permissions, [key]: allowed } })}
                />
              ))}
            </div>
          </Section>
          <Note>Restrictions are honoured by PDF readers that respect them. They do not stop determined copying.</Note>
        </>
      )}
      <Note>
        The saved file is encrypted with AES 256-bit. You keep editing normally; encryption is applied when the file is saved.
      </Note>
      {open.wanted && <Note>Backups of earlier versions on this computer stay unprotected.</Note>}
    </DialogForm>
  );
}

interface PasswordFieldsProps {
  labels: [string, string];
  placeholders?: [string, string];
  autoFocus?: boolean;
  password: NewPassword;
  onChange(password: NewPassword): void;
}

function PasswordFields({ labels, placeholders = labels, autoFocus, password, onChange }: PasswordFieldsProps) {
  return (
    <div className="pair">
      {(['text', 'repeated'] as const).map((part, index) => (
        <Field key={part} label={labels[index]!} stacked>
          <input
            type="password"
            autoComplete="off"
            autoFocus={autoFocus && index === 0}
            placeholder={placeholders[index]}
            value={password[part]}
            onChange={event => onChange({ ...password, [part]: event.target.value })}
          />
        </Field>
      ))}
    </div>
  );
}
