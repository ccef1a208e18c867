// What each tool lays over a page.
import type { ReactElement } from 'react';
import type { PageGeometry } from '../../../host/types';
import { CalloutOverlay, ClickDraftOverlay } from '../drawing/draftOverlays';
import { InkOverlay } from '../drawing/InkOverlay';
import { PolyOverlay } from '../drawing/PolyOverlay';
import { ShapeOverlay } from '../drawing/ShapeOverlay';
import { StampOverlay } from '../drawing/StampOverlay';
import { MarkupOverlay, SelectOverlay } from '../markup/textOverlays';
import './CommentOverlay.css';
import type { ToolId } from './toolStore';

export function CommentOverlay({ page, tool }: { page: PageGeometry; tool: ToolId }): ReactElement {
  switch (tool) {
    case 'select':
      return <SelectOverlay page={page} />;
    case 'highlight':
    case 'underline':
    case 'strike':
    case 'squiggly':
      return <MarkupOverlay page={page} tool={tool} />;
    case 'note':
    case 'textbox':
      return <ClickDraftOverlay page={page} tool={tool} />;
    case 'callout':
      return <CalloutOverlay page={page} />;
    case 'rect':
    case 'ellipse':
    case 'line':
    case 'arrow':
      return <ShapeOverlay page={page} tool={tool} />;
    case 'polyline':
    case 'polygon':
    case 'cloud':
      return <PolyOverlay page={page} tool={tool} />;
    case 'ink':
      return <InkOverlay page={page} />;
    case 'stamp':
      return <StampOverlay page={page} />;
  }
}
