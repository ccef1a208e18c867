// Makes the system's dialogs modal. They belong to another program, so the window manager doesn't.

/** What starts an action. Releases pass, so that a key or a drag from before the dialog comes to its end. */
const STARTING_EVENTS = ['keydown', 'pointerdown', 'mousedown', 'click', 'dblclick', 'contextmenu', 'wheel', 'drop'];

const VEIL = 'html::after { content: ""; position: fixed; inset: 0; z-index: 2147483647; background: rgb(0 0 0 / 25%) }';
/** One click puts a file dialog behind the window, which would then seem to hang. */
const HINT = `html::after {
  content: "A dialog is waiting for your answer. It may lie behind this window.";
  display: grid; place-items: center; background: rgb(0 0 0 / 85%); color: white; font-size: 16px;
}`;

/** Answers the function that covers the page and uncovers it. */
export function createCover(): (isCovered: boolean) => void {
  const veil = new CSSStyleSheet();

  function swallow(event: Event): void {
    if (!event.isTrusted || !document.adoptedStyleSheets.includes(veil)) return;
    event.preventDefault();
    event.stopImmediatePropagation();
    if (event.type === 'pointerdown') veil.replaceSync(VEIL + HINT);
  }

  for (const type of STARTING_EVENTS) addEventListener(type, swallow, { capture: true, passive: false });
  return isCovered => {
    veil.replaceSync(VEIL);
    const others = document.adoptedStyleSheets.filter(sheet => sheet !== veil);
    document.adoptedStyleSheets = isCovered ? [...others, veil] : others;
  };
}
