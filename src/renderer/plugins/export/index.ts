// Pages as pictures or as a new PDF, and pictures as a PDF.
import { FileImage, FileOutput, Images } from 'lucide-react';
import { addDocumentCommand } from '../../host/addDocumentCommand';
import { definePlugin } from '../../host/definePlugin';

const FROM_IMAGES = 'export.imagesToPdf';

export default definePlugin({
  id: 'export',
  name: 'Export',
  version: '1.0.0',
  activate(context) {
    addDocumentCommand(context, 'Tools', {
      id: 'export.pagesAsImages',
      title: 'Export pages as images',
      label: 'Export images',
      icon: FileImage,
      run: async docId => (await import('./PagesAsImagesForm')).exportPagesAsImages(context, docId),
    });
    addDocumentCommand(context, 'Tools', {
      id: 'export.pagesAsPdf',
      title: 'Save pages as PDF',
      icon: FileOutput,
      run: async docId => (await import('./PagesAsPdfForm')).savePagesAsPdf(context, docId),
    });
    context.commands.register({
      id: FROM_IMAGES,
      title: 'Create PDF from images',
      icon: Images,
      run: async () => (await import('./ImagesToPdfForm')).createPdfFromImages(context),
    });
    context.toolbar.addItem('Tools', { id: FROM_IMAGES, command: FROM_IMAGES, label: 'PDF from images' });
  },
});
