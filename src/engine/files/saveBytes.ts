// Writes a document as the bytes of a new file. Neither the document nor its history changes.
import { save } from '../../mupdf/saving/save';
import type { WriteOptions } from '../../mupdf/saving/wholeFiles';
import type { EncryptionDecision } from '../../shared/documents';
import { ENCRYPTION_DECISION_REQUIRED } from '../../shared/errorCodes';
import type { SaveArgs, SaveResult } from '../../shared/operations/core';
import type { EngineContext } from '../document/context';
import { dateModified } from '../document/information';
import type { Protection } from '../document/protection';
import { isIncomplete } from '../document/readAhead';
import { proveAllCodes } from '../letters/provenCodes';
import { cutOwnFonts } from '../reduce/cutOwnFonts';
import { encryptionOptions } from './encryptionOptions';
import { hasSignatures } from './hasSignatures';
import { replaceLostParts } from './replaceLostParts';

const ENCRYPTION_OPTIONS = ['encrypt', 'user-password', 'owner-password'];

/** With `recovery` the bytes are a snapshot, which is unprotected unless a decision says otherwise. */
export function saveBytes(context: EngineContext, { docId, encryption, options }: SaveArgs, recovery: boolean): SaveResult {
  const record = context.get(docId);
  const { pdf, revision } = record;
  const isSigned = hasSignatures(pdf);
  const decision = encryption ?? (recovery ? undefined : impliedDecision(record));
  const allOptions = { ...parseOptions(options), ...encryptionOptions(record, decision) };
  const incomplete = isIncomplete(record); // saving makes what can't be read null, as if it had never been there
  proveAllCodes(pdf); // of a document that has no change yet, those of the pages that were seen are proven
  const modified = !recovery && context.dirty(docId) ? new Date() : record.modified;
  const bytes = save(pdf, allOptions, copy => {
    if (pdf.wasRepaired()) replaceLostParts(copy);
    if (!recovery) cutOwnFonts(copy);
    if (modified) dateModified(copy, modified);
  });
  return {
    bytes: bytes.buffer,
    pageCount: pdf.countPages(),
    revision,
    hasSignatures: isSigned,
    ...(incomplete && { incomplete }),
  };
}

/** Protection is never lost for want of a decision. */
function impliedDecision({
  encryptedOriginal,
  knownUserPassword,
  knownOwnerPassword,
}: Protection): EncryptionDecision | undefined {
  if (!encryptedOriginal) return undefined;
  if (knownUserPassword === undefined || knownOwnerPassword === undefined) throw new Error(ENCRYPTION_DECISION_REQUIRED);
  return { mode: 'keep' };
}

/** Reads a list such as "compress,objstms=no", which takes the place of the usual options. */
function parseOptions(list: string | undefined): WriteOptions {
  if (list === undefined) return {};
  const options: WriteOptions = { compress: false, objstms: false };
  for (const entry of list.split(',')) {
    const [untrimmed = '', ...value] = entry.split('=');
    const name = untrimmed.trim();
    if (ENCRYPTION_OPTIONS.includes(name)) throw new Error('Specify PDF encryption through the encryption decision.');
    // Unreachable objects are always left out, in a way that neither renumbers the others nor crashes on long chains.
    if (name && name !== 'garbage') options[name] = value.length ? value.join('=') : true;
  }
  return options;
}
