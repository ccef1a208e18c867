// What the user should know of the active document before changing it.
import { pageNumbersText } from '../../shared/plural';
import { Notice } from '../kit/messages';
import { useNotShown } from '../state/notShown';
import { activeTab, useApp } from '../state/store';

const REPAIRED = 'This file was repaired while opening. Save a copy before editing further.';

const lackingText = (pages: number[]) =>
  pages.length === 1
    ? `Page ${pages[0]} can’t show all its letters: their font is neither in the file nor on this computer.`
    : `Pages ${pageNumbersText(pages)} can’t show all their letters: their fonts are neither in the file nor on this computer.`;

export function Notices() {
  const tab = useApp(activeTab);
  const info = tab?.info;
  const lacking = useNotShown(state => state.lacking[info?.docId ?? '']);
  const pages = (info?.pages ?? []).flatMap(({ id }, index) => (lacking?.includes(id) ? [index + 1] : []));
  const repaired = info?.repaired && !tab?.wasSaved ? [REPAIRED] : [];
  const news = [...repaired, ...(info?.notices ?? []), ...(pages.length ? [lackingText(pages)] : [])];
  return (
    <>
      {news.length > 0 && <Notice>{news.join(' ')}</Notice>}
      {/* In the copy that a save has made, the signature is broken already. */}
      {info?.hasSignatures && !tab?.wasSaved && <Notice>Changes will invalidate the signature. Saving creates a copy.</Notice>}
    </>
  );
}
