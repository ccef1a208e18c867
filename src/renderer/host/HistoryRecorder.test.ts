import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { DocumentQueue, type Surroundings } from '../state/DocumentQueue';
import { HistoryRecorder } from './HistoryRecorder';
import type { History } from './types';

let log: string[];
let activeId: string;
let engineWorking: boolean;
let recorder: HistoryRecorder;
/**
 * Kept by document, so that runs on one document wait for each other while those on another go
 * ahead.
 */
let queues: Map<string | null, DocumentQueue>;

beforeEach(() => {
  vi.useFakeTimers();
  log = [];
  activeId = 'a';
  engineWorking = false;
  const surroundings = {
    // Reads `activeId` at each call, so a test brings another document to the front by assigning
    // it.
    active: () => ({ docId: activeId, name: '', pageCount: 1 }),
    report: (error: unknown) => log.push(`reported ${String(error)}`),
    transaction,
  };
  queues = new Map();
  recorder = new HistoryRecorder(surroundings, () => {});
});
afterEach(() => void vi.useRealTimers());

function transaction<T>(docId: string | null, label: string, fn: () => Promise<T>): Promise<T> {
  const surroundings = {
    typing: () => undefined,
    endEditors: () => true,
    takeText: () => true,
    awaitsAnswer: () => engineWorking,
  };
  const queue = queues.get(docId) ?? new DocumentQueue(surroundings as Surroundings);
  queues.set(docId, queue);
  return queue.change(() => record(docId, label, fn), label);
}

/**
 * Rethrows after logging the abort, because the recorder takes back its actions only when the
 * transaction rejects.
 */
async function record<T>(docId: string | null, label: string, fn: () => Promise<T>): Promise<T> {
  log.push(`begin ${label} in ${docId}`);
  try {
    const value = await fn();
    log.push('end');
    return value;
  } catch (error) {
    log.push('abort');
    throw error;
  }
}

const action = (name: string) => ({ undo: () => void log.push(`undo ${name}`), redo: () => void log.push(`redo ${name}`) });
const pause = (seconds = 1) => new Promise<void>(resolve => setTimeout(resolve, seconds * 1000));
const nothing = () => {};
const fail = () => Promise.reject(new Error('Broken'));

/** Lets time pass until all have ended, and answers the value or the failure's message of each. */
async function outcomes(...runs: Promise<unknown>[]) {
  // The catches are attached before the clock moves, so a run that fails during the advance is
  // already handled.
  const all = Promise.all(runs.map(run => run.catch((error: Error) => error.message)));
  await vi.runAllTimersAsync();
  return all;
}

test('runs inside a run make one step: at once by any history, later by the given one, awaited or not', async () => {
  const body = async (history: History) => {
    // Still on the call stack of `body`, so the recorder knows the open run and joins it without
    // being given the history.
    await recorder.run('At once', nothing, action('1'));
    await pause();
    // After the pause nothing is on the stack, so only `history` leads back to the run. It puts
    // the run on the stack again while its callback is called, which lets 'Deeper' join too.
    await history.run('Later', () => recorder.run('Deeper', nothing, action('2')));
    // Ends a second after `body` does, so its action comes after 3 in the step, and the undo
    // starts with 4.
    void history.run('Not awaited', () => pause(), action('4'));
    return 'done';
  };
  expect(await outcomes(recorder.run('Move', body, action('3')))).toEqual(['done']);
  expect(recorder.getLocalHistory()).toEqual({ position: 1, steps: ['Move'] });
  await recorder.undoLocal();
  await recorder.redoLocal();
  expect(log.join(', ')).toBe('begin Move in a, end, undo 4, undo 3, undo 2, undo 1, redo 1, redo 2, redo 3, redo 4');
});

test('runs that start meanwhile wait for those of their document, keep it, and outlive a failure', async () => {
  const first = recorder.run('First', () => pause().then(fail));
  // First is under way by now and fails only at 1000 ms, so Second has to queue behind it.
  await vi.advanceTimersByTimeAsync(100);
  const second = recorder.run('Second', () => pause(), action('second'));
  activeId = 'b';
  const third = recorder.run('Third', () => 3);
  expect(await outcomes(first, second, third)).toEqual(['Broken', undefined, 3]);
  expect(log).toEqual(['begin First in a', 'begin Third in b', 'end', 'abort', 'begin Second in a', 'end']);

  // The only step is Second's, in document a: Third had no action to record. With b in front it is
  // left alone.
  expect(await recorder.undoLocal()).toBe(false);
  activeId = 'a';
  expect(await recorder.undoLocal()).toBe(true);
});

test('a failing run undoes its actions, last first and past one that fails, and records nothing', async () => {
  const run = recorder.run('Move', async history => {
    await history.run('', nothing, action('1'));
    await history.run('', nothing, { undo: () => Promise.reject('stuck'), redo: nothing });
    await history.run('', nothing, action('3'));
    // An action joins the step only once its body has succeeded, so this one is never undone.
    await history.run('', fail, action('never made'));
  });
  expect(await outcomes(run)).toEqual(['Broken']);
  expect(log.slice(1)).toEqual(['abort', 'undo 3', 'reported stuck', 'undo 1']);
  expect(recorder.getLocalHistory().steps).toEqual([]);
});

test('a run that waits for itself fails instead of hanging, and the next one works', async () => {
  // Inner starts after the pause and without the history, so it queues behind Outer, which is
  // itself waiting for Inner.
  const misuse = recorder.run('Outer', () => pause().then(() => recorder.run('Inner', nothing)));
  expect(await outcomes(misuse)).toEqual(['Another change has not finished yet. Please try again.']);
  expect(await outcomes(recorder.run('Next', () => 'fine'))).toEqual(['fine']);
  expect(log).toEqual(['begin Outer in a', 'abort', 'begin Next in a', 'end']);
});

test('a run waits as long as the engine is working for the open one', async () => {
  engineWorking = true;
  const slow = recorder.run('Slow', () => pause(600));
  expect(
    await outcomes(
      slow,
      recorder.run('Patient', () => 'fine'),
    ),
  ).toEqual([undefined, 'fine']);
});

test('a history that is kept beyond its run makes a step of its own', async () => {
  const kept = await recorder.run('First', history => history);
  // First has ended and left no step, having no actions, so this call opens a transaction of its
  // own.
  await kept.run('Second', nothing, action('second'));
  expect(recorder.getLocalHistory().steps).toEqual(['Second']);
});

test('an undo takes back the step that was asked before it, and a new step drops those that were undone', async () => {
  await recorder.run('Old', nothing, action('old'));
  const recording = recorder.run('New', () => pause(), action('new'));
  expect(
    await outcomes(
      recording,
      queues.get('a')!.undo(() => recorder.undoLocal()),
    ),
  ).toEqual([undefined, true]);
  expect(log.at(-1)).toBe('undo new');
  await recorder.run('Newest', nothing, action('newest'));
  // Undoing New moved the position back to 1, so adding Newest cuts off everything from index 1
  // and lands there.
  expect(recorder.getLocalHistory()).toEqual({ position: 2, steps: ['Old', 'Newest'] });
  expect(await recorder.redoLocal()).toBe(false);
});
