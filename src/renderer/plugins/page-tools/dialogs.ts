// The dialog of each page tool. They are loaded at first use, so that the start doesn't pay for them.
import type { ComponentType } from 'react';
import type { DialogKind } from '../../services/pages/toolRequest';
import type { ToolProps } from './ToolProps';

export type DialogLoader<Props> = () => Promise<ComponentType<Props>>;

/** The one tool that needs no document. */
export const loadCombineDialog = async () => (await import('./structure/CombineDialog')).CombineDialog;

export const DIALOGS: Record<DialogKind, DialogLoader<ToolProps>> = {
  // Which pages a document has.
  insert: async () => (await import('./structure/InsertDialog')).InsertDialog,
  insertBlank: async () => (await import('./structure/InsertDialog')).InsertBlankDialog,
  extract: async () => (await import('./structure/ExtractDialog')).ExtractDialog,
  split: async () => (await import('./split/SplitDialog')).SplitDialog,
  replace: async () => (await import('./structure/ReplaceDialog')).ReplaceDialog,
  delete: async () => (await import('./structure/DeletePagesDialog')).DeletePagesDialog,

  // What its pages look like.
  crop: async () => (await import('./geometry/CropDialog')).CropDialog,
  pageSize: async () => (await import('./geometry/PageSizeDialog')).PageSizeDialog,
  nup: async () => (await import('./geometry/NupDialog')).NupDialog,
  headerFooter: async () => (await import('./stamps/HeaderFooterDialog')).HeaderFooterDialog,
  watermark: async () => (await import('./stamps/WatermarkDialog')).WatermarkDialog,
  background: async () => (await import('./stamps/BackgroundDialog')).BackgroundDialog,
  labels: async () => (await import('./labels/LabelsDialog')).LabelsDialog,
  blank: async () => (await import('./geometry/BlankPagesDialog')).BlankPagesDialog,
};
