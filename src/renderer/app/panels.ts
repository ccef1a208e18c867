// Which panels stand beside the pages. Most windows have room for one only: the inspector then covers the side panel, since with both
// a fitted page would shrink, and move, as soon as someone begins to work on it.
import type { Dispose } from '../host/types';
import { useApp } from '../state/store';
import type { AppState } from '../state/types';
import { useFrame } from './frameStore';

/** In CSS pixels. */
const ROOM_FOR_BOTH = '(min-width: 1400px)';
/** In milliseconds. The page grows with the room, and a double-click has to end on what it began on. */
const DOUBLE_CLICK = 400;

/** The mode in which the inspector has opened by itself. */
let openedIn: string | undefined;

/** For one that comes by itself, with what was chosen. It goes with the mode. */
export function openInspector(): void {
  const { inspector, mode } = useApp.getState();
  if (!inspector || openedIn) openedIn = mode;
  useApp.setState({ inspector: true });
}

/** The id of the side panel that is in sight; empty without one. */
export function shownPanel(
  { sidebar, inspector } = useApp.getState(),
  { covering }: { covering: boolean } = useFrame.getState(),
): string {
  return inspector && covering ? '' : sidebar;
}

export function useShownPanel(): string {
  const covering = useFrame(state => state.covering);
  return useApp((state: AppState) => shownPanel(state, { covering }));
}

export function showPanel(id: string): void {
  useApp.setState({ sidebar: id, ...(useFrame.getState().covering && { inspector: false }) });
}

export function togglePanel(id: string): void {
  if (shownPanel() === id) useApp.setState({ sidebar: '' });
  else showPanel(id);
}

export function followPanels(): Dispose {
  const room = window.matchMedia(ROOM_FOR_BOTH);
  const listening = new AbortController();
  const { signal } = listening;
  let timer: ReturnType<typeof setTimeout> | undefined;
  /** Who has opened the inspector from within the side panel is at work there. */
  const follow = (isAtWorkThere = false) => useFrame.setState({ covering: !room.matches && !isAtWorkThere });

  function onClick({ target }: MouseEvent): void {
    if (!(target as Element).closest?.('.viewer')) return;
    clearTimeout(timer);
    timer = setTimeout(follow, DOUBLE_CLICK);
  }

  follow();
  room.addEventListener('change', () => follow(), { signal });
  window.addEventListener('click', onClick, { capture: true, signal });
  const stop = useApp.subscribe((now, before) => {
    if (now.inspector && !before.inspector) follow(document.activeElement?.closest('.sidebar') != null);
    // Who opens it again wants to keep it.
    if (!now.inspector) openedIn = undefined;
    if (now.mode === before.mode || !openedIn || openedIn === now.mode) return;
    openedIn = undefined;
    useApp.setState({ inspector: false });
  });
  return () => {
    clearTimeout(timer);
    listening.abort();
    stop();
  };
}
