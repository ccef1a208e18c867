// Posts calls to the worker that holds a document.
import type { FromWorker, ReplyMessage } from '../../shared/engineProtocol';
import { firstWorker } from '../boot';
import type { EngineClient } from './types';

export function createEngineClient(): EngineClient {
  let lastId = 0;
  const pending = new Map<number, (reply: ReplyMessage) => void>();
  const ready = new Promise<void>(resolve => {
    firstWorker.onmessage = ({ data }: MessageEvent<FromWorker>) => {
      if (data.type === 'ready') resolve();
      else if (data.type === undefined) pending.get(data.id)?.(data);
    };
  });
  return {
    async call(method, args, { priority = 0 } = {}) {
      await ready;
      const id = ++lastId;
      const reply = await new Promise<ReplyMessage>(resolve => {
        pending.set(id, resolve);
        firstWorker.postMessage({ type: 'call', id, method, args: { ...args, source: undefined }, priority });
      });
      pending.delete(id);
      if (!reply.ok) throw new Error(reply.error);
      return reply.result as never;
    },
    terminate: () => firstWorker.terminate(),
    subscribe: () => () => {},
    retryPage: async () => {},
  };
}
