// What the window learns of a document that has just been opened.
import type { PDFDocument } from 'mupdf';
import { attempt } from '../../mupdf/attempt';
import { outline as getOutline } from '../../mupdf/objects/navigation';
import { OBJECTS_LEFT_OUT, type DocumentInfo, type Permission } from '../../shared/documents';
import { pageNumbersText } from '../../shared/plural';
import { catalogOf, get, isPresent, nameOf } from '../base/pdfObjects';
import type { EngineContext } from '../document/context';
import { isEncrypted } from '../document/protection';
import { hasSignatures } from './hasSignatures';

const METADATA = [
  'format',
  'encryption',
  'info:Title',
  'info:Author',
  'info:Subject',
  'info:Keywords',
  'info:Creator',
  'info:Producer',
];
const PERMISSIONS: Permission[] = ['print', 'copy', 'edit', 'annotate', 'form', 'accessibility', 'assemble', 'print-hq'];

/** `leftOut` holds the indexes, in the file, of the pages that could not be read. */
export function describeDocument(context: EngineContext, docId: string, leftOut: number[]): DocumentInfo {
  const record = context.get(docId);
  const { pdf } = record;
  const pages = context.pages(docId);
  const outline = attempt(() => getOutline(pdf));
  const isSigned = attempt(() => hasSignatures(pdf));

  const notices: string[] = [];
  if (leftOut.length) notices.push(leftOutNotice(leftOut.map(index => index + 1)));
  else if (record.incomplete) notices.push(OBJECTS_LEFT_OUT);
  if (isPresent(catalogOf(pdf).get('Collection')))
    notices.push('This page is only the cover of a collection. Its files are under Attachments, on the left.');
  if (!outline) notices.push('Bookmarks could not be read.');
  if (isSigned === undefined) notices.push('Signature fields could not be read.');

  return {
    docId,
    pageCount: pages.length,
    pages,
    outline: outline ?? [],
    metadata: metadataOf(pdf),
    permissions: permissionsOf(pdf),
    repaired: pdf.wasRepaired() || record.incomplete === true,
    ...(record.incomplete && { incomplete: true }),
    ...(notices.length > 0 && { notices }),
    encrypted: isEncrypted(pdf) || record.encryptedOriginal,
    encryptionMethod: record.originalEncryptionMethod,
    encryptionPermissions: record.originalPermissions,
    hasSignatures: isSigned ?? false,
    ...(nameOf(get(get(catalogOf(pdf), 'ViewerPreferences'), 'PrintScaling')) === 'None' && { printsAtOwnSize: true }),
    dirty: context.dirty(docId),
    revision: record.revision,
  };
}

function leftOutNotice(numbers: number[]): string {
  if (numbers.length === 1) return `Page ${numbers[0]} is damaged in the file and could not be read. It is left out.`;
  return `${numbers.length} pages are damaged in the file and could not be read (pages ${pageNumbersText(numbers)}). They are left out.`;
}

function metadataOf(pdf: PDFDocument): Record<string, string> {
  const metadata: Record<string, string> = {};
  for (const key of METADATA) {
    const value = pdf.getMetaData(key);
    if (value) metadata[key] = value;
  }
  return metadata;
}

function permissionsOf(pdf: PDFDocument): Record<Permission, boolean> {
  return Object.fromEntries(PERMISSIONS.map(name => [name, pdf.hasPermission(name)])) as Record<Permission, boolean>;
}
