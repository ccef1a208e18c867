// Makes a correction in a run's own font, after a trial on a copy of the page.
import type { PDFDocument } from 'mupdf';
import { attempt } from '../../../mupdf/attempt';
import type { PageModel } from '../../content/model';
import { ContentEditError } from '../../edit/errors';
import { replaceTextRun } from '../../edit/writing/replaceTextRun';
import type { PageState } from '../pageState';
import { INVISIBLE_MODE } from '../paragraphs/runs';
import { allShowRight } from '../shaping/drawnGlyphs';
import type { RunReplacement } from './planInPlace';
import { withScratchPage } from './scratchPage';

/** A refusal fails, so that the change around it is abandoned. */
export function replaceRun(pdf: PDFDocument, model: PageModel, id: string, text: string) {
  const result = replaceTextRun(pdf, model.pageIndex, id, text, { model, allowInvisible: true });
  if (!result.ok) throw new ContentEditError(`Original-font replacement requires reflow: ${result.reason}`);
  return result;
}

/** The same letters in the same run are not tried again. */
export function passesTrial(state: PageState, replacement: RunReplacement): boolean {
  const key = `${replacement.run.id}\0${[...new Set(replacement.added)].sort().join('')}`;
  if (!state.trials.has(key)) state.trials.set(key, attempt(() => showsOnCopy(state, replacement)) ?? false);
  return state.trials.get(key)!;
}

function showsOnCopy(state: PageState, { run, text }: RunReplacement): boolean {
  return withScratchPage(state, [run], ({ pdf, model, ids }) => {
    const result = replaceRun(pdf, model, ids[0]!, text);
    return run.renderMode === INVISIBLE_MODE || allShowRight(pdf, result.model, result.written);
  });
}
