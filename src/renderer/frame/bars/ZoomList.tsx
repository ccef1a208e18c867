// The list of zoom levels and fits.
import type { MouseEvent } from 'react';
import { setZoom } from '../../app/zoom';
import { zoomOfMode } from '../../state/windowHooks';
import { activeTab, useApp } from '../../state/store';
import { focusViewer } from '../focusViewer';

const LEVELS = [0.1, 0.25, 0.5, 0.75, 1, 1.25, 1.5, 2, 4, 8, 16, 32, 64];
const FITS = { width: 'Fit width', page: 'Fit page' };

const percent = (zoom: number) => `${Math.round(zoom * 100)}%`;

export function ZoomList() {
  const zoom = useApp(state => activeTab(state)?.zoom ?? 1);
  const fit = useApp(state => activeTab(state)?.fit);
  const isForPages = useApp(state => !zoomOfMode.has(state.mode));
  const levels = fit || LEVELS.includes(zoom) ? LEVELS : [zoom, ...LEVELS];
  return (
    <select
      aria-label="Zoom"
      disabled={!isForPages}
      value={fit ? `fit-${fit}` : zoom}
      onChange={event => setZoom(event.target.value)}
      onClick={leaveAfterChoice}
    >
      {levels.map(level => (
        <option key={level} value={level}>
          {percent(level)}
        </option>
      ))}
      {Object.entries(FITS).map(([id, name]) => (
        <option key={id} value={`fit-${id}`}>
          {id === fit ? `${name} (${percent(zoom)})` : name}
        </option>
      ))}
    </select>
  );
}

/** After a choice by pointer the keys turn pages again. The list takes the focus back as it closes, so this comes later. */
function leaveAfterChoice({ detail, target }: MouseEvent): void {
  if (detail > 0 && target instanceof HTMLOptionElement) setTimeout(focusViewer);
}
