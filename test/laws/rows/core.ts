import { numberedPages } from '../../support/fixtures/pdfFile';
import { law } from '../law';

const file = () => numberedPages(2);
const ON_DOCUMENT = ['core.history', 'core.save', 'core.snapshot', 'core.pageInfo', 'core.getOutline', 'core.memory'] as const;

export const laws = [
  ...ON_DOCUMENT.map(method => law(method, { file, args: ({ docId }) => ({ docId }) })),
  law('core.render', { file, args: ({ docId, pageId }) => ({ docId, pageId, scale: 2 }) }),
  law('core.text', { file, args: ({ docId, pageId }) => ({ docId, pageId }) }),
  law('core.ruledTables', { file, args: ({ docId, pageId }) => ({ docId, pageId }) }),
  law('core.getLinks', { file, args: ({ docId, pageId }) => ({ docId, pageId }) }),
  law('core.search', { file, args: ({ docId }) => ({ docId, query: 'page' }) }),
  law('core.hiddenWords', { file, args: ({ docId, pageId }) => ({ docId, pageId }) }),
];
