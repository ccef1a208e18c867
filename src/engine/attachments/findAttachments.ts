// Both kinds of attached file under their ids, and what the window is told of them.
import type { PDFDocument, PDFObject } from 'mupdf';
import { attempt } from '../../mupdf/attempt';
import { withoutInvisible } from '../../shared/fileNames';
import type { AttachmentInfo } from '../../shared/operations/attachments';
import { streamBytes, textOf } from '../base/pdfObjects';
import type { DocumentRecord } from '../document/record';
import { embeddedFiles, UNNAMED } from './embeddedFiles';
import { fileAnnotations, type FileAnnotation } from './fileAnnotations';
import { fileSize } from './fileSize';
import { embeddedStream, fileName } from './fileSpec';

/** It stands either in the document's tree of files, or in an annotation. */
type Attachment = { id: string; name: string; spec: PDFObject } & (
  { treeName: string; annotation?: undefined } | { annotation: FileAnnotation }
);

function allAttachments(pdf: PDFDocument): Attachment[] {
  const ofDocument = [...embeddedFiles(pdf)].map(([treeName, spec]) => ({
    id: `doc:${treeName}`,
    name: shownName(spec, treeName),
    spec,
    treeName,
  }));
  const ofPages = fileAnnotations(pdf).map(annotation => ({
    id: `annot:${annotation.number}`,
    name: shownName(annotation.spec),
    spec: annotation.spec,
    annotation,
  }));
  return [...ofDocument, ...ofPages];
}

/** The name under which it is also saved. */
function shownName(spec: PDFObject, treeName = ''): string {
  return withoutInvisible(fileName(spec, treeName)) || UNNAMED;
}

/** Of an annotation that stands on several pages, the last place. */
export function findAttachment(pdf: PDFDocument, id: string): Attachment {
  const found = allAttachments(pdf).findLast(attachment => attachment.id === id);
  if (!found) throw new Error('This attachment is no longer in the document.');
  return found;
}

export function listAttachments({ pdf, measuredSizes }: DocumentRecord): AttachmentInfo[] {
  return allAttachments(pdf).map(({ id, name, spec, annotation }) => {
    const stream = embeddedStream(spec);
    return {
      id,
      name,
      description: textOf(spec.get('Desc')),
      size: stream ? fileSize(stream, measuredSizes) : 0,
      modified: (stream && textOf(stream.get('Params', 'ModDate'))) || null,
      pageIndex: annotation?.pageIndex ?? null,
    };
  });
}

export function readAttachment(pdf: PDFDocument, id: string): { name: string; bytes: ArrayBuffer } {
  const { name, spec } = findAttachment(pdf, id);
  const stream = embeddedStream(spec);
  const data = stream && attempt(() => streamBytes(stream));
  if (!data) throw new Error('This attachment has no file data.');
  return { name, bytes: data.buffer };
}
