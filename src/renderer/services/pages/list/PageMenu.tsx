// A menu of page commands: that of a list of pages, or of the further page tools.
import { Fragment } from 'react';
import { reporting } from '../../../host/Listeners';
import type { Icon } from '../../../host/types';
import { ContextMenu } from '../../../kit/ContextMenu';
import { reportFailure } from '../../../state/ui';

export interface PageMenuEntry {
  label: string;
  icon: Icon;
  /** Only shown. */
  shortcut?: string;
  disabled?: boolean;
  run(): unknown;
}

interface PageMenuProps {
  label?: string;
  x: number;
  y: number;
  /** A line parts one group from the next. */
  groups: PageMenuEntry[][];
  onClose(): void;
  /** Comes before the chosen entry runs. */
  onChoose?(): void;
}

export function PageMenu({ label = 'Pages', x, y, groups, onClose, onChoose }: PageMenuProps) {
  function choose(run: PageMenuEntry['run']): void {
    onChoose?.();
    onClose();
    reporting(reportFailure, run);
  }
  return (
    <ContextMenu x={x} y={y} label={label} onClose={onClose}>
      {groups.map((entries, position) => (
        <Fragment key={position}>
          {position > 0 && <hr />}
          {entries.map(({ label, icon: EntryIcon, shortcut, disabled, run }) => (
            <button key={label} type="button" role="menuitem" aria-label={label} disabled={disabled} onClick={() => choose(run)}>
              <EntryIcon />
              {label}
              {shortcut && <span className="shortcut">{shortcut}</span>}
            </button>
          ))}
        </Fragment>
      ))}
    </ContextMenu>
  );
}
