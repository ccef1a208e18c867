// Turns the bytes of a PDF or an image file into an open document of this worker.
import type { Document, PDFDocument } from 'mupdf';
import { attempt } from '../../mupdf/attempt';
import { lacksMemory } from '../../mupdf/library';
import { readObjects } from '../../mupdf/objects/readObjects';
import { openPdf } from '../../mupdf/saving/wholeFiles';
import type { DocumentInfo } from '../../shared/documents';
import { messageOf, PASSWORD_INCORRECT, PASSWORD_REQUIRED } from '../../shared/errorCodes';
import type { OpenArgs } from '../../shared/operations/core';
import type { EngineContext } from '../document/context';
import { ID_IN_USE } from '../document/DocumentStore';
import type { OperationRequest } from '../document/operations';
import { OWNER_RIGHTS, type PasswordRole } from '../document/protection';
import { isIncomplete, readBudget, readRest } from '../document/readAhead';
import { prepareForSight } from '../forms/drawing/drawForSight';
import { holdTicksInPlace } from '../forms/drawing/drawWidget';
import { enterMissingFonts } from '../forms/drawing/missingFonts';
import { imageKind } from '../images/imageHeader';
import { openImage } from '../images/openImage';
import { loadFontCutter } from '../reduce/FontCutter';
import { describeDocument } from './describeDocument';
import { mendPageTree } from './mendPageTree';
import { damagedFile, unsupportedFile } from './openErrors';
import { readClearMetadata } from './readClearMetadata';

const NOT_A_PDF = 'This file is not a PDF.';
/** Failures that do not mean that the file is damaged. */
const PLAIN_FAILURES = [NOT_A_PDF, PASSWORD_REQUIRED, PASSWORD_INCORRECT, ID_IN_USE];

export async function openDocument(context: EngineContext, args: OpenArgs, request: OperationRequest): Promise<DocumentInfo> {
  const bytes = new Uint8Array(args.bytes);
  const isImage = args.mime?.startsWith('image/') || imageKind(bytes) !== undefined;
  let document: Document | undefined;
  let docId: string | undefined;
  try {
    // A picture's decoder takes no memory that is shared.
    document = isImage ? await openImage(new Uint8Array(bytes)) : openPdf(bytes);
    const pdf = document.asPDF();
    if (!pdf) throw new Error(NOT_A_PDF);
    const role = authenticate(pdf, args.password);
    readClearMetadata(pdf);

    const readsAhead = !isImage && !args.recoveryPoint && !args.helper;
    const unread = readsAhead ? readObjects(pdf, 1, readBudget.atOpen) : 0;
    const leftOut = mendPageTree(pdf);
    // A damaged form keeps no file from opening.
    attempt(() => enterMissingFonts(pdf));
    attempt(() => holdTicksInPlace(pdf));
    await prepareForSight(pdf);
    // Our own copies of unsaved work hold fonts whole.
    if (args.unsaved || args.restore) await loadFontCutter().catch(() => {});

    docId = context.add(pdf, args.docId, args.unsaved || isImage, role && args.password, role);
    const record = context.get(docId);
    record.unread = unread;
    if (leftOut.length) record.incomplete = true;
    else if (readsAhead && !unread) isIncomplete(record);
    if (args.restore) context.restore(docId, args.restore, args.recoveryPoint === true);
    const info = describeDocument(context, docId, leftOut);
    if (args.readWhole) readRest(record);
    return info;
  } catch (error) {
    attempt(() => (docId === undefined ? document?.destroy() : context.remove(docId)));
    if (PLAIN_FAILURES.includes(messageOf(error)) || lacksMemory(error)) throw error;
    throw unsupportedFile(request, error) ?? damagedFile(error);
  }
}

/** Comes before any other question to the document: what MuPDF reads without the password stays unreadable. */
function authenticate(pdf: PDFDocument, password: string | undefined): PasswordRole | undefined {
  if (!pdf.needsPassword()) return undefined;
  if (password === undefined) throw new Error(PASSWORD_REQUIRED);
  const answer = pdf.authenticatePassword(password);
  if (!answer) throw new Error(PASSWORD_INCORRECT);
  return answer & OWNER_RIGHTS ? 'owner' : 'user';
}
