// What the user should know of the active document before changing it.
import { Notice } from '../kit/messages';
import { activeTab, useApp } from '../state/store';

const REPAIRED = 'This file was repaired while opening. Save a copy before editing further.';

export function Notices() {
  const tab = useApp(activeTab);
  const info = tab?.info;
  const news = [...(info?.repaired ? [REPAIRED] : []), ...(info?.notices ?? [])];
  return (
    <>
      {news.length > 0 && <Notice>{news.join(' ')}</Notice>}
      {/* In the copy that a save has made, the signature is broken already. */}
      {info?.hasSignatures && !tab?.wasSaved && <Notice>Changes will invalidate the signature. Saving creates a copy.</Notice>}
    </>
  );
}
