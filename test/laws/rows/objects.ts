import type { ObjectAction, ObjectKind } from '../../../src/shared/operations/objects';
import { mixedPage, pngOf } from '../../support/fixtures/objectFixture';
import { law, type Subject } from '../law';

const file = mixedPage;

async function firstOf({ call, docId, pageId }: Subject, kind: ObjectKind): Promise<string> {
  const { objects } = await call('objects.inspect', { docId, pageId });
  return objects.find(object => object.kind === kind)!.id;
}

function edit(why: string, kind: ObjectKind, action: (id: string) => ObjectAction) {
  return law('objects.edit', {
    why,
    file,
    args: async subject => ({ docId: subject.docId, pageId: subject.pageId, action: action(await firstOf(subject, kind)) }),
  });
}

export const laws = [
  law('objects.inspect', { file, args: ({ docId, pageId }) => ({ docId, pageId }) }),
  law('objects.extract', {
    file,
    args: async subject => ({ docId: subject.docId, pageId: subject.pageId, id: await firstOf(subject, 'image') }),
  }),
  edit('move', 'inline-image', id => ({ type: 'transform', ids: [id], matrix: [1, 0, 0, 1, 5, 5] })),
  edit('align', 'path', id => ({ type: 'transformMany', transforms: [{ id, matrix: [1, 0, 0, 1, 5, 5] }] })),
  edit('delete', 'image', id => ({ type: 'delete', ids: [id] })),
  edit('fill', 'text', id => ({ type: 'fill', ids: [id], color: [1, 0, 0] })),
  edit('opacity', 'path', id => ({ type: 'opacity', ids: [id], alpha: 0.5 })),
  edit('expand', 'form', id => ({ type: 'expandForm', id })),
  edit('reorder', 'path', id => ({ type: 'reorder', ids: [id], direction: 'forward' })),
  edit('replace', 'image', id => ({ type: 'replace', id, bytes: pngOf(4, 2), fit: 'cover', allUses: true })),
  edit('crop', 'image', id => ({ type: 'crop', id, clip: [110, 110, 150, 150] })),
  edit('insert', 'path', () => ({ type: 'insert', bytes: pngOf(4, 2), rect: [10, 10, 50, 30] })),
];
