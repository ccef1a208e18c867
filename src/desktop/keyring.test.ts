import { readdirSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { beforeEach, expect, test, vi, type MockInstance } from 'vitest';
import { temporaryFolder } from '../../test/support/temporaryFolder';
import { createKeyring, KeyringLocked } from './keyring';

function systemKeyring({ answers = true } = {}) {
  const keys: string[] = [];
  return {
    keys,
    read: vi.fn(async () => (answers ? (keys.at(-1) ?? null) : Promise.reject(new Error('There is no keyring.')))),
    write: async (key: string) => void keys.push(key),
  };
}

let userData: string;
let warned: MockInstance;
beforeEach(() => {
  userData = temporaryFolder();
  warned = vi.spyOn(console, 'warn').mockImplementation(() => {});
  return () => warned.mockRestore();
});

test("one key in the system's keyring serves all data and all runs, and nothing lies on the disk", async () => {
  const system = systemKeyring();
  const keyring = createKeyring(userData, 'linux', system);
  expect(system.read).not.toHaveBeenCalled();

  const encrypted = await Promise.all([keyring.encrypt('één'), keyring.encrypt('two')]);
  const nextRun = createKeyring(userData, 'linux', system);
  expect(await Promise.all(encrypted.map(nextRun.decrypt))).toEqual(
    ['één', 'two'].map(text => ({ text, shouldReEncrypt: false })),
  );
  expect([system.keys.length, readdirSync(userData), warned.mock.calls]).toEqual([1, [], []]);
});

test('changed data, and data of another account, do not decrypt', async () => {
  const keyring = createKeyring(userData, 'linux', systemKeyring());
  const encrypted = await keyring.encrypt('secret');
  await expect(createKeyring(userData, 'linux', systemKeyring()).decrypt(encrypted)).rejects.toThrow('unable to authenticate');
  await expect(keyring.decrypt(encrypted.with(14, ~encrypted[14]!))).rejects.toThrow('unable to authenticate');
});

test('without a keyring, Linux uses a private key file and warns, until a keyring answers', async () => {
  const locked = systemKeyring({ answers: false });
  const keyring = createKeyring(userData, 'linux', locked);
  expect([await keyring.available(), await keyring.backend(), readdirSync(userData)]).toEqual([true, 'basic_text', []]);
  const encrypted = await keyring.encrypt('secret');
  expect(await keyring.decrypt(encrypted)).toEqual({ text: 'secret', shouldReEncrypt: false });
  expect(readdirSync(userData).map(name => statSync(join(userData, name)).mode & 0o777)).toEqual([0o600]);
  expect([warned.mock.calls.length, locked.read.mock.calls.length, locked.keys]).toEqual([1, 1, []]);

  expect(await createKeyring(userData, 'linux', systemKeyring()).decrypt(encrypted)).toEqual({
    text: 'secret',
    shouldReEncrypt: true,
  });
  const ofOtherUser = createKeyring(temporaryFolder(), 'linux', locked);
  await ofOtherUser.encrypt('anything');
  await expect(ofOtherUser.decrypt(encrypted)).rejects.toThrow('unable to authenticate');
});

test('a keyring that the user declined to unlock is told from none', async () => {
  const read = () => Promise.reject(new KeyringLocked());
  expect(await createKeyring(userData, 'linux', { ...systemKeyring(), read }).backend()).toBe('locked');
});

test('a keyring that answers but keeps nothing counts as none', async () => {
  const write = () => Promise.reject(new Error('There is no collection.'));
  expect(await createKeyring(userData, 'linux', { ...systemKeyring(), write }).backend()).toBe('basic_text');
});

test('other systems have no such fallback', async () => {
  const keyring = createKeyring(userData, 'darwin', systemKeyring({ answers: false }));
  expect(await keyring.available()).toBe(false);
  await expect(keyring.encrypt('secret')).rejects.toThrow('does not answer');
});
