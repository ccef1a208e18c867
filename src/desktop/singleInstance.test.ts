import { spawnSync } from 'node:child_process';
import { mkdirSync, readdirSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { temporaryFolder } from '../../test/support/temporaryFolder';
import { lockInstance } from './singleInstance';

function leaveDeadSocket(folder: string): void {
  const listenAndDie = "require('node:net').createServer().listen('instance', () => process.kill(process.pid, 'SIGKILL'))";
  spawnSync(process.execPath, ['-e', listenAndDie], { cwd: folder });
  expect(readdirSync(folder)).toEqual(['instance']);
}

test.each([
  { where: 'in a new folder', prepare: () => {} },
  { where: 'after a killed run', prepare: leaveDeadSocket },
])('of five starts at once $where, one gets the lock and hears of the others', async ({ prepare }) => {
  const folder = join(temporaryFolder(), 'too deep for the path of a socket '.repeat(5));
  mkdirSync(folder);
  prepare(folder);
  const heard: string[] = [];
  const names = ['ä', 'b', 'c', 'd', 'e'];
  const locks = await Promise.all(names.map(name => lockInstance(folder, [name], argv => heard.push(...argv) > 0)));
  expect(heard).toHaveLength(4);
  expect(heard.sort()).toEqual(names.filter((_, index) => !locks[index]).sort());

  locks.find(Boolean)!();
  const ending = await lockInstance(folder, [], () => {
    ending!();
    return false;
  });
  const next = await lockInstance(folder, [], () => true);
  expect(next).toBeDefined();
  next!();
});
