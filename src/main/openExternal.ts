// Opens a link of a document in the user's browser, after a question.
import type { Desktop } from '../desktop/types';

const ALLOWED_PROTOCOLS = ['http:', 'https:', 'mailto:'];
const OPEN = 0;
const CANCEL = 1;

export async function openExternal({ dialogs, system }: Pick<Desktop, 'dialogs' | 'system'>, url: string): Promise<boolean> {
  // The question shows the address as it will be opened: line breaks and look-alike letters can't disguise it.
  const { protocol, host, href: whole } = new URL(url);
  if (!ALLOWED_PROTOCOLS.includes(protocol)) throw new Error('This link type is not allowed.');
  const href = protocol === 'mailto:' ? withoutAttachments(whole) : whole;
  const answer = await dialogs.message({
    type: 'question',
    message: 'Open this link in your browser?',
    // The host first: a long name and password before it would push it out of sight.
    detail: host ? `${host}\n\n${href}` : href,
    buttons: ['Open link', 'Cancel'],
    defaultId: CANCEL,
    cancelId: CANCEL,
  });
  if (answer === OPEN) await system.openLink(href);
  return answer === OPEN;
}

/**
 * Some mail programs, and scripts that call them, take `attach=/home/…` in an address for a file to send along, also where it
 * follows a comma in another field. What passes keeps its spelling: a plus for each blank would be shown as one.
 */
export function withoutAttachments(mailAddress: string): string {
  const wellFormed = mailAddress.replace(/%(?![\da-f]{2})/gi, '%25');
  const [, address, rest] = /^mailto:([^?&#]*)[?&#]?(.*)$/is.exec(wellFormed)!;
  const fields = rest!.split('&').flatMap(field => {
    const [, name, value] = /^(to|cc|bcc|subject|body)=(.*)$/is.exec(field) ?? [];
    if (!name) return [];
    if (/^(subject|body)$/i.test(name)) return `${name}=${value!.replace(/[,?#\\]/g, encodeURIComponent)}`;
    return isPlainList(value!) ? `${name}=${value}` : [];
  });
  const recipient = isPlainList(address!) ? address : '';
  return `mailto:${recipient}${fields.length ? '?' : ''}${fields.join('&')}`;
}

/** A backslash may stand for any character, and a quote before a comma, or at the end, ends the list in the mail program's eyes. */
function isPlainList(addresses: string): boolean {
  try {
    return !/[\\\p{Control}]|'(,|$)/u.test(decodeURIComponent(addresses));
  } catch {
    return false;
  }
}
