import { expect, test } from 'vitest';
import { fillRandom, randomHex, seededBy } from '../base/random';
import { withChance } from './withChance';

const time = Date.UTC(2020, 1, 2);
const draws = async () => {
  const first = Math.random();
  await new Promise(resolve => setTimeout(resolve));
  return { first, name: randomHex(32), now: Date.now(), date: new Date().getTime(), other: new Date(5).getTime() };
};

test('the same chance gives the same numbers and the same time, waits included', async () => {
  const drawn = await withChance({ seed: 1, time }, draws);
  expect(drawn).toEqual({
    first: 0.6270739405881613,
    name: expect.stringMatching(/^[0-9a-f]{32}$/),
    now: time,
    date: time,
    other: 5,
  });
  expect(await withChance({ seed: 1, time }, draws)).toEqual(drawn);
  expect((await withChance({ seed: 2, time }, draws)).name).not.toBe(drawn.name);
  expect(await withChance({ seed: 0, time }, draws)).toEqual(await withChance({ seed: 0x9e3779b9, time }, draws));
});

test('both random sources take from one sequence', async () => {
  const [, second] = await withChance({ seed: 7, time }, () => [Math.random(), Math.random()]);
  const [, byte] = await withChance({ seed: 7, time }, () => [Math.random(), ...fillRandom(new Uint8Array(1))]);
  expect(byte).toBe(Math.floor(second! * 256));
});

test('chance and time are the real ones again after a failure', async () => {
  const before = { random: Math.random, Date };
  await expect(withChance({ seed: 1, time }, () => Promise.reject(new Error('No.')))).rejects.toThrow('No.');
  expect({ random: Math.random, Date }).toEqual(before);
  const [first, second] = [randomHex(32), await withChance(undefined, () => randomHex(32))];
  expect(first).not.toBe(second);
});

test('sources nest, and an odd count drops the last digit', async () => {
  const digits = await seededBy(
    () => 0xab / 256,
    async () => [
      await seededBy(
        () => 1 / 256,
        () => randomHex(2),
      ),
      randomHex(3),
      randomHex(0),
    ],
  );
  expect(digits).toEqual(['01', 'aba', '']);
});
