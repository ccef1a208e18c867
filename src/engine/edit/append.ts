// Adds content at the end of a page, where it starts in the initial state whatever the page's own content leaves behind.
import type { PDFDocument } from 'mupdf';
import { latinBytes } from '../base/latinText';
import { enclose } from '../content/changing/enclose';
import { contentRefs } from '../content/contentStreams';
import type { PageModel } from '../content/model';
import { getPageDetails } from '../content/pageDetails';
import { ContentEditError } from './errors';
import { readAgain, type ContentEditResult } from './session/EditSession';
import { insertionMapping } from './session/mapIds';
import { newStream } from './session/writeStreams';

export interface InsertionResult extends ContentEditResult {
  /** Of the first object that was inserted. */
  id: string;
}

/** `before` is the page as it is now. `what` names the new content in the error when none of it is found on the page. */
export function append(doc: PDFDocument, before: PageModel, content: string, what: 'image' | 'text'): InsertionResult {
  const page = doc.findPage(before.pageIndex);
  const { open, streams, close, form } = enclose(doc, page, contentRefs(page));
  const stream = (text: string) => newStream(doc, latinBytes(text));
  page.put('Contents', [stream(open), ...streams, stream(close + content)]);

  const { objects } = getPageDetails(before);
  const model = readAgain(doc, before.pageIndex);
  const inserted = model.objects.find(({ kind, z }) => kind === what && z >= objects.size);
  if (!inserted) throw new ContentEditError(`Inserted ${what} was not interpreted`);
  return { model, id: inserted.id, newIds: insertionMapping(before, model, form?.asIndirect()) };
}
