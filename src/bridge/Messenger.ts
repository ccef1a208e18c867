// The page's end of the line to the main process: sends requests, and takes their answers and the events.
import { LARGE_BYTES, type AnswerMark, type PageRequest, type Receiver, type RequestMark } from '../shared/bridgeMessages';
import { Courier } from './Courier';
import { fieldAtCaret, selectWordAtCaret } from './fieldAtCaret';
import { setSpellingMarks } from './setSpellingMarks';

export type Listener = (...payload: unknown[]) => void;

type Attachment = Blob | ArrayBuffer;

interface OpenRequest {
  resolve(answer: unknown): void;
  reject(error: Error): void;
  /** They stay here, and the runtime reads them: large messages are slow. Large buffers are the caller's own, and not copied. */
  attachments: Attachment[];
  inputs: HTMLInputElement[];
  pieces: string[];
}

export class Messenger implements Receiver {
  readonly fieldAtCaret = fieldAtCaret;
  readonly selectWordAtCaret = selectWordAtCaret;
  readonly setSpellingMarks = setSpellingMarks;

  private courier: Courier | undefined;
  private lastId = 0;
  private readonly open = new Map<number, OpenRequest>();
  private readonly listeners = new Set<{ channel: string; listener: Listener }>();
  /** Events that came before the page listened to their channel for the first time. */
  private readonly kept = new Map<string, unknown[][] | 'heard'>();

  constructor(private readonly send: (message: string) => void) {}

  invoke(channel: string, payload: unknown): Promise<unknown> {
    return new Promise((resolve, reject) => {
      const request: PageRequest = { kind: 'request', id: ++this.lastId, channel, payload };
      const attachments: Attachment[] = [];
      const message = JSON.stringify(request, (_, value: unknown) => marked(value, attachments));
      this.open.set(request.id, { resolve, reject, attachments, inputs: [], pieces: [] });
      this.send(message);
    });
  }

  listen(channel: string, listener: Listener): () => void {
    const entry = { channel, listener };
    this.listeners.add(entry);
    const kept = this.kept.get(channel);
    this.kept.set(channel, 'heard');
    if (Array.isArray(kept)) queueMicrotask(() => kept.forEach(payload => this.emit(channel, payload)));
    return () => void this.listeners.delete(entry);
  }

  attachment(id: number, index: number): Blob {
    const attachment = this.open.get(id)!.attachments[index]!;
    return attachment instanceof Blob ? attachment : new Blob([attachment]);
  }

  async writeOut(id: number, index: number): Promise<void> {
    this.courier ??= new Courier();
    await this.courier.write(this.open.get(id)!.attachments[index] as ArrayBuffer);
  }

  addInput(id: number): HTMLInputElement {
    const input = Object.assign(document.createElement('input'), { type: 'file' });
    this.open.get(id)!.inputs.push(input);
    return input;
  }

  append(id: number, json: string): void {
    this.open.get(id)!.pieces.push(json);
  }

  async answer(id: number, json: string): Promise<void> {
    const { resolve, inputs, pieces } = this.open.get(id)!;
    // Without files the answer settles at once, ahead of any event that was sent after it.
    const buffers = inputs.length ? await Promise.all(inputs.map(input => input.files![0]!.arrayBuffer())) : [];
    const { answer } = JSON.parse(pieces.join('') + json, (_, value: unknown) => unmarked(value, buffers)) as { answer: unknown };
    this.open.delete(id);
    resolve(answer);
  }

  fail(id: number, message: string): void {
    this.open.get(id)?.reject(new Error(message));
    this.open.delete(id);
  }

  emit(sentOn: string, payload: unknown[]): void {
    const kept = this.kept.get(sentOn) ?? [];
    if (kept !== 'heard') return void this.kept.set(sentOn, [...kept, payload]);
    for (const { channel, listener } of [...this.listeners]) {
      try {
        if (channel === sentOn) listener(...payload);
      } catch (error) {
        reportError(error);
      }
    }
  }
}

function marked(value: unknown, attachments: Attachment[]): unknown {
  if (value instanceof File) return { $dropped: attachments.push(value) - 1 } satisfies RequestMark;
  if (value instanceof ArrayBuffer) {
    const attachment = value.byteLength < LARGE_BYTES ? new Blob([value]) : value;
    return { $bytes: attachments.push(attachment) - 1, size: value.byteLength } satisfies RequestMark;
  }
  // No channel takes a view, and JSON would spell out each of its bytes before it is refused.
  return ArrayBuffer.isView(value) ? {} : value;
}

function unmarked(value: unknown, buffers: ArrayBuffer[]): unknown {
  if (typeof value !== 'object' || value === null) return value;
  const mark = value as AnswerMark;
  if ('$input' in mark) return buffers[mark.$input];
  return '$base64' in mark ? fromBase64(mark.$base64) : value;
}

function fromBase64(base64: string): ArrayBuffer {
  const text = atob(base64);
  const bytes = new Uint8Array(text.length);
  for (let index = 0; index < text.length; index++) bytes[index] = text.charCodeAt(index);
  return bytes.buffer;
}
