// What the engine tells of a document, of its changes and of its protection.

export interface PageInfo {
  /** Kept through moves and reorders. Ids start at 1 in every document, so an id means nothing without its `docId`. */
  id: number;
  index: number;
  /** The size as shown: the crop box with the rotation applied. */
  width: number;
  height: number;
  /** As stored in the file, so possibly negative or above 359. */
  rotation: number;
  label: string;
}

/** `page` is the 0-based index of the destination. */
export interface OutlineEntry {
  title: string;
  page?: number;
  uri: string;
  children?: OutlineEntry[];
}

export type Permission = 'print' | 'copy' | 'edit' | 'annotate' | 'form' | 'accessibility' | 'assemble' | 'print-hq';
export type EncryptionMethod = 'aes-256' | 'aes-128' | 'rc4-128' | 'rc4-40';

export const OBJECTS_LEFT_OUT = 'Some parts of the file are damaged and could not be read. They are left out.';

export interface DocumentInfo {
  docId: string;
  pageCount: number;
  pages: PageInfo[];
  outline: OutlineEntry[];
  metadata: Record<string, string>;
  permissions: Record<Permission, boolean>;
  repaired: boolean;
  /** Pages or objects of the file could not be read: a save must not replace it unasked. */
  incomplete?: boolean;
  notices?: string[];
  encrypted: boolean;
  encryptionMethod?: EncryptionMethod;
  encryptionPermissions?: number;
  hasSignatures: boolean;
  /** Its maker wants it printed at its own size, as labels and payment slips are. */
  printsAtOwnSize?: boolean;
  dirty: boolean;
  /** Raised by every change, undo, redo and reopen; never lowered. */
  revision: number;
  diagnostics?: string[];
}

/** The labels of all undo steps, and how many of them are applied. */
export interface Journal {
  position: number;
  steps: string[];
}
export type ChangedPages = number[] | 'all';

/** What every changing operation answers. Inside a transaction it is provisional and lacks the optional fields. */
export interface OpResult {
  journal: Journal;
  changedPages: ChangedPages;
  pageCount: number;
  dirty: boolean;
  revision: number;
  pages: PageInfo[];
  objects: number;
  historyDropped?: boolean;
  encrypted?: boolean;
  encryptionMethod?: EncryptionMethod;
  permissionsBits?: number;
}

export function isOpResult(value: unknown): value is OpResult {
  return typeof value === 'object' && value !== null && 'journal' in value && 'changedPages' in value;
}

/** The change result in an operation's answer: the answer itself, or one of its fields. */
export function opResultOf(answer: unknown): OpResult | undefined {
  if (isOpResult(answer)) return answer;
  if (typeof answer !== 'object' || answer === null || ArrayBuffer.isView(answer)) return undefined;
  return Object.values(answer).find(isOpResult);
}

/** What a copy in another worker needs to carry on. It holds passwords: it stays in memory and out of every log. */
export interface RecoveryState {
  revision: number;
  pageIds: number[];
  nextPageId: number;
  dirty: boolean;
  encrypted: boolean;
  encryptionMethod?: EncryptionMethod;
  permissions?: number;
  userPassword?: string;
  ownerPassword?: string;
  witness?: Uint8Array;
  layers: boolean[];
  historySteps: number;
  blocked: number[];
}

/** What a save does with the document's protection. */
export interface EncryptionDecision {
  mode: 'keep' | 'set' | 'remove';
  userPassword?: string;
  ownerPassword?: string;
  /** For "set": the /P number. */
  permissions?: number;
}
