/** The window may write to the clipboard only in a "copy" event. Answers whether the browser has let it. */
export function copyInEvent(fill: (clipboard: DataTransfer) => void): boolean {
  function onCopy(event: ClipboardEvent): void {
    if (event.clipboardData) fill(event.clipboardData);
    event.preventDefault();
    event.stopImmediatePropagation();
  }
  window.addEventListener('copy', onCopy, true);
  const done = document.execCommand('copy');
  window.removeEventListener('copy', onCopy, true);
  return done;
}
