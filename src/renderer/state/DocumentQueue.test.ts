import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { DocumentQueue, type Surroundings } from './DocumentQueue';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const nothingOpen: Surroundings = {
  typing: () => undefined,
  endEditors: () => true,
  takeText: () => true,
  awaitsAnswer: () => true,
};

const pause = (milliseconds = 1) => new Promise<void>(resolve => setTimeout(resolve, milliseconds));

type Kind = 'change' | 'changeAll' | 'undo' | 'redo' | 'save' | 'read' | 'ask' | 'follow' | 'close';
const CHANGES: Kind[] = ['change', 'changeAll', 'undo', 'redo'];
const LOOKS: Kind[] = ['read', 'ask', 'follow'];
const KINDS: Kind[] = [...CHANGES, 'save', ...LOOKS, 'close'];

// prettier-ignore
test.each<{ first: Kind; state: 'is under way' | 'waits itself' | 'fails'; waiting: Kind[]; dropped?: Kind[] }>([
  ...CHANGES.map(first => ({ first, state: 'is under way' as const, waiting: KINDS })),
  ...LOOKS.map(first => ({ first, state: 'is under way' as const, waiting: [] })),
  ...LOOKS.map(first => ({ first, state: 'waits itself' as const, waiting: KINDS })),
  { first: 'save',      state: 'is under way', waiting: ['close'] },
  { first: 'save',      state: 'waits itself', waiting: KINDS },
  { first: 'close',     state: 'is under way', waiting: [] },
  { first: 'change',    state: 'fails',        waiting: KINDS, dropped: ['undo', 'redo'] },
  { first: 'changeAll', state: 'fails',        waiting: KINDS, dropped: ['undo', 'redo'] },
  { first: 'undo',      state: 'fails',        waiting: KINDS, dropped: ['redo'] },
  { first: 'save',      state: 'fails',        waiting: ['close'] },
])('behind $first, which $state, wait: $waiting, dropped are: $dropped', async ({ first, state, waiting, dropped = [] }) => {
  const found: Record<'waiting' | 'dropped', Kind[]> = { waiting: [], dropped: [] };
  for (const second of KINDS) {
    const queue = new DocumentQueue(nothingOpen);
    const [earlier, ending] = [pause(), pause()];
    if (state === 'waits itself') void queue.change(() => earlier);
    const work = () => (state === 'fails' ? ending.then(() => Promise.reject('Broken')) : ending);
    queue[first](work).catch(() => {});
    await vi.advanceTimersByTimeAsync(0);
    let hasBegun = false;
    const done = queue[second](() => void (hasBegun = true));
    if (!hasBegun) found.waiting.push(second);
    await vi.runAllTimersAsync();
    await done;
    if (!hasBegun) found.dropped.push(second);
  }
  expect(found).toEqual({ waiting, dropped });
});

/** Its steps, of which the first `position` are done. Everything that is asked of it takes a while. */
class SlowDocument {
  steps: string[] = [];
  position = 0;
  readonly seen: string[] = [];

  constructor(private readonly chance: () => number) {}

  async add(step: string): Promise<void> {
    await this.pause();
    this.steps = [...this.steps.slice(0, this.position++), step];
  }
  async move(by: 1 | -1): Promise<void> {
    await this.pause();
    this.position = Math.min(Math.max(this.position + by, 0), this.steps.length);
  }
  async read(): Promise<void> {
    this.seen.push(this.steps.slice(0, this.position).join());
    await this.pause();
  }
  private async pause(): Promise<void> {
    const milliseconds = Math.floor(this.chance() * 5);
    if (milliseconds) await pause(milliseconds);
  }
}

function chanceFrom(seed: number): () => number {
  let state = seed;
  return () => (state = (state * 48_271) % 2_147_483_647) / 2_147_483_647;
}

type Ask = (queue: DocumentQueue, document: SlowDocument, name: string) => Promise<unknown>;
const ASKED: Ask[] = [
  (queue, document, name) => queue.change(() => document.add(name)),
  (queue, document, name) =>
    queue.changeAll(async turn => {
      await queue.change(() => document.add(`${name} at once`));
      await turn.join(() => queue.change(() => document.add(`${name} later`)));
    }),
  (queue, document) => queue.undo(() => document.move(-1)),
  (queue, document) => queue.redo(() => document.move(1)),
  (queue, document) => queue.read(() => document.read()),
  (queue, document, name) => queue.follow(() => void queue.change(() => document.add(name))),
];

test('what is asked in any order, and all at once, comes to what one by one gives', async () => {
  for (let seed = 1; seed <= 300; seed++) {
    const results = [true, false].map(async atOnce => {
      const [order, speed] = [chanceFrom(seed), chanceFrom(seed + (atOnce ? 1000 : 2000))];
      const document = new SlowDocument(speed);
      const queue = new DocumentQueue(nothingOpen);
      const asked: Promise<unknown>[] = [];
      for (let number = 1; number <= 12; number++) {
        asked.push(ASKED[Math.floor(order() * ASKED.length)]!(queue, document, String(number)));
        if (!atOnce) await queue.close(() => {});
      }
      await Promise.all([...asked, queue.close(() => {})]);
      return { steps: document.steps, position: document.position, seen: document.seen };
    });
    await vi.runAllTimersAsync();
    const [together, oneByOne] = await Promise.all(results);
    expect(together, `order ${seed}`).toEqual(oneByOne);
  }
});
