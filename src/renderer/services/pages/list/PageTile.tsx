// One page in a list of pages: its paper with the thumbnail, and its number.
import type { ComponentProps, ReactNode } from 'react';
import type { PageInfo } from '../../../../shared/documents';
import { classNames } from '../../../kit/classNames';
import type { Size } from '../../../viewer/layout/rows';
import { NotShownMark } from '../../../viewer/page/PageNotShown';
import './PageTile.css';

export interface TileState {
  docId: string;
  page: PageInfo;
  pageCount: number;
  selected: boolean;
  focused: boolean;
  dragged: boolean;
}
interface PageTileProps extends TileState, ComponentProps<'li'> {
  paper: Size;
  thumbnail: ReactNode;
}

export function PageTile(props: PageTileProps) {
  const { docId, page, pageCount, selected, focused, dragged, paper, thumbnail, children, ...item } = props;
  const number = page.index + 1;
  const label = page.label && page.label !== String(number) ? page.label : undefined;
  return (
    <li
      role="option"
      className={classNames('page-tile', dragged && 'dragged')}
      aria-label={label ? `Page ${number}, labelled ${label}` : `Page ${number}`}
      aria-selected={selected}
      aria-posinset={number}
      aria-setsize={pageCount}
      tabIndex={focused ? 0 : -1}
      data-index={page.index}
      data-page-id={page.id}
      draggable
      {...item}
    >
      <div className="paper" style={paper}>
        {thumbnail}
        <NotShownMark docId={docId} pageId={page.id} />
      </div>
      <div className="caption">
        <span className="number">{number}</span>
        {label && (
          <span className="cut" title={label}>
            {label}
          </span>
        )}
      </div>
      {children}
    </li>
  );
}
