// A page's text for searches, read once until the document changes.
import { destroyAfter } from '../../mupdf/destroyAfter';
import { watchReading } from '../../mupdf/diagnostics';
import type { EngineContext } from '../document/context';
import type { ShownText } from '../document/PageModelCache';
import { lettersOnPage } from '../paragraphs/seenLetters';
import { mayHideWords } from './mayHideWords';
import { shownLines } from './shownLines';

export function shownText(context: EngineContext, docId: string, index: number): ShownText {
  const { pdf, models } = context.get(docId);
  return models.obtainText(index, () => {
    const { result, breaksOff } = watchReading(() =>
      destroyAfter(pdf.loadPage(index), page => {
        const lines = shownLines(page, lettersOnPage(pdf, index));
        return { lines, hidesWords: mayHideWords(page, lines) };
      }),
    );
    return { ...result, breaksOff };
  });
}
