// The eraser for logos and stamps.
import { destroyAfter } from '../../mupdf/destroyAfter';
import type { PageInfo } from '../../shared/documents';
import { deleteEntries } from '../base/dictionaries';
import { IDENTITY, transformRect } from '../base/geometry';
import { forgetCopies } from '../content/changing/oldContent';
import { hiddenLayers } from '../document/layerVisibility';
import type { HandlerOf, OperationTable } from '../document/operations';
import { isLargeEnough } from '../redaction/areas';
import { erasePage } from '../redaction/erase/erasePage';
import { planPage } from '../redaction/erase/planPage';
import { showsSame, sightOf } from '../redaction/erase/sameThere';
import { countMarks } from '../redaction/marks';
import { withLeftovers } from '../redaction/page/Leftovers';
import { reportPage } from '../redaction/reportPage';

function sameSize(a: PageInfo, b: PageInfo): boolean {
  return Math.abs(a.width - b.width) < 0.5 && Math.abs(a.height - b.height) < 0.5;
}

function refuseMarks(marked: PageInfo[], targetCount: number): void {
  if (!marked.length) return;
  const several = marked.length === 1 ? `page ${marked[0]!.label}` : `${marked.length} pages`;
  throw new Error(
    `Black-out marks are waiting on ${targetCount === 1 ? 'this page' : several}. Apply or remove them in Protect first.`,
  );
}

const area: HandlerOf<'erase.area'> = (context, { docId, pageId, rect, scope }, request) => {
  const box = transformRect(rect, IDENTITY);
  if (!isLargeEnough(box)) throw new Error('Drag a box around the logo or stamp.');
  const { pdf } = context.get(docId);
  const pages = context.pages(docId);
  const source = pages[context.pageIndex(docId, pageId)]!;
  const alike = pages.filter(page => page === source || (scope === 'all' && sameSize(page, source)));
  const targets = alike.filter(page => page === source || !context.skipBlocked(docId, page.index));
  const marked = targets.filter(page => countMarks(pdf, page.index) > 0);
  refuseMarks(marked, targets.length);

  const lookAt = (index: number) => destroyAfter(pdf.loadPage(index), page => sightOf(page, box));
  const wanted = targets.length > 1 ? lookAt(source.index) : undefined;
  const otherPages: number[] = [];
  const plans = targets.flatMap(({ index }) => {
    reportPage(request, 0, targets.length);
    const plan = planPage(pdf, index, box);
    if (!plan || !wanted || index === source.index || showsSame(wanted, lookAt(index))) return plan ?? [];
    otherPages.push(index);
    return [];
  });
  if (!plans.length) throw new Error('The box is outside the page.');

  const hidden = hiddenLayers(pdf);
  const report = {
    erasedPages: 0,
    skippedPages: scope === 'all' ? pages.length - targets.length : 0,
    blockedPages: alike.filter(page => !targets.includes(page)).map(({ index }) => index),
    otherPages,
    removedAnnotations: 0,
  };
  const label = plans.length === 1 ? 'Remove logo or stamp' : `Remove logo or stamp from ${plans.length} pages`;
  const pageIds = plans.map(plan => pages[plan.pageIndex]!.id);
  const result = context.mutate(docId, label, pageIds, changing => {
    const erased = plans.map(plan => changing.findPage(plan.pageIndex));
    forgetCopies(changing, erased);
    // What other programs store may hold the page as it was, too.
    for (const page of erased) deleteEntries(page, key => key === 'PieceInfo');
    withLeftovers(changing, leftovers =>
      plans.forEach((plan, done) => {
        const { changed, removedAnnotations } = erasePage(changing, plan, leftovers, hidden);
        report.erasedPages += Number(changed);
        report.removedAnnotations += removedAnnotations;
        reportPage(request, done + 1, plans.length);
      }),
    );
    if (!report.erasedPages) throw new Error('Nothing to remove inside the box. Draw the box around the whole logo or stamp.');
  });
  return { ...result, ...report };
};

export const namespace = 'erase';
export const ops: OperationTable<typeof namespace> = { 'erase.area': area };
