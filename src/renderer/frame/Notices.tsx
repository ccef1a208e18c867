// What the user should know of the active document before changing it.
import { TriangleAlert } from 'lucide-react';
import { activeTab, useApp } from '../state/store';

const REPAIRED = 'This file was repaired while opening. Save a copy before editing further.';

export function Notices() {
  const info = useApp(state => activeTab(state)?.info);
  return (
    <>
      {info?.repaired && <Notice text={[REPAIRED, ...(info.notices ?? [])].join(' ')} />}
      {info?.hasSignatures && <Notice text="Changes will invalidate the signature. Saving creates a copy." />}
    </>
  );
}

function Notice({ text }: { text: string }) {
  return (
    <p className="notice" role="status">
      <TriangleAlert />
      {text}
    </p>
  );
}
