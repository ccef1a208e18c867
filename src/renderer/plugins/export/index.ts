// Pages as pictures or as a new PDF, and pictures as a PDF.
import { FileImage, FileOutput, Images } from 'lucide-react';
import { definePlugin } from '../../host/definePlugin';
import type { CommandSpec, PluginContext } from '../../host/types';

export default definePlugin({
  id: 'export',
  name: 'Export',
  version: '1.0.0',
  activate(context) {
    for (const { label, ...command } of commands(context)) {
      context.commands.register(command);
      context.toolbar.addItem('Tools', { id: command.id, command: command.id, label });
    }
  },
});

function commands(context: PluginContext): (CommandSpec & { label: string })[] {
  const onDocument = (run: (docId: string) => Promise<void>) => ({
    enabled: () => context.documents.active() !== null,
    run: () => run(context.documents.active()!.docId),
  });
  return [
    {
      id: 'export.pagesAsImages',
      title: 'Export pages as images',
      label: 'Export images',
      icon: FileImage,
      ...onDocument(async docId => (await import('./PagesAsImagesForm')).exportPagesAsImages(context, docId)),
    },
    {
      id: 'export.pagesAsPdf',
      title: 'Save pages as PDF',
      label: 'Save pages as PDF',
      icon: FileOutput,
      ...onDocument(async docId => (await import('./PagesAsPdfForm')).savePagesAsPdf(context, docId)),
    },
    {
      id: 'export.imagesToPdf',
      title: 'Create PDF from images',
      label: 'PDF from images',
      icon: Images,
      run: async () => (await import('./ImagesToPdfForm')).createPdfFromImages(context),
    },
  ];
}
