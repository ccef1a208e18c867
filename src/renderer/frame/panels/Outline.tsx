// The document's bookmarks as a plain list, for when no plugin provides that panel.
import { Bookmark } from 'lucide-react';
import { Fragment } from 'react';
import type { OutlineEntry } from '../../../shared/documents';
import { bridge } from '../../bridge';
import { EmptyState } from '../../kit/messages';
import { reportFailure } from '../../state/ui';
import { revealPage } from '../../viewer/viewerHandle';
import { PanelRow } from './PanelRow';

const INDENT = 16;

interface OutlineProps {
  docId: string;
  items: OutlineEntry[];
}

export function Outline({ docId, items }: OutlineProps) {
  if (items.length === 0) {
    return <EmptyState icon={Bookmark}>No bookmarks in this document.</EmptyState>;
  }
  return (
    <div className="panel-rows">
      <Items docId={docId} items={items} />
    </div>
  );
}

function Items({ docId, items }: OutlineProps) {
  return items.map((item, index) => (
    <Fragment key={index}>
      <PanelRow onClick={() => follow(docId, item)}>
        <Bookmark />
        <span className="cut" title={item.title}>
          {item.title}
        </span>
      </PanelRow>
      {item.children && (
        <div style={{ paddingInlineStart: INDENT }}>
          <Items docId={docId} items={item.children} />
        </div>
      )}
    </Fragment>
  ));
}

function follow(docId: string, { page, uri }: OutlineEntry): void {
  if (page !== undefined) revealPage(docId, page);
  else if (uri) bridge.openExternal(uri).catch(reportFailure);
}
