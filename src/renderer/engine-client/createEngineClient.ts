// The only road from the window to the engine. Each document lives in a worker of its own, under four guards.
// A call goes down these steps, of which each uses only those below it:
//
//   createEngineClient    refuses a call or begins it
//   watchdog, receive     hear of time and of messages, and tell the guards
//   restart/              reopens the document when its worker has hung or failed, and reports what was not applied
//   hand-over/            moves the document to a replayed twin while a slow read holds up the rest
//   scouts/               hold a call back until its pages are known to be safe; those that hang or crash are blocked
//   calls/                post a call, and answer its caller
//   document/             what is known of a document, and what follows from that
//   workers/              every kind of worker; none of them knows the document
//   limits, operationClasses, errors, types
import type { DocumentInfo } from '../../shared/documents';
import { CANCELLED } from '../../shared/errorCodes';
import { discard, fail, register } from './calls/calls';
import { ClientDocument } from './document/ClientDocument';
import { pageIdOf, type PendingCall } from './document/PendingCall';
import { copyIfPossible } from './document/sources';
import { CLOSED, EngineRestartedError, LOST_TEXT, PageNotShownError } from './errors';
import { leftoverOf } from './hand-over/Leftover';
import { ENDS_TRANSACTION, isRead, RUNS_PAGE, WORKER_STATE, type Args } from './operationClasses';
import { receive } from './receive';
import { endGhost } from './restart/reopen';
import { fault } from './restart/restart';
import { retryPage } from './scouts/blockedPages';
import { dispatch } from './scouts/dispatch';
import type { CallArgs, CallOptions, EngineClient, EngineClientOptions } from './types';
import { look } from './watchdog';
import { ClientState } from './workers/ClientState';
import { share } from './workers/Bytes';

type Client = ClientState<ClientDocument>;
type Caller = Pick<PendingCall, 'options' | 'resolve' | 'reject'>;

export function createEngineClient(clientOptions: EngineClientOptions = {}): EngineClient {
  const client = new ClientState<ClientDocument>(clientOptions);
  return {
    call: (method, args, options: CallOptions = {}) =>
      new Promise((resolve, reject) => {
        const caller = { options, resolve, reject };
        if (options.signal?.aborted) throw new Error(CANCELLED);
        if (method === 'core.open') open(client, args as CallArgs<'core.open'>, caller);
        else callDocument(client, method, { ...args }, caller);
      }),
    terminate() {
      for (const doc of client.docs.values()) discard(doc);
    },
    subscribe(listener) {
      client.listeners.add(listener);
      return () => void client.listeners.delete(listener);
    },
    async retryPage(docId, pageId) {
      const doc = client.docs.get(docId);
      if (doc) await retryPage(doc, pageId);
    },
  };
}

function open(client: Client, { source, bytes, ...rest }: CallArgs<'core.open'>, caller: Caller): void {
  const docId = rest.docId ?? `doc-${crypto.randomUUID()}`;
  if (client.docs.has(docId)) throw new Error('Document ID already exists.');
  const doc = new ClientDocument(client, { receive, fault, look }, docId, { ...rest, docId }, bytes.byteLength, source);
  const isLarge = bytes.byteLength > client.keepBytesUpTo;
  const shared = isLarge ? share(bytes) : undefined;
  doc.known.original = shared ?? (isLarge && source ? undefined : copyIfPossible(bytes));
  doc.adopt(client.startLine());
  client.docs.set(docId, doc);

  const resolve = (info: DocumentInfo) => {
    if (doc.life === 'opening') doc.life = 'open';
    doc.take(info);
    doc.known.openPages = doc.pageIds;
    doc.verdicts.meet(doc.pageIds);
    doc.log.startRevision = info.revision;
    caller.resolve(info);
  };
  const reject = (error: unknown) => {
    caller.reject(error);
    discard(doc);
  };
  begin(doc, 'core.open', { ...doc.open, bytes: shared ?? bytes }, { options: caller.options, resolve, reject });
}

function callDocument(client: Client, method: string, args: Args, caller: Caller): void {
  const doc = client.docs.get(args.docId as string);
  if (!doc || doc.life === 'closing') throw new Error(CLOSED);
  if (method === 'core.close') return close(doc, () => caller.resolve(undefined));
  if (doc.life === 'lost') throw new EngineRestartedError(LOST_TEXT);

  const pageId = pageIdOf(args);
  if (pageId !== undefined && doc.verdicts.blocked.has(pageId) && RUNS_PAGE.has(method))
    throw new PageNotShownError('too-complex', pageId);
  const refusal = doc.restart.fatalReads.refusalOf({ method, args });
  if (refusal) throw refusal;

  const reads = isRead({ method, args });
  if (doc.restart.ghost && !reads) {
    if (method !== 'core.abortTransaction' && method !== 'core.beginTransaction') throw new EngineRestartedError();
    return begin(doc, endGhost(doc, method), args, caller);
  }
  // What is kept for a replay must not change when the caller uses its objects again.
  begin(doc, method, reads && !WORKER_STATE.has(method) ? args : structuredClone(args), caller);
}

function close(doc: ClientDocument, done: () => void): void {
  doc.onClosed = done;
  if (doc.posted.size && doc.life !== 'reopening') doc.life = 'closing';
  else discard(doc);
}

function begin(doc: ClientDocument, method: string, args: Args, caller: Caller): void {
  const call = register(doc, { method, args, internal: false, ...caller });
  const { signal } = caller.options;
  if (signal) {
    const abort = () => cancel(doc, call);
    signal.addEventListener('abort', abort);
    call.unlisten = () => signal.removeEventListener('abort', abort);
  }
  dispatch(doc, call);
}

function cancel(doc: ClientDocument, call: PendingCall): void {
  call.cancelled = true;
  if (!doc.posted.has(call)) {
    leftoverOf(doc, call)?.drop();
    fail(doc, call, new Error(CANCELLED));
  } else if (call.method !== 'core.beginTransaction' && !ENDS_TRANSACTION.has(call.method)) {
    // Those run to their end: after a "CANCELLED" nobody could tell whether the transaction is open.
    doc.line.post({ type: 'cancel', id: call.id });
  }
}
