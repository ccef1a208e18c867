// Tells the places where text is typed from the rest of the page.

const TEXT_TYPES = ['text', 'search', 'url', 'tel', 'email', 'password', 'number'];

/** Also one that is read-only or disabled. */
export function isTextField(element: EventTarget | null): element is HTMLElement {
  if (element instanceof HTMLInputElement) return TEXT_TYPES.includes(element.type);
  return element instanceof HTMLTextAreaElement || (element instanceof HTMLElement && element.isContentEditable);
}

function isTextEntry(target: EventTarget | null): target is HTMLElement {
  return isTextField(target) && !target.matches(':is(input, textarea):is([readonly], :disabled)');
}

/** The element that has the focus while text is typed at `target`. */
export function textEntryOf(target: EventTarget | null): HTMLElement | null {
  if (!isTextEntry(target)) return null;
  let place = target;
  while (place.isContentEditable && place.parentElement?.isContentEditable) place = place.parentElement;
  return place;
}
