// A document in an engine, with calls that need not name it.
import type { ArgsOf, Method } from '../../src/shared/engineOperations';
import type { EngineCaller } from './engineCaller';

export type OpenDocument = Awaited<ReturnType<typeof openDocument>>;

/** The pages of a document that has just been opened have the ids 1, 2, 3 and so on. */
export async function openDocument(engine: EngineCaller, bytes: Uint8Array | ArrayBuffer) {
  const { docId } = await engine.open(bytes);
  const call = <M extends Method>(method: M, args: Omit<ArgsOf<M>, 'docId'>) =>
    engine.call(method, { docId, ...args } as ArgsOf<M>);
  return {
    docId,
    call,
    save: async () => (await call('core.save', {})).bytes,
    pixels: async (pageId: number, scale = 1) => Buffer.from((await call('core.render', { pageId, scale })).pixels!),
  };
}
