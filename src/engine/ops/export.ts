// Operations that make new files: a page as a picture, some pages as a PDF, pictures as a PDF.
import { ascending } from '../../shared/pages/pageRange';
import type { HandlerOf, OperationTable } from '../document/operations';
import { buildFromImages } from '../export/buildFromImages';
import { renderPageImage } from '../export/renderPageImage';
import { assembleFile } from '../pages/copying/assemble';
import { SourceDocument } from '../pages/copying/SourceDocument';

const extractPages: HandlerOf<'export.extractPages'> = (context, { docId, pageIds }) => {
  const indices = ascending(new Set(pageIds.map(pageId => context.pageIndex(docId, pageId))));
  const source = new SourceDocument(context.get(docId).pdf);
  const { bytes, pageCount } = assembleFile('', [{ source, indices }], { bookmarks: 'none', labels: false, attachments: true });
  return { bytes, pageCount };
};

const fromImages: HandlerOf<'export.buildFromImages'> = (context, args, request) => {
  context.get(args.docId); // fails for a document that is closed
  return buildFromImages(args, (done, total) => request.progress({ done, total }));
};

export const namespace = 'export';
export const ops: OperationTable<typeof namespace> = {
  'export.renderPage': renderPageImage,
  'export.extractPages': extractPages,
  'export.buildFromImages': fromImages,
};
