// Gives a call its own random numbers and a clock that stands still, so that another worker can repeat it exactly.
import type { Chance } from '../../shared/engineProtocol';
import { seededBy } from '../base/random';

export async function withChance<Result>(chance: Chance | undefined, work: () => Result | Promise<Result>): Promise<Result> {
  if (!chance) return work();
  const before = { random: Math.random, Date };
  const next = mulberry32(chance.seed);
  Math.random = next;
  globalThis.Date = stoppedClock(chance.time);
  try {
    return await seededBy(next, work);
  } finally {
    Math.random = before.random;
    globalThis.Date = before.Date;
  }
}

export function mulberry32(seed: number): () => number {
  let state = seed >>> 0 || 0x9e3779b9;
  return () => {
    state = (state + 0x6d2b79f5) >>> 0;
    let mixed = Math.imul(state ^ (state >>> 15), state | 1);
    mixed ^= mixed + Math.imul(mixed ^ (mixed >>> 7), mixed | 61);
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32;
  };
}

/** `Date` as it would be if it were always `time`. MuPDF, too, reads the time through `Date.now`. */
function stoppedClock(time: number): DateConstructor {
  return new Proxy(Date, {
    construct: (target, args, newTarget) => Reflect.construct(target, args.length ? args : [time], newTarget),
    apply: target => new target(time).toString(),
    get: (target, key) => (key === 'now' ? () => time : Reflect.get(target, key)),
  });
}
