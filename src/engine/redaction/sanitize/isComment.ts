const NO_COMMENTS = ['Link', 'Widget', 'Popup', 'Redact'];

/** Whether annotations of this subtype count as comments and markup. */
export function isComment(subtype: string): boolean {
  return !NO_COMMENTS.includes(subtype);
}
