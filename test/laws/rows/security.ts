import { numberedPages, pdfOfPages } from '../../support/fixtures/pdfFile';
import { law, type Subject } from '../law';

const file = () => numberedPages(2);
const withHiddenLayer = () =>
  pdfOfPages([{ text: 'Shown', content: '/OC /L BDC 0 0 99 99 re f EMC', resources: '/Properties<</L 6 0 R>>' }], {
    catalog: '/OCProperties<</OCGs[6 0 R]/D<</OFF[6 0 R]>>>>/OpenAction<</S/JavaScript/JS(1)>>',
    objects: ['<</Type/OCG/Name(Draft)>>'],
  });
const sanitizing = ({ docId }: Subject) => ({ docId, options: { hiddenLayers: true, javascript: true, metadata: true } });

export const laws = [
  law('security.status', { file, args: ({ docId }) => ({ docId }) }),
  law('security.sanitizeScan', { file: withHiddenLayer, args: sanitizing }),
  law('security.coveredText', { file, args: ({ docId, pageId }) => ({ docId, pageId }) }),
  law('security.sanitize', { file: withHiddenLayer, args: sanitizing }),
];
