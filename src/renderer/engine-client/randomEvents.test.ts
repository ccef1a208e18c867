// Throws calls, cancels, crashes and late messages at the client in random orders. A failure names its seed.
import { expect, test, vi } from 'vitest';
import { ClientRig, pass, SECOND, type Answer } from '../../../test/support/ClientRig';
import type { Cost } from '../../../test/support/modelEngine';
import { mulberry32 } from '../../engine/runtime/withChance';
import type { RereadResult } from '../../shared/files';
import { LOST_TEXT } from './errors';

const SEEDS = Number(process.env.PELLIX_SEEDS ?? 150);

class Session {
  readonly answers: Answer[] = [];
  /** By mark, in the order of sending. */
  readonly changes = new Map<string, Answer>();
  private readonly controllers: AbortController[] = [];

  constructor(
    readonly rig: ClientRig,
    private readonly random: () => number,
  ) {
    rig.behaviour.latency = () => this.pick([0, 0, 1, 30, 400]);
    rig.behaviour.startsIn = () => this.pick([10, 60, 2 * SECOND]);
  }

  pick<Item>(items: Item[]): Item {
    return items[Math.floor(this.random() * items.length)]!;
  }

  send(method: string, args = {}): Answer {
    const controller = new AbortController();
    this.controllers.push(controller);
    const answer = this.rig.send(method, args, { signal: controller.signal, priority: this.pick([0, 1, 100, 200]) });
    this.answers.push(answer);
    return answer;
  }

  change(): void {
    const mark = `m${this.changes.size}`;
    const manner = this.pick([{}, {}, {}, { yields: true }, { missesCancel: true }, { fails: 'No.' }]);
    const cost = this.pick<Cost>([0, 0, 0, 50, 50, 700, 700, 'trap']);
    this.changes.set(mark, this.send(this.pick(['annots.create', 'forms.set']), { mark, pageId: 1, cost, ...manner }));
  }

  read(): void {
    const method = this.pick(['core.render', 'core.render', 'core.text', 'core.search', 'core.snapshot']);
    this.send(method, method === 'core.search' || method === 'core.snapshot' ? {} : { pageId: this.pick([1, 2, 3, 4, 5]) });
  }

  cancel(): void {
    this.controllers.at(-this.pick([1, 1, 2, 3, 6]))?.abort();
  }

  crash(): void {
    this.pick(this.rig.living)?.crash();
  }

  retry(): void {
    void this.rig.client.retryPage('doc', this.pick([3, 4, 5]));
  }

  /** Ends the replay of a large file. */
  async save(): Promise<void> {
    const { value } = await this.rig.run('core.save');
    if (!value) return;
    this.rig.disk = value as RereadResult;
    this.send('core.markSaved', { revision: this.rig.disk.revision });
  }

  async play(actions: (() => unknown)[]): Promise<void> {
    for (let step = 0; step < 40; step++) {
      await this.pick(actions).call(this);
      await pass(this.pick([0, 0, 0, 5, 40, 600, 5 * SECOND, 40 * SECOND]));
    }
  }
}

async function forEverySeed(run: (session: Session, seed: number) => Promise<void>): Promise<void> {
  for (let seed = 1; seed <= SEEDS; seed++) {
    const rig = await ClientRig.with({ pages: [0, 20, 12 * SECOND, 'hang', 'trap'] }, { large: seed % 2 === 0 });
    await run(new Session(rig, mulberry32(seed)), seed).catch((error: Error) => {
      error.message = `Seed ${seed}: ${error.message}`;
      throw error;
    });
    vi.clearAllTimers();
  }
}

const { change, read, cancel, crash, retry, save } = Session.prototype;

test('answered changes are kept in their order, or named as missing', () =>
  forEverySeed(async (session, seed) => {
    const { rig, changes } = session;
    const hazards = [[], [crash], [crash, save]][seed % 3]!;
    await session.play([change, change, change, read, read, read, read, cancel, cancel, retry, ...hazards]);
    await vi.runAllTimersAsync(); // fails when the watchdog never comes to rest
    expect(session.answers.filter(answer => answer.state === 'pending')).toEqual([]);

    // Hangs, traps and cancels alone never stand in a twin's way.
    if (!hazards.length) expect(rig.eventsOf('restarted').filter(event => !event.identical)).toEqual([]);

    if (rig.eventsOf('lost').length) {
      expect([(await rig.run('core.history')).error, rig.living]).toEqual([LOST_TEXT, []]);
      return;
    }
    const scouts = rig.living.filter(worker => rig.scouts.includes(worker));
    expect(scouts.length).toBeLessThanOrEqual(1); // one may be kept for the next page
    expect(rig.living.length - scouts.length).toBe(1);
    const marks = await rig.marks();
    const reported = rig.eventsOf('restarted').flatMap(event => event.notApplied);
    // A change that was cancelled too late may stay.
    const expected = [...changes].filter(([mark, { state, error }]) =>
      state === 'done' ? !reported.includes(`Add ${mark}`) : error === 'CANCELLED' && marks.includes(mark),
    );
    expect(marks).toEqual(expected.map(([mark]) => mark));

    const history = await rig.value('core.history');
    rig.behaviour.startsIn = () => 10;
    await rig.crash();
    const [historyAfter, marksAfter] = [await rig.value('core.history'), await rig.marks()];
    if (rig.eventsOf('restarted').at(-1)!.identical) expect([historyAfter, marksAfter]).toEqual([history, marks]);
  }));

test('a close at any moment answers every caller and leaves no worker', () =>
  forEverySeed(async session => {
    const anyOtherChange = () =>
      session.send(session.pick(['core.beginTransaction', 'core.endTransaction', 'core.abortTransaction', 'core.clearHistory']));
    await session.play([change, change, read, read, read, cancel, crash, retry, anyOtherChange]);
    const closed = await session.rig.run('core.close');
    const eventsAtClose = session.rig.events.length;
    await pass(600 * SECOND);
    expect([closed, ...session.answers].filter(answer => answer.state === 'pending')).toEqual([]);
    expect([session.rig.living.length, vi.getTimerCount(), session.rig.events.length]).toEqual([0, 0, eventsAtClose]);
  }));
