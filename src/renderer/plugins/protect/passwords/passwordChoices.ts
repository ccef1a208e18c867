// What is chosen in the "Add password" dialog: whether it will do, and the protection that it asks for.
import type { EncryptionDecision } from '../../../../shared/documents';
import { passwordProblem } from '../../../../shared/passwordProblem';
import { permissionsToP, pToPermissions, type Permissions } from '../../../../shared/permissions';

export interface NewPassword {
  wanted: boolean;
  text: string;
  repeated: string;
}

export interface PasswordChoices {
  open: NewPassword;
  owner: NewPassword;
  permissions: Permissions;
}

const ALL_PERMISSIONS = pToPermissions(undefined);
const RESTRICTED_DEFAULT = { ...pToPermissions(0), print: true, accessibility: true, printHighQuality: true };

export const FIRST_CHOICES: PasswordChoices = {
  open: { wanted: true, text: '', repeated: '' },
  owner: { wanted: false, text: '', repeated: '' },
  permissions: RESTRICTED_DEFAULT,
};

export function problemOf({ open, owner }: PasswordChoices): string | null {
  if (!open.wanted && !owner.wanted) return 'Choose a password for opening, permissions, or both.';
  return (open.wanted ? openProblem(open) : null) ?? (owner.wanted ? ownerProblem(owner, open) : null);
}

function openProblem({ text, repeated }: NewPassword): string | null {
  if (!text) return 'Enter a password for opening the document.';
  return text === repeated ? passwordProblem(text) : 'The open passwords do not match.';
}

function ownerProblem({ text, repeated }: NewPassword, open: NewPassword): string | null {
  if (!text) return 'Enter a permissions password.';
  if (text !== repeated) return 'The permissions passwords do not match.';
  if (open.wanted && open.text === text) {
    return 'Use a different permissions password, or anyone who can open the file could remove the restrictions.';
  }
  return passwordProblem(text);
}

export function decisionOf({ open, owner, permissions }: PasswordChoices): EncryptionDecision {
  return {
    mode: 'set',
    userPassword: open.wanted ? open.text : '',
    ownerPassword: owner.wanted ? owner.text : open.text,
    permissions: permissionsToP(owner.wanted ? permissions : ALL_PERMISSIONS),
  };
}
