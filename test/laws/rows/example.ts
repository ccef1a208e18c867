import { numberedPages } from '../../support/fixtures/pdfFile';
import { law } from '../law';

const file = () => numberedPages(2);

export const laws = [
  law('example.pageCount', { file, args: ({ docId }) => ({ docId }) }),
  law('example.rotate', { file, args: ({ docId, pageId }) => ({ docId, pageId }) }),
];
