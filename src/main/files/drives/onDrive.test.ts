import { execFileSync } from 'node:child_process';
import { mkdirSync, symlinkSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { expect, test } from 'vitest';
import { temporaryFolder } from '../../../../test/support/temporaryFolder';
import { identify } from '../disk';
import { fingerprintAtPath, takeFingerprint } from '../fingerprint';
import { errorCodeOf } from '../disk';
import { DriveProcess } from './DriveProcess';
import { driveOf } from './driveOf';

test('calls that are never answered end, and hold up no others', async () => {
  const folder = temporaryFolder();
  const [silent, sound] = [join(folder, 'silent.pdf'), join(folder, 'sound.pdf')];
  execFileSync('mkfifo', [silent]); // to open it waits for a writer
  writeFileSync(sound, 'sound');

  const calls = Array.from({ length: 6 }, () => takeFingerprint(silent).catch((error: Error) => error.message));
  expect(await fingerprintAtPath(sound)).toMatchObject({ size: 5 });
  expect((await identify(silent, 'linux')).real).toBe(silent);
  expect(new Set(await Promise.all(calls))).toEqual(new Set([`The drive ${driveOf(folder).place} does not answer.`]));
});

test('a drive that is slow with what we write is not silent, and one that leaves others waiting is', async () => {
  const folder = temporaryFolder();
  const [written, silent] = [join(folder, 'slow.pdf.pellix-tmp-'), join(folder, 'silent.pdf')];
  execFileSync('mkfifo', [written, silent]);
  const drive = new DriveProcess();
  const working = drive.run('readWhole', [written]);
  await expect(drive.unlessSilent(silent, new Promise(() => {}))).rejects.toThrow('does not answer');
  await sleep(2000); // by now the first would have been given up too
  writeFileSync(written, 'slow');
  expect(await working).toEqual(Buffer.from('slow'));
});

test('the drive process does the same work, and its failures keep their reason', async () => {
  const folder = temporaryFolder();
  const drive = new DriveProcess();
  const run = (work: string, name: string, ...rest: unknown[]) => drive.run(work, [join(folder, name), ...rest]);
  expect(await run('writeToDisk', 'new.pdf', Buffer.from('new'))).toEqual(Buffer.from('new'));
  await run('moveIntoPlace', 'new.pdf', join(folder, 'final.pdf'), false);
  expect(await run('readWhole', 'final.pdf')).toEqual(Buffer.from('new'));
  expect(errorCodeOf(await run('readWhole', 'new.pdf').catch(error => error))).toBe('ENOENT');
  await expect(run('checkDestination', 'missing/new.pdf')).rejects.toMatchObject({ name: 'SaveError', reason: 'folder' });
});

test('links are followed on local drives without asking any other', () => {
  const folder = temporaryFolder();
  mkdirSync(join(folder, 'a/b'), { recursive: true });
  symlinkSync('a/../a/b', join(folder, 'link'));
  symlinkSync('/proc/1', join(folder, 'elsewhere'));
  expect(driveOf(join(folder, 'link/new.pdf'))).toMatchObject({ isLocal: true, path: join(folder, 'a/b/new.pdf') });
  expect(driveOf(join(folder, 'elsewhere/cwd'))).toEqual({ place: '/proc', isLocal: false, path: '/proc/1/cwd' });
});
