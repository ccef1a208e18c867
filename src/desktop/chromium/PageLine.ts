// The runtime's end of the line to the page: takes its requests and notices, and sends answers and events.
import type { Protocol } from 'devtools-protocol';
import { SEND_NAME, type FromPage, type PageNotice, type PageRequest } from '../../shared/bridgeMessages';
import { messageOf } from '../../shared/errorCodes';
import { Queue } from '../../shared/Queues';
import { FileAnswer, type Sender } from '../types';
import { toAppUrl } from './addresses';
import type { Browser } from './launchBrowser';
import { ignoreGone } from './Pipe';
import { readPayload } from './readPayload';
import { RemoteReceiver } from './RemoteReceiver';
import { sendAnswer } from './sendAnswer';

export interface PageListener {
  request(channel: string, payload: unknown, sender: Sender): unknown;
  notice(notice: PageNotice): void;
}

/** One document, in the top frame or in another. */
interface Speaker {
  sender: Sender;
  receiver: RemoteReceiver;
}

export class PageLine {
  private readonly speakers = new Map<number, Speaker>();
  private top: Speaker | undefined;
  /** A request's turn ends when it has reached its handler. */
  private readonly handOvers = new Queue();

  constructor(
    private readonly browser: Browser,
    private readonly pageId: number,
    private readonly listener: PageListener,
  ) {}

  /** Must have answered before the page is loaded, which would now and then miss the script otherwise. */
  async open(bridgeScript: string): Promise<void> {
    const { page } = this.browser;
    page.on('Runtime.executionContextCreated', ({ context }) => this.addSpeaker(context));
    page.on('Runtime.executionContextDestroyed', ({ executionContextId }) => this.speakers.delete(executionContextId));
    page.on('Runtime.executionContextsCleared', () => this.speakers.clear());
    page.on('Runtime.bindingCalled', called => this.hear(called));
    await Promise.all([
      page.send('Runtime.enable'),
      page.send('Runtime.addBinding', { name: SEND_NAME }),
      page.send('Page.addScriptToEvaluateOnNewDocument', { source: bridgeScript }),
    ]);
  }

  /** That of the top frame. */
  get receiver(): RemoteReceiver | undefined {
    return this.top?.receiver;
  }

  send(channel: string, payload: unknown[]): void {
    this.receiver?.call('emit', channel, payload).catch(ignoreGone);
  }

  private addSpeaker({ id, origin, auxData }: Protocol.Runtime.ExecutionContextDescription): void {
    const { frameId, isDefault } = auxData as { frameId: string; isDefault: boolean };
    if (!isDefault) return;
    const sender = { pageId: this.pageId, url: toAppUrl(`${origin}/`), isTopFrame: frameId === this.browser.targetId };
    const speaker = { sender, receiver: new RemoteReceiver(this.browser.page, id) };
    this.speakers.set(id, speaker);
    if (sender.isTopFrame) this.top = speaker;
  }

  private hear({ name, payload, executionContextId }: Protocol.Runtime.BindingCalledEvent): void {
    const speaker = this.speakers.get(executionContextId);
    if (name !== SEND_NAME || !speaker) return;
    const message = JSON.parse(payload) as FromPage;
    if (message.kind === 'request') void this.answer(speaker, message);
    else if (speaker === this.top) this.listener.notice(message);
  }

  private async answer({ sender, receiver }: Speaker, request: PageRequest): Promise<void> {
    // Fetching a request's bytes takes time, and a later request (delete that snapshot) must not overtake it.
    const handedOver = this.handOvers.run(async () => {
      const payload = await readPayload(this.browser, receiver, request);
      return { running: this.listener.request(request.channel, payload, sender) };
    });
    try {
      const { running } = await handedOver;
      const answer = await running;
      const sending = sendAnswer(this.browser, receiver, request.id, answer);
      await (answer instanceof FileAnswer ? answer.watch(sending) : sending);
    } catch (error) {
      await receiver.call('fail', request.id, messageOf(error)).catch(ignoreGone);
    }
  }
}
