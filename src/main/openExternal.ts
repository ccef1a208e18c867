// Opens a link of a document in the user's browser, after a question.
import type { Desktop } from '../desktop/types';

const ALLOWED_PROTOCOLS = ['http:', 'https:', 'mailto:'];
const OPEN = 0;
const CANCEL = 1;

export async function openExternal({ dialogs, system }: Pick<Desktop, 'dialogs' | 'system'>, url: string): Promise<boolean> {
  // The question shows the address as it will be opened: line breaks and look-alike letters can't disguise it.
  const { protocol, host, href } = new URL(url);
  if (!ALLOWED_PROTOCOLS.includes(protocol)) throw new Error('This link type is not allowed.');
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
