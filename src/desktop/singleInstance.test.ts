import { spawnSync } from 'node:child_process';
import { mkdirSync, readdirSync } from 'node:fs';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { temporaryFolder } from '../../test/support/temporaryFolder';
import { lockInstance } from './singleInstance';

function leaveDeadSocket(folder: string): void {
  const listenAndDie = "require('node:net').createServer().listen('instance', () => process.kill(process.pid, 'SIGKILL'))";
  spawnSync(process.execPath, ['-e', listenAndDie], { cwd: folder });
  expect(readdirSync(folder)).toEqual(['instance']);
}

function unlock(lock: Awaited<ReturnType<typeof lockInstance>> | undefined): void {
  if (typeof lock !== 'function') throw new Error('It has no lock.');
  lock();
}

test.each([
  { where: 'in a new folder', prepare: () => {} },
  { where: 'after a killed run', prepare: leaveDeadSocket },
])('of five starts at once $where, one gets the lock and hears of the others', async ({ prepare }) => {
  vi.stubEnv('DISPLAY', ':1.0');
  onTestFinished(() => void vi.unstubAllEnvs());
  const folder = join(temporaryFolder(), 'too deep for the path of a socket '.repeat(5));
  mkdirSync(folder);
  prepare(folder);
  const heard: string[] = [];
  const names = ['ä', 'b', 'c', 'd', 'e'];
  const locks = await Promise.all(names.map(name => lockInstance(folder, [name], argv => heard.push(...argv) > 0)));
  expect(heard).toHaveLength(4);
  expect(heard.sort()).toEqual(names.filter((_, index) => locks[index] === 'second').sort());
  vi.stubEnv('DISPLAY', ':99');
  expect(await lockInstance(folder, ['f'], () => true)).toBe('second, on another screen');

  unlock(locks.find(lock => lock !== 'second'));
  const ending = await lockInstance(folder, [], () => {
    unlock(ending);
    return false;
  });
  unlock(await lockInstance(folder, [], () => true));
});

test('a socket that belongs to another computer stays', async () => {
  const folder = temporaryFolder();
  leaveDeadSocket(folder);
  expect(
    await lockInstance(
      folder,
      [],
      () => true,
      async () => false,
    ),
  ).toBe('second');
  expect(readdirSync(folder)).toEqual(['instance']);
});

test('where the drive holds no sockets, the session does, and another computer is still asked about', async () => {
  vi.stubEnv('XDG_RUNTIME_DIR', temporaryFolder());
  onTestFinished(() => void vi.unstubAllEnvs());
  const folder = '/proc'; // as an SMB share does, it refuses the socket
  const heard: string[] = [];
  const first = await lockInstance(folder, [], argv => heard.push(...argv) > 0);
  expect([await lockInstance(folder, ['a.pdf'], () => true), heard]).toEqual(['second', ['a.pdf']]);
  unlock(first);
  const cancelled = async () => false;
  expect(await lockInstance(folder, [], () => true, cancelled)).toBe('second');
});
