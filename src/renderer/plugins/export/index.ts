// Pages as pictures or as a new PDF, and pictures as a PDF.
import { definePlugin } from '../../host/definePlugin';

export default definePlugin({ id: 'export', name: 'Export', version: '1.0.0', activate() {} });
