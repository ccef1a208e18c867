// Draws the menu of text fields. It handles no event itself: see textMenuInput.ts.
import { clamp } from '../../shared/clamp';
import './TextMenu.css';
import { useEffect, useLayoutEffect, useRef, useState } from 'react';
import type { TextMenuData } from '../../shared/requests';
import { Button } from '../kit/Button';
import { textMenuEntries, type TextMenuEntry } from './textMenuEntries';
import { askRuntime, SETTLE_MS, useTextMenu, type OpenMenu } from './textMenuState';

const EDGE_GAP = 8;

interface Size {
  width: number;
  height: number;
}

export function TextMenu() {
  const menu = useTextMenu(state => state.menu);
  return menu && <Menu key={menu.id} {...menu} />;
}

function Menu({ id, x, y, data, changedAt, active }: OpenMenu) {
  const ref = useRef<HTMLDivElement>(null);
  const [position, setPosition] = useState<{ left: number; top: number }>();
  const [settledSince, setSettledSince] = useState<number>();

  useLayoutEffect(() => {
    setPosition(menuPlace({ x, y }, ref.current!.getBoundingClientRect(), { width: innerWidth, height: innerHeight }));
  }, [x, y, data]);
  useEffect(() => afterNextPaint(() => askRuntime(id)), [id]);
  useEffect(() => {
    const timer = setTimeout(() => setSettledSince(changedAt), SETTLE_MS);
    return () => clearTimeout(timer);
  }, [changedAt]);

  return (
    <div
      ref={ref}
      role="menu"
      aria-label="Text"
      className="context-menu text-menu"
      data-testid="text-menu"
      data-ready={data !== null}
      data-settled={settledSince === changedAt}
      style={position ?? { left: x, top: y, visibility: 'hidden' }}
    >
      {textMenuEntries(data).map(entry => (
        <Row key={entry.id} entry={entry} isActive={entry.id === active} />
      ))}
      <span aria-live="polite" className="spoken">
        {announcement(data)}
      </span>
    </div>
  );
}

function Row({ entry: { id, kind, label, disabled }, isActive }: { entry: TextMenuEntry; isActive: boolean }) {
  if (kind === 'line') return <hr />;
  if (kind === 'note') {
    return (
      <div role="menuitem" aria-disabled="true">
        {label}
      </div>
    );
  }
  return (
    <Button role="menuitem" tabIndex={-1} disabled={disabled} data-entry={id} aria-current={isActive || undefined}>
      <span className="cut">{label}</span>
    </Button>
  );
}

function announcement(data: TextMenuData | null): string {
  if (!data?.word) return 'Text menu';
  return data.suggestions.length ? `Suggestions: ${data.suggestions.join(', ')}` : 'No suggestions';
}

function menuPlace(at: { x: number; y: number }, size: Size, window: Size): { left: number; top: number } {
  return {
    left: clamp(at.x, EDGE_GAP, window.width - size.width - EDGE_GAP),
    top: clamp(at.y, EDGE_GAP, window.height - size.height - EDGE_GAP),
  };
}

/** Answers the function that calls it off. */
function afterNextPaint(run: () => void): () => void {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const frame = requestAnimationFrame(() => (timer = setTimeout(run)));
  return () => {
    cancelAnimationFrame(frame);
    clearTimeout(timer);
  };
}
