// A tooltip for what is no button. A button needs only its `title`, which the tooltip layer draws.
import type { ReactNode } from 'react';
import { titleWithShortcut } from './shortcutHints';

export function Tooltip({ label, shortcut, children }: { label: string; shortcut?: string; children: ReactNode }) {
  return (
    <span className="with-tooltip">
      {children}
      <span role="tooltip" className="tooltip">
        {titleWithShortcut(label, shortcut)}
      </span>
    </span>
  );
}
