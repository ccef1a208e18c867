// What a protected file allows: the bits of its /P number, and their names for the user.

export const PERMISSION_KEYS = [
  'print',
  'copy',
  'edit',
  'annotate',
  'form',
  'accessibility',
  'assemble',
  'printHighQuality',
] as const;

type PermissionKey = (typeof PERMISSION_KEYS)[number];
export type Permissions = Record<PermissionKey, boolean>;

export const PERMISSION_LABELS: Record<PermissionKey, string> = {
  print: 'Print',
  copy: 'Copy text and images',
  edit: 'Edit page content',
  annotate: 'Add comments',
  form: 'Fill in forms',
  accessibility: 'Screen reader access',
  assemble: 'Insert, delete and rotate pages',
  printHighQuality: 'Print at high quality',
};

const BITS: Record<PermissionKey, number> = {
  print: 1 << 2,
  edit: 1 << 3,
  copy: 1 << 4,
  annotate: 1 << 5,
  form: 1 << 8,
  accessibility: 1 << 9,
  assemble: 1 << 10,
  printHighQuality: 1 << 11,
};

/** Without a number, everything is allowed. */
export function pToPermissions(p: number | undefined): Permissions {
  return Object.fromEntries(PERMISSION_KEYS.map(key => [key, p === undefined || (p & BITS[key]) !== 0])) as Permissions;
}

/** The bits that mean nothing, and that the PDF standard wants set. */
const RESERVED = -3904;

export function permissionsToP(permissions: Permissions): number {
  return PERMISSION_KEYS.reduce((p, key) => (permissions[key] ? p | BITS[key] : p), RESERVED);
}
