// Keeps the page in its document and its window, and the window from closing unasked.

/** Takes away what reaches outside, and what the content-security policy has no say in. */
export function confineFrame(): void {
  // With three arguments, the document's `open` is the window's.
  for (const owner of [window, Document.prototype])
    Object.defineProperty(owner, 'open', { value: () => null, writable: false, configurable: false });
  // Only the main process closes the window and prints.
  for (const name of ['close', 'print']) Object.defineProperty(window, name, { value: () => {} });
  for (const name of ['RTCPeerConnection', 'webkitRTCPeerConnection']) Reflect.deleteProperty(window, name);
}

/** `onBlocked` is told the addresses that the content-security policy stopped, since no request is ever made for them. */
export function guardDocument(onBlocked: (url: string) => void): void {
  const navigation = Reflect.get(window, 'navigation') as EventTarget;
  // Taken now, since the page could replace it. An address such as "ssh:" makes no request that the runtime could refuse.
  const cancel: (event: Event) => void = Function.prototype.call.bind(Event.prototype.preventDefault);
  navigation.addEventListener('navigate', event => cancel(event));
  addEventListener('click', cancelLink, true);
  addEventListener('auxclick', cancelLink, true);
  // The browser then has a question before it closes the window, which the runtime hears and answers.
  addEventListener('beforeunload', event => event.preventDefault(), true);
  addEventListener('securitypolicyviolation', event => onBlocked(event.blockedURI), true);
}

/** A link with a target, or clicked with Ctrl or the middle button, would open another window. */
function cancelLink(event: MouseEvent): void {
  if (event.target instanceof Element && event.target.closest(':any-link')) event.preventDefault();
}
