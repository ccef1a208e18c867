// A copy of one page in a document of its own, on which an edit is tried before it touches the real one.
import type { PDFDocument } from 'mupdf';
import { copier, type Copier } from '../../../mupdf/copier';
import { destroyAfter } from '../../../mupdf/destroyAfter';
import { layerNumbers } from '../../../mupdf/layerTable';
import { mupdf } from '../../../mupdf/library';
import { catalogOf, get, isPresent } from '../../base/pdfObjects';
import { interpretPage } from '../../content/interpretPage';
import type { PageModel, TextRun } from '../../content/model';
import { layerVisibility, setLayerVisibility, visibilityByObject } from '../../document/layerVisibility';
import type { PageState } from '../pageState';
import { textRuns } from '../paragraphs/runs';

export interface ScratchPage {
  /** The page is its first. */
  pdf: PDFDocument;
  model: PageModel;
  /** Those of the runs that were asked for, in the copy. */
  ids: string[];
}

/** What decides how the content is drawn. Annotations stay behind: they lead to other pages. */
const PAGE_ENTRIES = ['Contents', 'Resources', 'MediaBox', 'CropBox', 'Rotate', 'UserUnit', 'Group'];

export function withScratchPage<Result>(
  state: PageState,
  runs: readonly TextRun[],
  work: (scratch: ScratchPage) => Result,
): Result {
  return destroyAfter(new mupdf.PDFDocument(), pdf => {
    const objects = copier(state.pdf, pdf, { tolerant: true });
    const original = state.pdf.findPage(state.index);
    const page = pdf.addObject({ Type: 'Page' });
    objects.numbers.set(original.asIndirect(), page.asIndirect());
    for (const key of PAGE_ENTRIES) {
      const value = original.getInheritable(key);
      if (isPresent(value)) page.put(key, objects.copy(value));
    }
    pdf.insertPage(0, page);
    copyLayers(state.pdf, pdf, objects);
    const model = interpretPage(pdf, 0);
    return work({ pdf, model, ids: mapRuns(state.model, model, runs) });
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

function mapRuns(source: PageModel, target: PageModel, runs: readonly TextRun[]): string[] {
  const copies = textRuns(target);
  const copyOf = new Map(textRuns(source).map((run, index) => [run, copies[index]]));
  return runs.map(run => {
    const copy = copyOf.get(run);
    if (copy?.text !== run.text) throw new Error('Scratch-page object mapping failed.');
    return copy.id;
  });
}
