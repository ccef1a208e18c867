// How long the engine takes to list comments and form fields, and to fill in a field.
import { pageObject, pdfOfPages } from '../support/fixtures/pdfFile';
import { startTestEngine } from '../support/testEngine';
import { medianOf, timed, type Figures } from './measure';

/** `entries` are those of one annotation, by its number in the file. */
function annotated(pageCount: number, perPage: number, entries: (count: number) => string): Uint8Array {
  const rect = (row: number) => `/Rect[50 ${14 * row} 250 ${14 * row + 12}]`;
  const objects = Array.from({ length: pageCount * perPage }, (_, count) => `<<${rect(count % perPage)}${entries(count)}>>`);
  const references = objects.map((_, count) => `${pageObject(pageCount) + count} 0 R`);
  const pages = Array.from({ length: pageCount }, (_, page) => ({
    entries: `/Annots[${references.slice(page * perPage, (page + 1) * perPage).join(' ')}]`,
  }));
  return pdfOfPages(pages, { objects });
}

export default async function measure(): Promise<Figures> {
  const engine = await startTestEngine();
  const open = async (bytes: Uint8Array) => ({ docId: (await engine.open(bytes, { readWhole: true })).docId });
  const comments = await open(annotated(1000, 5, count => `/Subtype/Square/C[1 0 0]/Contents(Remark ${count})`));
  const form = await open(annotated(13, 54, count => `/Subtype/Widget/FT/Tx/DA(/Helv 9 Tf)/T(field ${count})`));
  const links = await open(annotated(1000, 10, () => '/Subtype/Link/Dest[4 0 R/Fit]'));
  const { id, pageId } = (await engine.call('forms.list', form)).widgets[0]!;
  const typical = (work: () => unknown) => medianOf(5, () => timed(work));
  return {
    list5000CommentsMs: await typical(() => engine.call('annots.list', comments)),
    list700FieldsMs: await typical(() => engine.call('forms.list', form)),
    fillOneOf700FieldsMs: await typical(() => engine.call('forms.setValue', { ...form, pageId, id, value: 'Ada' })),
    listFieldsAmongLinksMs: await typical(() => engine.call('forms.list', links)),
  };
}
