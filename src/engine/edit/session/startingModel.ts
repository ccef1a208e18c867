// Whether a page model that the caller holds can save an edit the reading of its page.
import type { PDFDocument } from 'mupdf';
import { attempt } from '../../../mupdf/attempt';
import { streamBytes } from '../../base/pdfObjects';
import { contentRefs } from '../../content/contentStreams';
import { interpretPage } from '../../content/interpretPage';
import type { PageModel } from '../../content/model';
import { getPageDetails, type ContentSource } from '../../content/pageDetails';

/** A session has written its replacements into their operations. */
const spent = new WeakSet<PageModel>();

export function markSpent(model: PageModel): void {
  spent.add(model);
}

/** Without `fresh` a spent model will do: it can still be read. */
export function startingModel(doc: PDFDocument, pageIndex: number, known: PageModel | undefined, fresh: boolean): PageModel {
  return known && isCurrent(doc, pageIndex, known, fresh) ? known : interpretPage(doc, pageIndex);
}

/** Compares the bytes of the page's content and of its forms, not their resources. */
export function isCurrent(doc: PDFDocument, pageIndex: number, model: PageModel, fresh: boolean): boolean {
  if (model.pageIndex !== pageIndex || (fresh && spent.has(model))) return false;
  const compare = () => {
    const [content, ...forms] = getPageDetails(model).sources;
    const distinctForms = new Map(forms.map(form => [form.ref.asIndirect(), form]));
    return (
      isContentOfPage(doc, pageIndex, content) &&
      [...distinctForms.values()].every(({ ref, parsed }) => areSame(streamBytes(ref), parsed.bytes))
    );
  };
  return attempt(compare) ?? false;
}

function isContentOfPage(doc: PDFDocument, pageIndex: number, content: ContentSource | undefined): boolean {
  const streams = contentRefs(doc.findPage(pageIndex));
  if (!content?.parts) return streams.length === 0;
  // A copy of the page in another document has the same bytes, but other objects.
  if (content.ref._doc !== doc || content.parts.length !== streams.length) return false;
  return content.parts.every(({ start, end, index }) =>
    areSame(streamBytes(streams[index]!), content.parsed.bytes.subarray(start, end)),
  );
}

function areSame(a: Uint8Array, b: Uint8Array): boolean {
  if (a.length !== b.length) return false;
  for (let at = 0; at < a.length; at++) if (a[at] !== b[at]) return false;
  return true;
}
