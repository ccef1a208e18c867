// Adds objects on top of a page's own, and finds them and all others again.
import type { PDFDocument } from 'mupdf';
import { appendContent } from '../content/changing/appendContent';
import { contentRefs } from '../content/contentStreams';
import { flattenObjects, type ContentObject, type PageModel } from '../content/model';
import { ContentEditError } from './errors';
import { readAgain, type ContentEditResult } from './session/EditSession';

export interface InsertionResult extends ContentEditResult {
  /** Of the first object that was inserted. */
  id: string;
}

/** `before` is the page as it is now. `what` names the new content in the error when none of it is found on the page. */
export function append(doc: PDFDocument, before: PageModel, content: string, what: 'image' | 'text'): InsertionResult {
  const { pageIndex } = before;
  const { stream, form } = appendContent(doc, pageIndex, content);
  const model = readAgain(doc, pageIndex);
  const place = contentRefs(doc.findPage(pageIndex)).findIndex(ref => ref.asIndirect() === stream.asIndirect());
  const isNew = ({ ops, formPath }: ContentObject) => formPath.length === 0 && ops.stream === place;
  const inserted = model.objects.find(object => object.kind === what && isNew(object));
  if (!inserted) throw new ContentEditError(`Inserted ${what} was not interpreted`);

  const isEnclosing = (object: ContentObject) => object.kind === 'form' && object.objNum === form?.asIndirect();
  const ids = flattenObjects(model.objects).flatMap(object => (isNew(object) || isEnclosing(object) ? [] : object.id));
  const newIds = new Map(flattenObjects(before.objects).map(({ id }, index) => [id, ids.slice(index, index + 1)]));
  return { model, id: inserted.id, newIds };
}
