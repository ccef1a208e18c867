// Operations on behalf of the example plugin. The smoke test uses them too, so every build has them.
import type { HandlerOf, OperationTable } from '../document/operations';
import { storedRotation } from '../document/pageIdentity';

const pageCount: HandlerOf<'example.pageCount'> = (context, { docId }) => context.get(docId).pdf.countPages();

const rotate: HandlerOf<'example.rotate'> = (context, { docId, pageId, degrees = 90 }) => {
  const index = context.pageIndex(docId, pageId);
  if (![90, 180, 270].includes(degrees)) throw new Error('Rotation must be 90, 180, or 270 degrees.');
  return context.mutate(docId, `Rotate page ${index + 1}`, [pageId], pdf => {
    const page = pdf.findPage(index);
    page.put('Rotate', (storedRotation(page) + degrees) % 360);
  });
};

export const namespace = 'example';
export const ops: OperationTable<typeof namespace> = { 'example.pageCount': pageCount, 'example.rotate': rotate };
