// Speaks Chromium's DevTools protocol over two pipes: JSON messages that each end in a zero byte.
import type { Readable, Writable } from 'node:stream';
import type { ProtocolMapping } from 'devtools-protocol/types/protocol-mapping.js';
import { Emitter } from '../Emitter';
import type { Dispose } from '../types';

type Commands = ProtocolMapping.Commands;
type Events = ProtocolMapping.Events;

/** The browser itself, or one of its pages. */
export interface Session {
  send<M extends keyof Commands>(method: M, params?: Commands[M]['paramsType'][0]): Promise<Commands[M]['returnType']>;
  on<E extends keyof Events>(event: E, listener: (params: Events[E][0]) => void): Dispose;
}

interface Message {
  id?: number;
  sessionId?: string;
  method?: string;
  params?: unknown;
  result?: unknown;
  error?: { message: string };
}

const CLOSED = 'The window has closed.';

/** For a command whose page may be gone by the time it arrives, when nothing is left to do. */
export const ignoreGone = (): void => {};

export class Pipe {
  private lastId = 0;
  private isOpen = true;
  private unfinished: Buffer[] = [];
  private readonly waiting = new Map<number, { resolve(result: never): void; reject(error: Error): void }>();
  private readonly events = new Emitter<Record<string, (params: never) => void>>();

  constructor(
    private readonly commands: Writable,
    answers: Readable,
  ) {
    answers.on('data', (chunk: Buffer) => this.take(chunk));
    answers.on('close', () => this.end());
    answers.on('error', () => this.end());
    commands.on('error', () => this.end());
  }

  /** Without an id, the browser's own session. */
  session(sessionId?: string): Session {
    return {
      send: (method, params) => this.send({ method, params, sessionId }),
      on: (event, listener) => this.events.on(`${sessionId} ${event}`, listener),
    };
  }

  private send(message: Message): Promise<never> {
    return new Promise((resolve, reject) => {
      if (!this.isOpen) throw new Error(CLOSED);
      const id = ++this.lastId;
      this.waiting.set(id, { resolve, reject });
      this.commands.write(`${JSON.stringify({ id, ...message })}\0`);
    });
  }

  /** Splits at the zero byte before decoding: a chunk may end inside a character. */
  private take(chunk: Buffer): void {
    let from = 0;
    for (let to = chunk.indexOf(0); to >= 0; to = chunk.indexOf(0, from)) {
      const bytes = Buffer.concat([...this.unfinished.splice(0), chunk.subarray(from, to)]);
      from = to + 1;
      try {
        this.dispatch(JSON.parse(bytes.toString()) as Message);
      } catch (error) {
        console.error(error);
      }
    }
    if (from < chunk.length) this.unfinished.push(chunk.subarray(from));
  }

  private dispatch({ id, sessionId, method, params, result, error }: Message): void {
    if (id === undefined) {
      this.events.emit(`${sessionId} ${method}`, params as never);
      return;
    }
    const call = this.waiting.get(id);
    this.waiting.delete(id);
    if (error) call?.reject(new Error(error.message));
    else call?.resolve(result as never);
  }

  private end(): void {
    this.isOpen = false;
    for (const { reject } of this.waiting.values()) reject(new Error(CLOSED));
    this.waiting.clear();
  }
}
