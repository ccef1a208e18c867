import { numberedPages } from '../../support/fixtures/pdfFile';
import { law } from '../law';

const file = () => numberedPages(2);

export const laws = [
  law('metadata.get', { file, args: ({ docId }) => ({ docId }) }),
  law('metadata.set', {
    file,
    args: ({ docId }) => ({ docId, fields: { title: 'Lease', author: '', subject: '', keywords: '' } }),
  }),
];
