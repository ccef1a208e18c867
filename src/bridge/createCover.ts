// Makes the system's dialogs modal. They belong to another program, so the window manager doesn't.

/** What starts an action. Releases pass, so that a key or a drag from before the dialog comes to its end. */
const STARTING_EVENTS = ['keydown', 'pointerdown', 'mousedown', 'click', 'dblclick', 'contextmenu', 'wheel', 'drop'];

/** A file dialog can slip behind the window. The veil then tells why the window doesn't answer. */
const VEIL = 'html::after { content: ""; position: fixed; inset: 0; z-index: 2147483647; background: rgb(0 0 0 / 25%) }';

/** Answers the function that covers the page and uncovers it. */
export function createCover(): (isCovered: boolean) => void {
  const veil = new CSSStyleSheet();
  veil.replaceSync(VEIL);

  function swallow(event: Event): void {
    if (!event.isTrusted || !document.adoptedStyleSheets.includes(veil)) return;
    event.preventDefault();
    event.stopImmediatePropagation();
  }

  for (const type of STARTING_EVENTS) addEventListener(type, swallow, { capture: true, passive: false });
  return isCovered => {
    const others = document.adoptedStyleSheets.filter(sheet => sheet !== veil);
    document.adoptedStyleSheets = isCovered ? [...others, veil] : others;
  };
}
