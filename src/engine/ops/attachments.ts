// Operations on attached files.
import { enterFile, freeName, removeFile } from '../attachments/embeddedFiles';
import { removeFileAnnotation } from '../attachments/fileAnnotations';
import { fileSpec, MAX_ATTACHMENT } from '../attachments/fileSpec';
import { findAttachment, listAttachments, readAttachment } from '../attachments/findAttachments';
import type { HandlerOf, OperationTable } from '../document/operations';

const add: HandlerOf<'attachments.add'> = (context, { docId, name: wanted, bytes, mime }) => {
  // Refused before the document is touched; a file of exactly the limit passes.
  if (bytes.byteLength > MAX_ATTACHMENT) throw new Error('Attachments are limited to 512 MB.');
  // The name is settled before the mutation because the step label, the tree entry and the file
  // specification must all agree on it. It is returned since it can differ from the wanted one, as
  // when "r.pdf" is taken and becomes "r (2).pdf".
  const name = freeName(context.get(docId).pdf, wanted);
  const result = context.mutate(docId, `Attach ${name}`, [], pdf => enterFile(pdf, name, fileSpec(pdf, name, mime, bytes)));
  return { ...result, name };
};

const remove: HandlerOf<'attachments.remove'> = (context, { docId, id }) => {
  const found = findAttachment(context.get(docId).pdf, id);
  // A file without an annotation lives in the name tree and is removed by its key there, with no
  // page changed. One on a page goes as an overlay change of that page.
  if (!found.annotation) {
    return context.mutate(docId, `Delete attachment ${found.treeName}`, [], pdf => removeFile(pdf, found.treeName));
  }
  const page = context.pageInfo(docId, found.annotation.pageIndex);
  return context.mutateOverlays(docId, 'Delete attached file', [page.id], pdf => removeFileAnnotation(pdf, found.annotation));
};

export const namespace = 'attachments';
export const ops: OperationTable<typeof namespace> = {
  'attachments.list': (context, { docId }) => listAttachments(context.get(docId)),
  'attachments.add': add,
  'attachments.read': (context, { docId, id }) => readAttachment(context.get(docId).pdf, id),
  'attachments.remove': remove,
};
