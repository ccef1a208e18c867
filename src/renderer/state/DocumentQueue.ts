// What is asked of one document, in the order in which it was asked. This file alone says what waits for what:
//
//              for                                                     waits for     open editors
//   change     one place: a comment, a field, text, a gesture          changes       stay as they are
//   changeAll  pages, or the whole document                            changes       are ended
//   undo       Undo, and a step that is chosen in the history          changes       are ended
//   redo       Redo                                                    changes       are ended
//   read       what needs all that was done: printing, exporting, …    changes       hand over their text, and stay open
//   save       the same, but closing waits for its end                 changes       hand over their text, and stay open
//   ask        a question or a dialog that leads to a `changeAll`      changes       are ended
//   follow     a key or a click that means what the changes leave      changes       stay as they are
//   close      what comes last                                         everything    are ended
//
// - Only changes hold others back. The others do so until they begin: what they ask for at once comes before all that was asked later.
// - The parts of a command never wait for it. What it asks for at once is a part by itself. What it asks for after an `await` has to
//   be asked through its turn, `turn.join(() => …)`, or it would wait for the command that waits for it.
// - An undo belongs to what was asked right before it, and does nothing when that has failed.
//
// What needs no turn: looking, such as drawing or listing. Typing, and a switch of mode or tab, which wait only for the editor of what
// was typed (openEditors.ts, store.ts). A recovery copy, which waits only for an undo step that is open in its document, and at log-out
// for a second at most (recoveryCopies.ts). Pages that are pasted wait also for those that other documents copy (pageClipboard.ts).

/** What waits gives up when no answer has been awaited for this long: it may be a part that hasn't named its turn. */
const STANDSTILL_SECONDS = 10;
const STILL_OPEN = 'Another change has not finished yet. Please try again.';

export interface Surroundings {
  /** Settles when all that was typed has its editor; nothing when it has. */
  typing(): Promise<unknown> | undefined;
  /** Both have the open editors ask at once for the changes that they hold. False when one was refused. */
  endEditors(): Promise<boolean> | true;
  takeText(): Promise<boolean> | true;
  /** Whether an answer of the engine or of the person is still to come. */
  awaitsAnswer(): boolean;
}

/** What a command is given for its parts when its turn has come. */
export interface Turn {
  join<T>(part: () => T | Promise<T>): Promise<T>;
}

type Work<T> = (turn: Turn) => T | Promise<T>;

interface Request {
  kind: 'change' | 'look' | 'save' | 'close';
  name?: string;
  text?: 'endEditors' | 'takeText';
  selects?: boolean;
  /** Asked when its turn has come. */
  isMeant?(): boolean;
  note?(isDone: boolean): unknown;
}

interface Entry extends Request {
  /** Unknown until the editors have answered. */
  isTextTaken?: boolean;
  hasBegun: boolean;
  /** How many others it has asked for at once. */
  asked: number;
  begin(): void;
  giveUp(reason: Error): void;
}

export class DocumentQueue {
  /** All that hasn't ended, in its order. */
  private readonly entries: Entry[] = [];
  /** What is being called right now: it is this that asks. */
  private asking?: { entry: Entry; turn: Turn };
  /** What was asked in one go, and whether it was done: an undo takes from the one and puts into the other, a redo the other way. */
  private done: boolean[] = [];
  private undone: boolean[] = [];
  private pause?: ReturnType<typeof setTimeout>;
  private watch?: ReturnType<typeof setInterval>;
  private stillSeconds = 0;

  constructor(private readonly surroundings: Surroundings) {}

  /** Whether something that was asked hasn't begun yet. */
  get hasWaiting(): boolean {
    return this.entries.some(({ hasBegun }) => !hasBegun);
  }

  /** Whether a key or a click is among them that selects something: until it has its turn, nobody knows what. */
  get hasWaitingKey(): boolean {
    return this.entries.some(({ selects, hasBegun }) => selects && !hasBegun);
  }

  change<T>(work: Work<T>, name?: string): Promise<T> {
    return this.request({ kind: 'change', name, note: isDone => this.noteChange(isDone) }, work) as Promise<T>;
  }

  /** Like those below, it answers nothing when it was dropped, as behind text that was refused. */
  changeAll<T>(work: Work<T>, name?: string): Promise<T | undefined> {
    return this.request({ kind: 'change', name, text: 'endEditors', note: isDone => this.noteChange(isDone) }, work);
  }

  undo<T>(work: Work<T>): Promise<T | undefined> {
    const isMeant = () => this.done.pop() !== false;
    return this.request(
      { kind: 'change', name: 'Undo', text: 'endEditors', isMeant, note: isDone => this.undone.push(isDone) },
      work,
    );
  }

  redo<T>(work: Work<T>): Promise<T | undefined> {
    const isMeant = () => (this.undone.pop() ?? this.done.at(-1)) !== false;
    return this.request(
      { kind: 'change', name: 'Redo', text: 'endEditors', isMeant, note: isDone => this.done.push(isDone) },
      work,
    );
  }

  save<T>(work: Work<T>): Promise<T | undefined> {
    return this.request({ kind: 'save', text: 'takeText' }, work);
  }

  read<T>(work: () => T | Promise<T>): Promise<T | undefined> {
    return this.look(work, 'takeText');
  }

  ask<T>(question: () => T | Promise<T>): Promise<T | undefined> {
    return this.look(question, 'endEditors');
  }

  /** `act` answers false when nobody takes the key any more. Then an undo behind it is dropped too. */
  follow<T>(act: () => T | Promise<T>, { selects = false } = {}): Promise<T> {
    return this.look(act, undefined, selects) as Promise<T>;
  }

  close<T>(work: Work<T>): Promise<T | undefined> {
    return this.request({ kind: 'close', text: 'endEditors' }, work);
  }

  /** Only its beginning has a place: nobody waits for the answer but the caller. */
  private async look<T>(look: () => T | Promise<T>, text?: Request['text'], selects?: boolean): Promise<T | undefined> {
    const looked = await this.request({ kind: 'look', text, selects }, () => {
      const answer = look();
      if (answer === false) this.done.push(false);
      return { answer };
    });
    return looked?.answer;
  }

  /** For a change that was sent without asking for its turn: what is asked from now on waits for its answer all the same. */
  include(change: Promise<unknown>): void {
    const entry: Entry = { kind: 'change', isTextTaken: true, hasBegun: true, asked: 0, begin() {}, giveUp() {} };
    this.entries.push(entry);
    const leave = () => this.leave(entry, true);
    change.then(leave, leave);
  }

  private request<T>(request: Request, work: Work<T>): Promise<T | undefined> {
    const { entry, turn } = this.asking ?? {};
    if (turn && entry!.kind === 'change') return turn.join(() => work(turn));
    const typing = request.text && this.surroundings.typing();
    return typing ? typing.then(() => this.enter(request, work)) : this.enter(request, work);
  }

  private enter<T>(request: Request, work: Work<T>): Promise<T | undefined> {
    if (this.entries.every(({ kind }) => kind !== 'change')) [this.done, this.undone] = [[], []];
    // What the editors hold comes right before it.
    const text = request.text ? this.surroundings[request.text]() : true;
    const asker = this.asking?.entry;
    return new Promise((resolve, reject) => {
      const entry: Entry = {
        ...request,
        isTextTaken: text === true || undefined,
        hasBegun: false,
        asked: 0,
        begin: () => void this.run(entry, work).then(resolve, reject),
        giveUp: reject,
      };
      this.entries.splice(asker ? this.entries.indexOf(asker) + ++asker.asked : this.entries.length, 0, entry);
      if (text !== true) {
        void text.then(isTaken => {
          entry.isTextTaken = isTaken;
          this.goOn();
        });
      }
      if (this.mayBegin(entry)) return entry.begin();
      this.goOn();
      this.watch ??= setInterval(() => this.watchStandstill(), 1000);
    });
  }

  private mayBegin(entry: Entry): boolean {
    if (entry.hasBegun || entry.isTextTaken === undefined) return false;
    if (entry.kind === 'close') return this.entries.every(({ kind }) => kind === 'close');
    const earlier = this.entries.slice(0, this.entries.indexOf(entry));
    return earlier.every(({ kind, hasBegun }) => kind === 'close' || (kind !== 'change' && hasBegun));
  }

  private async run<T>(entry: Entry, work: Work<T>): Promise<T | undefined> {
    entry.hasBegun = true;
    let isDone = (entry.isMeant?.() ?? true) && entry.isTextTaken === true;
    // A command may tell the failure of a part itself, and end as if all was well. What matters is how its last part has gone.
    let failures = 0;
    const turn: Turn = {
      join: async part => {
        if (!this.entries.includes(entry)) return this.change(part);
        const failuresBefore = failures;
        try {
          const answer = await this.call({ entry, turn }, part);
          if (failures === failuresBefore) isDone = true;
          return answer;
        } catch (error) {
          failures++;
          isDone = false;
          throw error;
        }
      },
    };
    try {
      return isDone ? await this.call({ entry, turn }, () => work(turn)) : undefined;
    } catch (error) {
      isDone = false;
      throw error;
    } finally {
      this.leave(entry, isDone);
    }
  }

  /** What `work` asks for before its first `await` is asked by `asker`. */
  private call<T>(asker: DocumentQueue['asking'], work: () => T): T {
    const outer = this.asking;
    this.asking = asker;
    try {
      return work();
    } finally {
      this.asking = outer;
    }
  }

  private leave(entry: Entry, isDone: boolean): void {
    this.entries.splice(this.entries.indexOf(entry), 1);
    entry.note?.(isDone);
    this.goOn();
  }

  /** The next one begins once the window shows what the last one has done: it may be a key that means just that. */
  private goOn(): void {
    this.stillSeconds = 0;
    if (!this.hasWaiting) return;
    this.pause ??= setTimeout(() => {
      this.pause = undefined;
      const next = this.entries.find(entry => this.mayBegin(entry));
      next?.begin();
      if (next) this.goOn();
    });
  }

  private watchStandstill(): void {
    const waiting = this.entries.filter(({ hasBegun }) => !hasBegun);
    this.stillSeconds = this.surroundings.awaitsAnswer() ? 0 : this.stillSeconds + 1;
    if (waiting.length > 0 && this.stillSeconds < STANDSTILL_SECONDS) return;
    clearInterval(this.watch);
    this.watch = undefined;
    const open = this.entries.filter(({ hasBegun }) => hasBegun).map(({ name }) => name);
    for (const entry of waiting) {
      if (entry.kind === 'close') entry.begin();
      else {
        entry.giveUp(new Error(STILL_OPEN, { cause: `${entry.name} waits for ${open.join(', ')}` }));
        this.leave(entry, false);
      }
    }
  }

  private noteChange(isDone: boolean): void {
    this.done.push(isDone);
    this.undone = [];
  }
}
