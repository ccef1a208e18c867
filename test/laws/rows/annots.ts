import type { AnnotationSpec } from '../../../src/shared/operations/annots';
import { annotationSpecs } from '../../support/fixtures/annotationSpecs';
import { pdfOfPages } from '../../support/fixtures/pdfFile';
import { law, type Subject } from '../law';

const file = () => pdfOfPages([{ text: 'Turned', entries: '/Rotate 90' }]);
const specs = annotationSpecs([100, 100, 220, 160]);
const creation = (spec: AnnotationSpec) => (subject: Subject) => ({ docId: subject.docId, pageId: subject.pageId, spec });

async function prepare(subject: Subject) {
  for (const spec of [specs.callout, specs.picture]) await subject.call('annots.create', creation(spec)(subject));
}

async function first({ call, docId, pageId }: Subject) {
  return { docId, pageId, id: (await call('annots.list', { docId })).items[0]!.id };
}

export const laws = [
  law('annots.list', { file, prepare, args: ({ docId }) => ({ docId }) }),
  law('annots.create', { why: 'a picture', file, args: creation(specs.picture) }),
  law('annots.create', { why: 'a named stamp', file, args: creation(specs.stamp) }),
  law('annots.create', { why: 'a text box in Polish', file, args: creation({ ...specs.textBox, contents: 'Łódź' }) }),
  law('annots.update', { file, prepare, args: async subject => ({ ...(await first(subject)), patch: { contents: 'Привет' } }) }),
  law('annots.transform', {
    file,
    prepare,
    async args(subject) {
      const { id, ...page } = await first(subject);
      return { ...page, ids: [id], matrix: [2, 0, 0, 2, 5, 5] };
    },
  }),
  law('annots.delete', { file, prepare, args: async subject => ({ docId: subject.docId, items: [await first(subject)] }) }),
  law('annots.reply', {
    file,
    prepare,
    async args(subject) {
      const { id, ...page } = await first(subject);
      return { ...page, parentId: id, contents: 'Agreed' };
    },
  }),
  law('annots.flatten', { file, prepare, args: ({ docId }) => ({ docId, scope: 'comments' }) }),
];
