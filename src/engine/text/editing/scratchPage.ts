// The runs of a page in a copy of it, on which an edit is tried before it touches the real one.
import type { PDFDocument } from 'mupdf';
import { interpretPage } from '../../content/interpretPage';
import type { PageModel, TextRun } from '../../content/model';
import { withPageCopy } from '../../document/pageCopy';
import type { PageState } from '../pageState';
import { textRuns } from '../../paragraphs/runs';

export interface ScratchPage {
  /** The page is its first. */
  pdf: PDFDocument;
  /** Without most of its paths. */
  model: PageModel;
  /** Those of the runs that were asked for, in the copy. */
  ids: string[];
}

export function withScratchPage<Result>(
  state: PageState,
  runs: readonly TextRun[],
  work: (scratch: ScratchPage) => Result,
): Result {
  return withPageCopy(state.pdf, state.index, pdf => {
    const model = interpretPage(pdf, 0, { needsPath: () => false });
    return work({ pdf, model, ids: mapRuns(state.model, model, runs) });
  });
}

function mapRuns(source: PageModel, target: PageModel, runs: readonly TextRun[]): string[] {
  const copies = textRuns(target);
  const copyOf = new Map(textRuns(source).map((run, index) => [run, copies[index]]));
  return runs.map(run => {
    const copy = copyOf.get(run);
    if (!copy || codesOf(copy) !== codesOf(run)) throw new Error('Scratch-page object mapping failed.');
    return copy.id;
  });
}

/** The page's own model may know letters by their shape, which the copy isn't looked at for. */
const codesOf = ({ glyphs }: TextRun) => glyphs.map(({ code }) => code).join(' ');
