import { numberedPages } from '../../support/pdfFile';
import { law } from '../law';

const file = () => numberedPages(2);

export const laws = [law('security.status', { file, args: ({ docId }) => ({ docId }) })];
