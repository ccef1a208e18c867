import { numberedPages } from '../../support/fixtures/pdfFile';
import { law } from '../law';

const file = () => numberedPages(2);

export const laws = [law('layers.list', { file, args: ({ docId }) => ({ docId }) })];
