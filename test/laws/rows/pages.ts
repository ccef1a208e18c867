import { numberedPages } from '../../support/pdfFile';
import { law } from '../law';

const file = () => numberedPages(2);

export const laws = [
  law('pages.fingerprints', { file, args: ({ docId, pageId }) => ({ docId, pageIds: [pageId] }) }),
  law('pages.thumbnail', { file, args: ({ docId, pageId }) => ({ docId, pageId, scale: 0.2, annots: true, forms: true }) }),
];
