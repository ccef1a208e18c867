// A list of files that a tool makes or takes.
import { Tag } from '../../../kit/messages';
import './FileList.css';

const SHOWN = 200;

export interface FileEntry {
  name: string;
  tag?: string;
  note?: string;
  tone?: 'warning' | 'success';
}

export function FileList({ label, entries }: { label: string; entries: FileEntry[] }) {
  return (
    // The keyboard must be able to scroll it.
    <ul aria-label={label} tabIndex={0} className="file-list box">
      {entries.slice(0, SHOWN).map(({ name, tag, note, tone }, position) => (
        <li key={position} className={tone}>
          <FileName name={name} />
          {tag && <Tag tone={tone}>{tag}</Tag>}
          {note && <small className="muted">{note}</small>}
        </li>
      ))}
      {entries.length > SHOWN && <li className="muted">and {(entries.length - SHOWN).toLocaleString()} more</li>}
    </ul>
  );
}

export function FileName({ name }: { name: string }) {
  return (
    <span className="cut" title={name}>
      {name}
    </span>
  );
}

/** In whole kilobytes, since an estimate tells no more: "1 KB", "740 KB", "5.0 MB". */
export function roughSize(bytes: number): string {
  return bytes < 2 ** 20 ? `${Math.max(1, Math.round(bytes / 2 ** 10))} KB` : `${(bytes / 2 ** 20).toFixed(1)} MB`;
}
