import { bufferOf } from '../../support/fileRequests';
import { png } from '../../support/fixtures/imageFiles';
import { tangledPdf } from '../../support/fixtures/tangledPdf';
import { law } from '../law';

const file = tangledPdf;

export const laws = [
  law('export.renderPage', { file, args: ({ docId, pageId }) => ({ docId, pageId, dpi: 72, format: 'png', hiddenLayers: [] }) }),
  law('export.extractPages', { file, args: ({ docId, pageId }) => ({ docId, pageIds: [pageId] }) }),
  law('export.buildFromImages', {
    file,
    args: ({ docId }) => ({ docId, images: [{ name: 'a.png', bytes: bufferOf(png()) }], pageSize: 'a4', margin: 0 }),
  }),
];
