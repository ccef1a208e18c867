import { numberedPages } from '../../support/fixtures/pdfFile';
import { law } from '../law';

const file = () => numberedPages(2);

export const laws = [
  law('word.page', { file, args: ({ docId, pageId }) => ({ docId, pageId }) }),
  law('word.build', {
    file,
    args: async ({ call, docId, pageId }) => ({ docId, pages: [await call('word.page', { docId, pageId })], title: 'Pages' }),
  }),
];
