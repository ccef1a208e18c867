// The zoom of the active tab, and that of a document that has just been opened.
import type { ViewState } from '../../shared/files';
import type { AppSettings } from '../../shared/requests';
import { zoomOfMode } from '../state/windowHooks';
import { activeTab, setView, useApp } from '../state/store';
import type { DocumentTab } from '../state/types';
import { fitZoom } from '../viewer/layout/fitZoom';
import { clampZoom, stepZoom } from '../viewer/layout/zoomSteps';
import { viewerSize } from '../viewer/viewerHandle';

/** About what the frame leaves the viewer of the window, until the viewer has measured itself. */
const FRAME = { width: 252, height: 157 };

/** `value` is "fit-width", "fit-page" or a number as text. */
export function setZoom(value: string): void {
  const tab = activeTab();
  if (!tab) return;
  const fit = fitOf(value);
  const zoom = fit ? fitZoom(tab, fit, viewerSize()) : clampZoom(Number(value));
  if (!Number.isNaN(zoom)) setView(tab.info.docId, { zoom, fit });
}

export function zoomByStep(direction: 1 | -1): void {
  const zoomHere = zoomOfMode.get(useApp.getState().mode);
  if (zoomHere) zoomHere(direction);
  else setZoom(String(stepZoom(activeTab()?.zoom ?? 1, direction)));
}

export function withDefaultZoom(tab: DocumentTab, defaultZoom: AppSettings['defaultZoom']): DocumentTab {
  if (typeof defaultZoom === 'number') return { ...tab, zoom: defaultZoom };
  const fit = fitOf(defaultZoom);
  const viewer = { width: window.innerWidth - FRAME.width, height: window.innerHeight - FRAME.height };
  return fit ? { ...tab, fit, zoom: fitZoom(tab, fit, viewer) } : { ...tab, zoom: 1 };
}

function fitOf(value: string): ViewState['fit'] {
  if (value === 'fit-width') return 'width';
  return value === 'fit-page' ? 'page' : undefined;
}
