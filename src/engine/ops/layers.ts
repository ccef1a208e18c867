// Operations on layers.
import { layerVisibility } from '../document/layerVisibility';
import type { HandlerOf, OperationTable } from '../document/operations';

const list: HandlerOf<'layers.list'> = (context, { docId }) => {
  const { pdf } = context.get(docId);
  return layerVisibility(pdf).map((visible, index) => ({
    index,
    name: pdf.getLayerName(index) || `Layer ${index + 1}`,
    visible,
  }));
};

const setVisible: HandlerOf<'layers.setVisible'> = (context, { docId, index, visible }) => {
  const { pdf } = context.get(docId);
  if (!Number.isInteger(index) || index < 0 || index >= pdf.countLayers()) {
    throw new Error('This layer is no longer in the document.');
  }
  pdf.setLayerVisible(index, visible);
  return context.travelled(docId);
};

export const namespace = 'layers';
export const ops: OperationTable<typeof namespace> = { 'layers.list': list, 'layers.setVisible': setVisible };
