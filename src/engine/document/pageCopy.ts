// A copy of one page's content in a document of its own, on which a change is tried before it touches the real one.
import type { PDFDocument } from 'mupdf';
import { copier, type Copier } from '../../mupdf/objects/copier';
import { destroyAfter } from '../../mupdf/destroyAfter';
import { layerNumbers } from '../../mupdf/drawing/layerTable';
import { mupdf } from '../../mupdf/library';
import { catalogOf, get, isPresent } from '../base/pdfObjects';
import { layerVisibility, setLayerVisibility, visibilityByObject } from './layerVisibility';

/** What decides how the content is drawn. Annotations stay behind: they lead to other pages. */
const PAGE_ENTRIES = ['Contents', 'Resources', 'MediaBox', 'CropBox', 'Rotate', 'UserUnit', 'Group'];

/** The page is the copy's first. The copy is destroyed when `work` ends. */
export function withPageCopy<Result>(source: PDFDocument, index: number, work: (copy: PDFDocument) => Result): Result {
  return destroyAfter(new mupdf.PDFDocument(), pdf => {
    const objects = copier(source, pdf, { tolerant: true });
    const original = source.findPage(index);
    const page = pdf.addObject({ Type: 'Page' });
    objects.numbers.set(original.asIndirect(), page.asIndirect());
    for (const key of PAGE_ENTRIES) {
      const value = original.getInheritable(key);
      if (isPresent(value)) page.put(key, objects.copy(value));
    }
    pdf.insertPage(0, page);
    copyLayers(source, pdf, objects);
    return work(pdf);
  });
}

/** With the user's switches. */
function copyLayers(source: PDFDocument, target: PDFDocument, objects: Copier): void {
  const layers = get(catalogOf(source), 'OCProperties');
  if (!isPresent(layers)) return;
  catalogOf(target).put('OCProperties', objects.copy(layers));
  const shown = new Map([...visibilityByObject(source)].map(([number, visible]) => [objects.numbers.get(number), visible]));
  const defaults = layerVisibility(target);
  const numbers = layerNumbers(target) ?? [];
  setLayerVisibility(
    target,
    defaults.map((visible, layer) => shown.get(numbers[layer]) ?? visible),
  );
}
