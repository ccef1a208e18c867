// The surface through which the active tool draws on a page and gets the pointer.
import { memo, useRef } from 'react';
import type { PageGeometry } from '../../host/types';
import { PluginBoundary } from '../../kit/PluginBoundary';
import { host, useHostVersion } from '../../state/host';
import { reportFailure } from '../../state/ui';
import { pointOnPage } from '../edit-overlay/pageInput';
import { useEnterAsClick } from '../input/useEnterAsClick';

export const ToolOverlay = memo(function ToolOverlay({ page, scale }: { page: PageGeometry; scale: number }) {
  useHostVersion();
  const tool = host.activeTool === null ? undefined : host.tools.get(host.activeTool);
  const element = useRef<HTMLDivElement>(null);
  const pointOf = (place: { clientX: number; clientY: number }) => pointOnPage(page, element.current!, scale, place);
  useEnterAsClick(element, place => {
    tool?.onPointerDown?.(page, pointOf(place));
    tool?.onPointerUp?.(page, pointOf(place));
  });
  if (!tool) return null;

  return (
    <div
      ref={element}
      className="tool-overlay"
      style={{ cursor: tool.cursor, touchAction: tool.onPointerDown && 'none' }}
      onPointerDown={press => {
        // React also brings the presses in a menu that the tool's overlay has opened elsewhere.
        if (press.button !== 0 || !press.currentTarget.contains(press.target as Node)) return;
        press.currentTarget.setPointerCapture(press.pointerId);
        tool.onPointerDown?.(page, pointOf(press));
      }}
      onPointerMove={move => tool.onPointerMove?.(page, pointOf(move))}
      onPointerUp={release => tool.onPointerUp?.(page, pointOf(release))}
    >
      {tool.overlay && (
        <PluginBoundary key={tool.id} name="The tool" onFailure={reportFailure}>
          <tool.overlay page={page} />
        </PluginBoundary>
      )}
    </div>
  );
});
