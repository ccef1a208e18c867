import { mkdirSync, readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { startFileRequests } from '../../../test/support/fileRequests';
import { temporaryFolder } from '../../../test/support/temporaryFolder';
import type { SignItem } from '../../shared/requests';

const item = (id: string, length = 16): SignItem => ({
  id,
  kind: 'signature',
  name: 'Ada Lovelace',
  png: 'iVBORw0KGgo'.padEnd(length, 'A'),
  width: 20,
  height: 10,
  created: 1,
});

let userData: string;
let program: ReturnType<typeof startFileRequests>;
beforeEach(() => {
  userData = temporaryFolder();
  program = startFileRequests(userData);
});

const LOCKED = 'Your keyring is locked. Your saved signatures are there again when you unlock it at the next start.';
const load = () => program.ask('sign-store-load');
const save = (...items: SignItem[]) => program.ask('sign-store-save', items);
const stored = () => readFileSync(join(userData, 'fill-sign/store.bin'));

test('keeps the list that was sent last, encrypted', async () => {
  expect(await load()).toEqual({ available: true, items: [] });
  expect(await Promise.all([save(item('largest', 4_000_000)), save(item('b'), item('a'))])).toEqual([
    { saved: true },
    { saved: true },
  ]);
  expect(await load()).toEqual({ available: true, items: [item('b'), item('a')] });
  expect(stored().includes('Lovelace')).toBe(false);
});

test.each([
  { state: { available: false }, allow: '1', reason: 'This computer cannot encrypt saved signatures.' },
  { state: { backend: 'basic_text' }, allow: 'true', reason: 'Saving signatures needs a protected system keyring.' },
  { state: { backend: 'basic_text' }, allow: '1', reason: undefined },
  { state: { backend: 'locked' }, allow: '', reason: LOCKED },
  { state: { backend: 'locked' }, allow: '1', reason: undefined },
])('with $state and the variable at $allow', async ({ state, allow, reason }) => {
  Object.assign(program.keyring.state, state);
  vi.stubEnv('PELLIX_ALLOW_BASIC_TEXT_KEYRING', allow);
  onTestFinished(() => void vi.unstubAllEnvs());
  expect(await save(item('a'))).toEqual({ saved: !reason, reason });
  expect(await load()).toEqual({ available: !reason, reason, items: reason ? [] : [item('a')] });
});

test('the file of another account is left alone', async () => {
  await save(item('a'));
  const before = stored();
  program = startFileRequests(userData);
  expect(await load()).toEqual({
    available: true,
    reason: 'Saved signatures could not be decrypted on this account.',
    items: [],
  });
  expect(stored()).toEqual(before);

  await save(item('b'));
  const folder = join(userData, 'fill-sign');
  const setAside = readdirSync(folder).filter(name => name.includes('unreadable'));
  expect(setAside.map(name => readFileSync(join(folder, name)))).toEqual([before]);
});

test('a list that was set aside while the keyring was locked is taken in again', async () => {
  await save(item('a'));
  vi.stubEnv('PELLIX_ALLOW_BASIC_TEXT_KEYRING', '1');
  onTestFinished(() => void vi.unstubAllEnvs());
  const { keyring } = program;
  keyring.state.backend = 'locked';
  vi.spyOn(keyring, 'decrypt').mockRejectedValueOnce(new Error('The keyring is locked.'));
  expect(await load()).toEqual({ available: true, reason: LOCKED, items: [] });
  await save(item('b'));
  keyring.state.backend = 'system';
  for (let start = 0; start < 2; start++) expect(await load()).toEqual({ available: true, items: [item('a'), item('b')] });
  expect(readdirSync(join(userData, 'fill-sign'))).toEqual(['store.bin']);
});

test('a file that cannot be read is told from a missing one', async () => {
  mkdirSync(join(userData, 'fill-sign/store.bin'), { recursive: true });
  expect(await load()).toEqual({ available: true, reason: 'Saved signatures could not be read.', items: [] });
});

test('the file is encrypted anew when the keyring advises it', async () => {
  await save(item('a'));
  const before = stored();
  program.keyring.state.shouldReEncrypt = true;
  await load();
  expect(stored()).not.toEqual(before);
  expect((await load()).items).toEqual([item('a')]);
});

test('a file that does not decrypt to what was saved does not replace the store', async () => {
  await save(item('a'));
  vi.spyOn(program.keyring, 'encrypt').mockResolvedValueOnce(stored());
  await expect(save(item('b'))).rejects.toMatchObject({ cause: { message: 'Encrypted signature store did not verify.' } });
  expect((await load()).items).toEqual([item('a')]);
});
