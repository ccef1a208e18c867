import { execFileSync, spawnSync } from 'node:child_process';
import {
  chmodSync,
  chownSync,
  closeSync,
  existsSync,
  lstatSync,
  mkdirSync,
  openSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  statSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { basename, join } from 'node:path';
import { beforeEach, describe, expect, onTestFinished, test, vi } from 'vitest';
import { beforeDiskSteps, diskError, type DiskStep } from '../../../../test/support/diskSteps';
import { temporaryFolder } from '../../../../test/support/temporaryFolder';
import { deleteLeftovers, isNameTaken, saveAtomically, type SaveOptions } from './saveAtomically';

let folder: string;
let target: string;
beforeEach(() => {
  folder = temporaryFolder();
  target = join(folder, 'a.pdf');
});

const save = (path: string, options?: SaveOptions) => saveAtomically(path, Buffer.from('new'), () => {}, options);
const textOf = (path: string) => readFileSync(path, 'utf8');
const modeOf = (path: string) => statSync(path).mode & 0o777;

function withoutWaiting() {
  const timer = vi.spyOn(globalThis, 'setTimeout').mockImplementation(resume => setImmediate(resume) as never);
  onTestFinished(() => timer.mockRestore());
  return timer;
}

test('a new file is private unless it is a document, and a replaced one keeps its permissions', async () => {
  await save(target);
  expect(modeOf(target)).toBe(0o600);
  for (const mustBeNew of [false, true]) {
    const shared = join(folder, `${mustBeNew}.pdf`);
    await save(shared, { isDocument: true, mustBeNew });
    expect(modeOf(shared)).toBe(0o666 & ~process.umask());
    rmSync(shared);
  }
  chmodSync(target, 0o664);
  await save(target);
  expect([modeOf(target), textOf(target), readdirSync(folder)]).toEqual([0o664, 'new', ['a.pdf']]);
});

test.runIf(process.getuid?.() === 0)('a replaced file keeps its owner and group', async () => {
  writeFileSync(target, 'old');
  chownSync(target, 1234, 5678);
  await save(target);
  expect(statSync(target)).toMatchObject({ uid: 1234, gid: 5678 });
});

const hasLists = spawnSync('setfacl', ['--version']).status === 0;
test.runIf(hasLists)('who was named one by one for a file can still read it, and nobody else can', async () => {
  writeFileSync(target, 'old', { mode: 0o600 });
  const list = () => execFileSync('getfacl', ['-cp', target], { encoding: 'utf8' }).trim().split('\n');
  execFileSync('setfacl', ['-m', 'u:1234:rw', target]);
  const before = list();
  await save(target, { isDocument: true });
  expect([textOf(target), list()]).toEqual(['new', before]);
});

test.runIf(hasLists)('nobody who may write to the folder can have another file opened to all', async () => {
  const secret = join(folder, 'secret');
  writeFileSync(secret, 'private', { mode: 0o600 });
  writeFileSync(target, 'old');
  execFileSync('setfacl', ['-m', 'u:1234:rw', target]);
  const { mode } = statSync(target);
  onTestFinished(
    beforeDiskSteps(({ name, path }) => {
      const [isSwapped, aside] = [existsSync(`${path}.aside`), `${path}.aside`];
      if (name === 'chown' && !isSwapped) {
        renameSync(path, aside);
        symlinkSync(secret, path);
      }
      if (name === 'chmod') renameSync(aside, path);
    }),
  );
  await save(target, { isDocument: true });
  expect([textOf(target), statSync(target).mode, statSync(secret).mode & 0o777]).toEqual(['new', mode, 0o600]);
});

test.runIf(hasLists && process.getuid?.() === 0)('who may change a file by name does not lock its owner out', async () => {
  writeFileSync(target, 'old', { mode: 0o600 });
  execFileSync('setfacl', ['-m', `u:0:rw`, target]);
  chownSync(target, 1234, 1234);
  onTestFinished(beforeDiskSteps(({ name }) => name === 'chown' && Promise.reject(diskError('EPERM'))));
  await save(target, { isDocument: true });
  const list = execFileSync('getfacl', ['-cpn', target], { encoding: 'utf8' }).trim().split('\n');
  expect(list).toEqual(['user::rw-', 'user:0:rw-', 'user:1234:rw-', 'group::---', 'mask::rw-', 'other::---']);
});

test.runIf(process.getuid?.() === 0)('where the group cannot be kept, the new one gets what everyone has', async () => {
  onTestFinished(beforeDiskSteps(({ name }) => name === 'chown' && Promise.reject(diskError('EPERM'))));
  for (const [before, after] of [
    [0o660, 0o600],
    [0o664, 0o644],
    [0o666, 0o666],
  ] as const) {
    writeFileSync(target, 'old');
    chmodSync(target, before);
    await save(target, { isDocument: true });
    expect(modeOf(target)).toBe(after);
  }
});

test.each(['chmod', 'sync'])('a file is replaced also where the file system knows no %s', async unknown => {
  writeFileSync(target, 'old');
  onTestFinished(beforeDiskSteps(({ name }) => name === unknown && Promise.reject(diskError('ENOTSUP'))));
  await save(target);
  expect(textOf(target)).toBe('new');
});

test('the bytes are on the disk before the rename, and the rename before the answer', async () => {
  const steps: string[] = [];
  onTestFinished(beforeDiskSteps(({ name, path }) => steps.push(path === folder ? `${name} folder` : name)));
  await saveAtomically(target, Buffer.from('new'), written => steps.push(`verify ${written}`));
  expect(steps.filter(step => step !== 'rm')).toEqual(['create', 'write', 'sync', 'verify new', 'rename', 'sync folder']);
});

test('a failed verification leaves the target as it was', async () => {
  writeFileSync(target, 'old');
  const cause = new Error('Not good.');
  await expect(saveAtomically(target, Buffer.from('new'), () => Promise.reject(cause))).rejects.toMatchObject({
    name: 'SaveError',
    message: 'The file could not be saved. The original is unchanged.',
    cause,
  });
  expect([textOf(target), readdirSync(folder)]).toEqual(['old', ['a.pdf']]);
});

test.each([
  { name: 'gone/a.pdf', message: 'The destination folder is missing or cannot be written.' },
  { name: 'read-only.pdf/a.pdf', message: 'The destination folder is missing or cannot be written.' },
  { name: 'folder', message: 'The destination is not a file.' },
  { name: 'read-only.pdf', message: 'The file is read-only. Use Save As.' },
  { name: 'circle.pdf', message: 'The file is locked or cannot be written. Use Save As.' },
])('refuses $name', async ({ name, message }) => {
  mkdirSync(join(folder, 'folder'));
  writeFileSync(join(folder, 'read-only.pdf'), 'old', { mode: 0o444 });
  symlinkSync('circle.pdf', join(folder, 'circle.pdf'));
  await expect(save(join(folder, name))).rejects.toMatchObject({ name: 'SaveError', message });
  expect(readdirSync(folder)).toHaveLength(3);
});

test.each([true, false])('a link stays a link, and the file behind it is written (it exists: %s)', async exists => {
  mkdirSync(join(folder, 'real'));
  if (exists) writeFileSync(join(folder, 'real/b.pdf'), 'old');
  symlinkSync('real/b.pdf', join(folder, 'between.pdf'));
  symlinkSync('between.pdf', target);
  await save(target);
  expect([lstatSync(target).isSymbolicLink(), textOf(join(folder, 'real/b.pdf'))]).toEqual([true, 'new']);
});

test.each(['n'.repeat(251), `n${'ü'.repeat(125)}`])('saves under a name of 255 bytes (%#)', async stem => {
  const lengths: number[] = [];
  onTestFinished(beforeDiskSteps(({ name, path }) => name === 'create' && lengths.push(Buffer.byteLength(basename(path)))));
  await save(join(folder, `${stem}.pdf`));
  expect(readdirSync(folder)).toEqual([`${stem}.pdf`]);
  expect(Math.max(...lengths)).toBeLessThanOrEqual(143); // the most that an encrypted folder takes
});

describe('a file that another program holds', () => {
  test('is replaced while that program goes on reading the old version', async () => {
    writeFileSync(target, 'old');
    const held = openSync(target, 'r');
    onTestFinished(() => closeSync(held));
    await save(target);
    expect([textOf(target), readFileSync(held, 'utf8')]).toEqual(['new', 'old']);
  });

  test.each([
    { code: 'EBUSY', refusals: 2, waits: [100, 200], text: 'new' },
    { code: 'EPERM', refusals: Infinity, waits: [100, 200, 400, 800, 1600], text: 'old' },
    { code: 'EIO', refusals: 1, waits: [], text: 'old' },
  ])('with $refusals times $code holds the $text version', async ({ code, refusals, waits, text }) => {
    writeFileSync(target, 'old');
    const timer = withoutWaiting();
    onTestFinished(beforeDiskSteps(({ name }) => name === 'rename' && refusals-- > 0 && Promise.reject(diskError(code))));
    const failure = await save(target).catch((error: Error) => error.message);
    expect(failure).toBe(text === 'new' ? undefined : 'The file is locked or could not be replaced. The original is unchanged.');
    expect([timer.mock.calls.map(([, delay]) => delay), textOf(target), readdirSync(folder)]).toEqual([waits, text, ['a.pdf']]);
  });
});

describe('on a drive that renames nothing over a file', () => {
  const isOver = ({ name, path }: DiskStep) => name === 'link' || (name === 'rename' && existsSync(path));

  test.each([true, false])('a file is saved (it must be new: %s)', async mustBeNew => {
    if (!mustBeNew) writeFileSync(target, 'old');
    onTestFinished(beforeDiskSteps(step => isOver(step) && Promise.reject(diskError('EPERM'))));
    await save(target, { mustBeNew });
    expect([textOf(target), readdirSync(folder)]).toEqual(['new', ['a.pdf']]);
  });

  test('the old version comes back when the new one cannot take its place', async () => {
    writeFileSync(target, 'old');
    withoutWaiting();
    let arrivals = 0;
    const fails = (step: DiskStep) => isOver(step) || (step.name === 'rename' && step.path === target && ++arrivals % 2 === 1);
    onTestFinished(beforeDiskSteps(step => fails(step) && Promise.reject(diskError('EPERM'))));
    await expect(save(target)).rejects.toMatchObject({ reason: 'locked' });
    expect([textOf(target), readdirSync(folder)]).toEqual(['old', ['a.pdf']]);
  });

  test('no old version that could not come back is deleted as a leftover', async () => {
    writeFileSync(target, 'old');
    onTestFinished(
      beforeDiskSteps(({ name, path }) => name === 'rename' && path === target && Promise.reject(diskError('EPERM'))),
    );
    await expect(save(target)).rejects.toThrow('The earlier version is now called a.pdf.earlier-');
    writeFileSync(target, 'another');
    await deleteLeftovers(target);
    expect(readdirSync(folder).map(name => textOf(join(folder, name)))).toEqual(['another', 'old']);
  });
});

describe.each([true, false])('a file that must be new (hard links: %s)', hasHardLinks => {
  beforeEach(() => beforeDiskSteps(({ name }) => name === 'link' && !hasHardLinks && Promise.reject(diskError('EPERM'))));

  test('is written under a free name', async () => {
    await save(target, { mustBeNew: true });
    expect([textOf(target), modeOf(target), readdirSync(folder)]).toEqual(['new', 0o600, ['a.pdf']]);
  });

  test('does not replace a file that appears at the last moment', async () => {
    const beforeRename = async () => writeFileSync(target, 'theirs');
    await expect(save(target, { mustBeNew: true, beforeRename })).rejects.toSatisfy(isNameTaken);
    expect([textOf(target), readdirSync(folder)]).toEqual(['theirs', ['a.pdf']]);
  });

  test('does not follow a link', async () => {
    symlinkSync('elsewhere.pdf', target);
    await expect(save(target, { mustBeNew: true })).rejects.toSatisfy(isNameTaken);
    expect(readdirSync(folder)).toEqual(['a.pdf']);
  });
});
