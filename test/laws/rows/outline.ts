import { numberedPages } from '../../support/fixtures/pdfFile';
import { law } from '../law';

const file = () => numberedPages(2);

export const laws = [
  law('outline.get', { file, args: ({ docId }) => ({ docId }) }),
  law('outline.set', {
    file,
    args: ({ docId, pageId }) => ({
      docId,
      tree: [{ id: 'new', title: 'Start', pageIndex: 0, pageId, open: true, children: [] }],
    }),
  }),
];
