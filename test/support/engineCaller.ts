// Calls an engine's operations by its messages, as the window would, and keeps everything that it says.
import type { DocumentInfo } from '../../src/shared/documents';
import type { ArgsOf, Method, ResultOf } from '../../src/shared/engineOperations';
import type { CallMessage, FromWorker, ReplyMessage, ToWorker } from '../../src/shared/engineProtocol';
import type { OpenArgs } from '../../src/shared/operations/core';

export type CallSettings = Partial<Pick<CallMessage, 'priority' | 'chance' | 'checkpoint'>>;

export class EngineCaller {
  /** Notices and replies in the order in which they came; the replies without their results, which may be large. */
  readonly messages: FromWorker[] = [];
  private readonly waiting = new Map<number, (reply: ReplyMessage) => void>();
  private lastId = 0;

  constructor(private readonly deliver: (message: ToWorker) => void) {}

  get isWorking(): boolean {
    return this.waiting.size > 0;
  }

  /** It has trapped or ended, and answers nothing any more. */
  get isLost(): boolean {
    return this.messages.some(message => 'fatal' in message);
  }

  /** Answers the operation's result, or fails with its error text. */
  async call<M extends Method>(method: M, args: ArgsOf<M>, settings?: CallSettings): Promise<ResultOf<M>> {
    const reply = await this.send(method, args, settings).reply;
    if (!reply.ok) throw new Error(reply.error);
    return reply.result as ResultOf<M>;
  }

  /** Opens a copy of the bytes. */
  open(bytes: Uint8Array | ArrayBuffer, args: Omit<OpenArgs, 'bytes'> = {}): Promise<DocumentInfo> {
    return this.call('core.open', { bytes: new Uint8Array(bytes).slice().buffer, ...args });
  }

  /** The plain text of every page. */
  async pageTexts(docId: string): Promise<string[]> {
    const texts: string[] = [];
    for (const page of await this.call('core.pageInfo', { docId })) {
      texts.push((await this.call('core.text', { docId, pageId: page.id })).text.trim());
    }
    return texts;
  }

  /** For tests of the protocol itself: the call's id and its whole reply. */
  send(method: string, args: object, settings?: CallSettings): { id: number; reply: Promise<ReplyMessage> } {
    const id = ++this.lastId;
    const reply = new Promise<ReplyMessage>(resolve => this.waiting.set(id, resolve));
    this.deliver({ type: 'call', id, method, args: { ...args }, priority: 0, ...settings });
    return { id, reply };
  }

  cancel(id: number): void {
    this.deliver({ type: 'cancel', id });
  }

  protected receive(message: FromWorker): void {
    this.messages.push('result' in message ? { ...message, result: undefined } : message);
    if (message.type !== undefined) return;
    this.waiting.get(message.id)?.(message);
    this.waiting.delete(message.id);
  }

  /** For an engine that will never answer again. */
  protected failWaitingCalls(error: string): void {
    for (const id of this.waiting.keys()) this.receive({ id, ok: false, error, fatal: true });
  }
}
