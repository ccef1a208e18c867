// A tool with which a box is dragged over a page. It stops at Escape, and when the mode or the document changes.
import { create } from 'zustand';
import type { Rect } from '../../../shared/pageSpaces';
import { follow } from '../../app/follow';
import { pctRect } from '../../geometry';
import type { Dispose, PageGeometry, PluginContext } from '../../host/types';
import { anyDialogOpen } from '../../kit/dialogs/Dialog';
import { errorText } from '../../kit/errorText';
import { isClick } from '../../kit/presses';
import { useApp } from '../../state/store';
import { takeBackToast } from '../../state/ui';
import { IDLE, liesOn, moved, pressed, released, shownRect, type BoxDrag } from './boxDrag';
import './boxTool.css';

interface BoxToolOptions {
  id: string;
  /** The toasts that tell of its start and of its end by command. */
  texts: { on: string; off: string };
  /** The box stays, and no other is begun, until `use` has ended. */
  keepsBox?: boolean;
  /** A failure is shown as a toast. */
  use(page: PageGeometry, rect: Rect<'shown'>): Promise<void>;
}

export interface BoxTool {
  isOn(): boolean;
  toggle(): void;
  dispose: Dispose;
}

export function registerBoxTool({ tools, ui }: PluginContext, { id, texts, keepsBox, use }: BoxToolOptions): BoxTool {
  const useDrag = create<{ drag: BoxDrag }>(() => ({ drag: IDLE }));
  const setDrag = (drag: BoxDrag) => useDrag.setState({ drag });
  const dragNow = () => useDrag.getState().drag;
  const isOn = () => tools.active() === id;

  function stop(): void {
    if (isOn()) tools.activate(null);
    takeBackToast(texts.on);
    setDrag(IDLE);
  }

  async function finish(drag: BoxDrag): Promise<void> {
    setDrag(keepsBox ? drag : IDLE);
    if (drag.kind !== 'drawn') return;
    await use(drag.page, shownRect(drag)).catch(error => ui.toast(errorText(error)));
    if (dragNow() === drag) setDrag(IDLE);
  }

  function BoxOverlay({ page }: { page: PageGeometry }) {
    const box = useDrag(({ drag }) => (drag.kind !== 'idle' && liesOn(drag, page) ? drag : undefined));
    return box && <div className="dragged-box" style={pctRect(page, shownRect(box))} />;
  }

  tools.register({
    id,
    cursor: 'crosshair',
    overlay: BoxOverlay,
    onPointerDown: (page, point) => setDrag(pressed(dragNow(), page, point)),
    onPointerMove: (page, point) => setDrag(moved(dragNow(), page, point)),
    onPointerUp: (page, point) => dragNow().kind === 'dragging' && finish(isClick() ? IDLE : released(dragNow(), page, point)),
  });
  const onKey = ({ key }: KeyboardEvent) => key === 'Escape' && !anyDialogOpen() && stop();
  window.addEventListener('keydown', onKey);
  const stopFollowing = follow(({ mode, activeId }) => `${mode} ${activeId}`, stop);

  return {
    isOn,
    toggle() {
      ui.toast(isOn() ? texts.off : texts.on);
      if (isOn()) return stop();
      useApp.setState({ hand: false });
      tools.activate(id);
    },
    dispose() {
      window.removeEventListener('keydown', onKey);
      stopFollowing();
    },
  };
}
