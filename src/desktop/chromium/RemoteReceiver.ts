// The bridge script's `Receiver` in one document of the page, called from here.
import { RECEIVER_NAME, type Receiver } from '../../shared/bridgeMessages';
import type { Session } from './Pipe';

export class RemoteReceiver {
  private objectId: Promise<string | undefined> | undefined;

  constructor(
    readonly page: Session,
    private readonly contextId: number,
  ) {}

  /** Calls leave in the order in which they were made. */
  async call<M extends keyof Receiver>(method: M, ...args: Parameters<Receiver[M]>): Promise<string | undefined> {
    return (await this.run(method, args, { returnByValue: false })).objectId;
  }

  /** For a method that answers plain data. */
  async ask<M extends keyof Receiver>(method: M, ...args: Parameters<Receiver[M]>): Promise<ReturnType<Receiver[M]>> {
    return (await this.run(method, args, { returnByValue: true })).value as ReturnType<Receiver[M]>;
  }

  /** Lends `use` the object that a call answers. The browser would keep it, and its bytes, for good. */
  async withObject<T>(called: Promise<string | undefined>, use: (objectId: string) => Promise<T>): Promise<T> {
    const objectId = await called;
    if (!objectId) throw new Error('The request names data that it does not hold.');
    try {
      return await use(objectId);
    } finally {
      await this.page.send('Runtime.releaseObject', { objectId });
    }
  }

  private async run(method: keyof Receiver, args: unknown[], { returnByValue }: { returnByValue: boolean }) {
    const { result, exceptionDetails } = await this.page.send('Runtime.callFunctionOn', {
      objectId: await this.pickUp(),
      functionDeclaration: `function (...args) { return this.${method}(...args); }`,
      arguments: args.map(value => ({ value })),
      awaitPromise: true,
      returnByValue,
    });
    if (exceptionDetails) throw new Error('The data could not be handed over. Try again.');
    return result;
  }

  private pickUp(): Promise<string | undefined> {
    const expression = `(receiver => (delete globalThis.${RECEIVER_NAME}, receiver))(globalThis.${RECEIVER_NAME})`;
    this.objectId ??= this.page
      .send('Runtime.evaluate', { contextId: this.contextId, expression })
      .then(({ result }) => result.objectId);
    return this.objectId;
  }
}
