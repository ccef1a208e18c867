// The Attachments panel: the files that the document carries.
import { Download, FilePlus, Paperclip, Trash2 } from 'lucide-react';
import { useState } from 'react';
import type { AttachmentInfo } from '../../../../shared/operations/attachments';
import { IconButton } from '../../../kit/Button';
import { formatBytes } from '../../../kit/formatBytes';
import { Toolbar } from '../../../kit/groups';
import { EmptyState } from '../../../kit/messages';
import { toastFailure, useDocumentList, type PanelProps } from '../documentPanel';
import { attachFiles, deleteAttachment, saveAttachment } from './attachmentActions';

export function AttachmentsPanel(panel: PanelProps) {
  const [items] = useDocumentList(panel, 'attachments.list');
  const [selected, setSelected] = useState<string>();
  const chosen = items?.find(item => item.id === selected);

  const report = toastFailure(panel.context);
  const save = (item: AttachmentInfo) => saveAttachment(panel, item).catch(report);
  const remove = (item: AttachmentInfo) => deleteAttachment(panel, item).then(done => done && setSelected(undefined), report);
  return (
    <div className="document-panel">
      <Toolbar label="Attachment actions">
        <IconButton label="Attach files" onClick={() => attachFiles(panel).catch(report)}>
          <FilePlus />
        </IconButton>
        <IconButton label="Save attachment as" disabled={!chosen} onClick={() => chosen && save(chosen)}>
          <Download />
        </IconButton>
        <IconButton label="Delete attachment" disabled={!chosen} onClick={() => chosen && remove(chosen)}>
          <Trash2 />
        </IconButton>
      </Toolbar>
      {items?.length === 0 && <EmptyState icon={Paperclip}>No attached files. Choose Attach files to add one.</EmptyState>}
      {items && items.length > 0 && (
        <ul role="listbox" aria-label="Attached files" className="list panel-list">
          {items.map((item, index) => (
            <Row
              key={index}
              item={item}
              selected={item.id === selected}
              onSelect={() => setSelected(item.id)}
              onSave={() => save(item)}
            />
          ))}
        </ul>
      )}
    </div>
  );
}

interface RowProps {
  item: AttachmentInfo;
  selected: boolean;
  onSelect(): void;
  onSave(): void;
}

function Row({ item: { name, description, size, pageIndex }, selected, onSelect, onSave }: RowProps) {
  return (
    <li
      role="option"
      aria-selected={selected}
      tabIndex={0}
      onClick={onSelect}
      onKeyDown={event => event.key === 'Enter' && onSelect()}
      onDoubleClick={onSave}
    >
      <Paperclip />
      <div className="attachment">
        <span className="cut" title={description || name}>
          {name}
        </span>
        <small className="muted">
          {pageIndex !== null && `Page ${pageIndex + 1} · `}
          {formatBytes(size)}
        </small>
      </div>
    </li>
  );
}
