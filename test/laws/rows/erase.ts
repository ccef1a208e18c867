import { scannedPages } from '../../support/fixtures/scannedPages';
import { law } from '../law';

export const laws = [
  law('erase.area', {
    file: () => scannedPages(2),
    args: ({ docId, pageId }) => ({ docId, pageId, rect: [30, 30, 200, 90], scope: 'all' as const }),
  }),
];
