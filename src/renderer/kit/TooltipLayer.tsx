// Draws the title of any button, and of any text that may be cut, as a tooltip in the window's own look, for the pointer and for the keyboard.
import { useEffect, useLayoutEffect, useRef, useState } from 'react';
import { clamp } from '../../shared/clamp';
import { splitTitle } from './shortcutHints';

const DELAY_MILLISECONDS = 400;
const BUTTON_GAP = 6;
const EDGE_GAP = 8;

/** The window draws one of these. */
export function TooltipLayer() {
  const [button, setButton] = useState<HTMLElement | null>(null);
  useEffect(() => watchButtons(setButton), []);
  return button && <ButtonTooltip button={button} onGone={() => setButton(null)} />;
}

function ButtonTooltip({ button, onGone }: { button: HTMLElement; onGone(): void }) {
  const ref = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => place(ref.current!, button.getBoundingClientRect()), [button]);
  useEffect(() => {
    // A button that is removed or hidden sends no event, but it does lose its size.
    const observer = new ResizeObserver(() => button.offsetWidth === 0 && onGone());
    observer.observe(button);
    return () => observer.disconnect();
  }, [button, onGone]);
  const { label, hint } = button.matches('button') ? splitTitle(button.title) : { label: button.title, hint: '' };
  return (
    <div ref={ref} role="tooltip" className="tooltip">
      {label.trim()}
      {hint && <span>{hint}</span>}
    </div>
  );
}

/** Below the button, or above it where there is no room. */
function place(tooltip: HTMLElement, button: DOMRect): void {
  const { offsetWidth: width, offsetHeight: height, style } = tooltip;
  const centred = button.left + (button.width - width) / 2;
  const below = button.bottom + BUTTON_GAP;
  style.left = `${clamp(centred, EDGE_GAP, window.innerWidth - width - EDGE_GAP)}px`;
  style.top = `${below + height > window.innerHeight ? button.top - BUTTON_GAP - height : below}px`;
}

/** Tells `show` of the button that the user dwells on, and of none when they move on. Answers the end of the watch. */
function watchButtons(show: (button: HTMLElement | null) => void): () => void {
  // Titles stay in the markup, since code finds buttons by them. An empty one on top silences the browser's own tooltip.
  const cover = Object.assign(document.createElement('i'), { className: 'cover', title: '' });
  let hovered: HTMLElement | null = null;
  let tabbing = false;
  let timer: number | undefined;

  function dwellOn(button: HTMLElement | null): void {
    window.clearTimeout(timer);
    show(null);
    if (button) timer = window.setTimeout(() => button.isConnected && tellsMore(button) && show(button), DELAY_MILLISECONDS);
  }

  function hover(button: HTMLElement | null): void {
    if (button === hovered) return;
    hovered = button;
    if (button) button.append(cover);
    else cover.remove();
    dwellOn(button);
  }

  function onKey(event: KeyboardEvent): void {
    tabbing = event.type === 'keydown' && event.key === 'Tab';
    if (event.type === 'keydown') dwellOn(null);
  }

  const listening = new AbortController();
  const options = { capture: true, passive: true, signal: listening.signal };
  window.addEventListener('pointerover', event => hover(event.pointerType === 'touch' ? null : titledButton(event)), options);
  window.addEventListener('pointerout', event => event.relatedTarget ?? hover(null), options);
  window.addEventListener('keydown', onKey, options);
  window.addEventListener('keyup', onKey, options);
  // Only for a focus that the user has moved: a dialog that hands it over must not open with a tooltip.
  window.addEventListener('focusin', event => tabbing && dwellOn(titledButton(event)), options);
  for (const type of ['pointerdown', 'wheel', 'blur']) window.addEventListener(type, () => dwellOn(null), options);
  return () => {
    listening.abort();
    window.clearTimeout(timer);
    cover.remove();
  };
}

/** A text that is shown whole needs no tooltip. */
function tellsMore(element: HTMLElement): boolean {
  return element.matches('button') || element.scrollWidth > element.clientWidth || element.title !== element.textContent;
}

function titledButton({ target }: Event): HTMLElement | null {
  return target instanceof Element ? target.closest(':is(button, .cut)[title]:not([title=""])') : null;
}
