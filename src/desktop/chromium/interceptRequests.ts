// Answers every request of the page and its workers: app:// from the scheme's handler, everything else with a failure.
import type { Protocol } from 'devtools-protocol';
import type { Served } from '../types';
import { toAppUrl } from './addresses';
import { ignoreGone, type Session } from './Pipe';

export interface RequestRules {
  allow(url: string): boolean;
  serve(url: string): Promise<Served>;
}

/** Only the first document is served: the page can't leave it, and it has no frames. */
export async function interceptRequests(page: Session, rules: RequestRules): Promise<void> {
  let hasDocument = false;

  async function answer({ requestId, request, resourceType }: Protocol.Fetch.RequestPausedEvent): Promise<void> {
    const url = toAppUrl(request.url);
    const isDocument = resourceType === 'Document';
    if (!rules.allow(url) || !url.startsWith('app://') || (isDocument && hasDocument)) {
      // For any other reason than "Aborted" the browser would put an error page in the document's place.
      return page.send('Fetch.failRequest', { requestId, errorReason: isDocument ? 'Aborted' : 'BlockedByClient' });
    }
    hasDocument ||= isDocument;
    const { status, headers = {}, body } = await rules.serve(url);
    return page.send('Fetch.fulfillRequest', {
      requestId,
      responseCode: status,
      responseHeaders: Object.entries(headers).map(([name, value]) => ({ name, value })),
      body: Buffer.from(body.buffer, body.byteOffset, body.byteLength).toString('base64'),
    });
  }

  page.on('Fetch.requestPaused', paused => answer(paused).catch(ignoreGone));
  await page.send('Fetch.enable', {});
}
