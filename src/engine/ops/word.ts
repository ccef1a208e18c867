// Operations on pages that leave as a Word file: each page is laid out by itself, then all are written as one document.
import { attempt } from '../../mupdf/attempt';
import { trapped } from '../../mupdf/library';
import { CANCELLED } from '../../shared/errorCodes';
import type { HandlerOf, OperationTable } from '../document/operations';
import { layoutForWord } from '../word/docx/layoutForWord';
import { writeDocx } from '../word/docx/writeDocx';
import { LetterWidths } from '../word/fit/LetterWidths';
import { nameStandIns } from '../word/fit/standIns';
import { pageAsPicture } from '../word/layout/pageAsPicture';
import { paragraphsOf } from '../word/measures/blocks';
import { runsOf } from '../word/measures/texts';
import { scanPage } from '../word/scan/scanPage';
import { shapeDocument } from '../word/structure/shapeDocument';

const page: HandlerOf<'word.page'> = (context, { docId, pageId }) => {
  const { pdf } = context.get(docId);
  const index = context.pageIndex(docId, pageId);
  try {
    return scanPage(pdf, index, (primitives, tools) => layoutForWord(primitives, index, tools));
  } catch (error) {
    if (trapped(error)) throw error;
    // One page must not cost the others. If it can't even be drawn, its first failure tells more.
    const drawn = attempt(() => pageAsPicture(pdf, index));
    if (!drawn) throw error;
    return drawn;
  }
};

const build: HandlerOf<'word.build'> = async (context, { docId, pages, title }, request) => {
  context.get(docId); // fails for a document that is closed
  if (!pages.length) throw new Error('Choose at least one page.');

  async function step(done: number, total: number): Promise<void> {
    if (request.cancelled()) throw new Error(CANCELLED);
    request.progress({ done, total });
    await request.yield();
  }
  await nameStandIns(pages);
  const widths = await LetterWidths.of(pages.flatMap(paragraphsOf).flatMap(runsOf));
  return writeDocx(shapeDocument(pages), { title, widths, step });
};

export const namespace = 'word';
export const ops: OperationTable<typeof namespace> = { 'word.page': page, 'word.build': build };
