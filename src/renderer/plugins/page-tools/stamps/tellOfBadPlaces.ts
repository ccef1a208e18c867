// Says afterwards where a header lies on something else, or a background hardly shows: the preview has shown one page only.
import type { StampKind } from '../../../../shared/operations/pageStamps';
import { formatPageRange } from '../../../services/pages/pageTexts';
import { indicesOf } from '../../../services/pages/selection';
import { engine } from '../../../state/engine';
import { tabFor } from '../../../state/store';
import { takeBackToast, toastInTurn } from '../../../state/ui';

/** Each has to be drawn. Between two calls the engine does what the person waits for. */
const PAGES_A_CALL = 4;
/** In letters; a longer one is left out of a message. */
const LONGEST_RANGE = 40;

interface Stamped {
  kind: StampKind;
  docId: string;
  pageIds: number[];
  stampId: string;
}

/** `told` is the toast that has said what was done. */
export async function tellOfBadPlaces(told: string, { kind, docId, pageIds, stampId }: Stamped): Promise<void> {
  if (kind === 'watermark') return;
  const isBackground = kind === 'background';
  const found = await pagesWhere(docId, pageIds, some =>
    isBackground
      ? engine.call('pages.hidingBackground', { docId, pageIds: some })
      : engine.call('pages.overprinted', { docId, pageIds: some, stampId }),
  );
  if (found.length === 0) return;
  takeBackToast(told);
  toastInTurn(isBackground ? hiddenText(told, found.length, pageIds.length) : overprintedText(told, docId, found));
}

/** Behind all else that is asked of the engine. Given up at the next change of the document, and where it fails. */
async function pagesWhere(docId: string, pageIds: number[], ask: (some: number[]) => Promise<number[]>): Promise<number[]> {
  const revisionNow = () => tabFor(docId)?.info.revision;
  const revision = revisionNow();
  const found: number[] = [];
  for (let from = 0; from < pageIds.length; from += PAGES_A_CALL) {
    const some = await ask(pageIds.slice(from, from + PAGES_A_CALL)).catch(() => undefined);
    if (!some || revisionNow() !== revision) return [];
    found.push(...some);
  }
  return found;
}

function hiddenText(told: string, count: number, all: number): string {
  const reason = `${count === 1 ? 'the page paints most of its' : 'these pages paint most of their'} sheet, usually white.`;
  if (count === all) return `The background hardly shows: ${reason}`;
  return `${told} On ${count.toLocaleString()} of them it hardly shows: ${reason}`;
}

function overprintedText(told: string, docId: string, found: number[]): string {
  const range = formatPageRange(indicesOf(tabFor(docId)!.info.pages, found));
  const pages =
    range.length > LONGEST_RANGE ? `${found.length.toLocaleString()} of them` : `page${/\D/.test(range) ? 's' : ''} ${range}`;
  return `${told} On ${pages} it lies on what was there already, or close to it.`;
}
