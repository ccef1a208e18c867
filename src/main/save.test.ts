import { randomUUID } from 'node:crypto';
import {
  chmodSync,
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  rmSync,
  symlinkSync,
  utimesSync,
  writeFileSync,
} from 'node:fs';
import { homedir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { beforeEach, describe, expect, onTestFinished, test, vi } from 'vitest';
import { beforeDiskSteps, diskError, type DiskStep } from '../../test/support/diskSteps';
import { bufferOf, startFileRequests } from '../../test/support/fileRequests';
import { numberedPages } from '../../test/support/fixtures/pdfFile';
import { temporaryFolder } from '../../test/support/temporaryFolder';
import type { SaveRequest } from './save';

const OLD = Buffer.from(numberedPages(1));
const NEW = Buffer.from(numberedPages(2));
const THEIRS = Buffer.from(numberedPages(3));

let folder: string;
let path: string;
let handle: string;
let program: ReturnType<typeof startFileRequests>;
let dialogs: (typeof program)['dialogs'];
beforeEach(async () => {
  folder = temporaryFolder();
  path = at('a.pdf');
  writeFileSync(path, OLD);
  program = startFileRequests(at('data'));
  dialogs = program.dialogs;
  handle = await program.open(path);
  onTestFinished(async () => void (await program.ask('recent-list')));
});

const at = (name: string) => join(folder, name);
const save = (more: Partial<SaveRequest> = {}) =>
  program.ask('save-file', { handle, bytes: bufferOf(NEW), expectedPageCount: 2, ...more });
const storedIn = (store: string) => (existsSync(at(`data/${store}`)) ? readdirSync(at(`data/${store}`)) : []);
const backups = () => storedIn('backups').map(name => readFileSync(at(`data/backups/${name}`)));
const snapshot = (revision: number) =>
  program.ask('recovery-write', { id: 'doc', name: 'a.pdf', bytes: bufferOf(OLD), revision });
const storePicture = () => program.ask('recent-thumbnail', { handle, png: bufferOf(Buffer.from('iVBORw0KGgo=', 'base64')) });

function whenDisk(matches: (step: DiskStep) => boolean, act: () => unknown): void {
  onTestFinished(beforeDiskSteps(step => matches(step) && act()));
}
function silenceLog(): void {
  const logged = vi.spyOn(console, 'error').mockImplementation(() => {});
  onTestFinished(() => logged.mockRestore());
}

test('a plain save asks nothing, keeps the old version, and retires the snapshots that it covers', async () => {
  await snapshot(7);
  await snapshot(8);
  expect(await save({ recoveryId: 'doc', savedRevision: 7 })).toMatchObject({ handle, name: 'a.pdf', size: NEW.length });
  expect([readFileSync(path), backups()]).toEqual([NEW, [OLD]]);
  expect(storedIn('recovery')).toEqual([expect.stringMatching(/^doc-8-/), 'doc.json']);
  expect(await program.ask('reread-file', { handle, docId: 'doc' })).toEqual({ bytes: bufferOf(NEW), revision: 7 });
});

test('work on an earlier version is saved elsewhere, since later saves delete that', async () => {
  await save();
  const [name] = storedIn('backups');
  const earlier = await program.open(at(`data/backups/${name}`));
  dialogs.answers.save.push(at('mine.pdf'));
  expect(await save({ handle: earlier, suggestedName: name })).toMatchObject({ name: 'mine.pdf' });
  expect([dialogs.shown.save[0]!.defaultPath, backups()]).toEqual([join(homedir(), 'Earlier version.pdf'), [OLD]]);
  await program.ask('open-files', [earlier]);
  dialogs.answers.save.push('');
  await save({ handle: undefined });
  expect(dialogs.shown.save[1]!.defaultPath).toBe(join(homedir(), 'Untitled.pdf'));
});

test('a save deletes what a killed save has left of this file, and of no other', async () => {
  const [own, other] = ['a.pdf', 'a.pdf.pdf'].map(name => `${name}.pellix-tmp-${randomUUID()}`);
  for (const name of [own!, other!]) writeFileSync(at(name), OLD);
  await save();
  expect(readdirSync(folder).sort()).toEqual(['a.pdf', other, 'data']);
});

test('a file with the longest name there is can be saved, and gets snapshots', async () => {
  const name = `${'n'.repeat(251)}.pdf`;
  writeFileSync(at(name), OLD);
  await program.ask('recovery-write', { id: 'doc', name, bytes: bufferOf(NEW) });
  await save({ handle: await program.open(at(name)), suggestedName: name });
  expect(readFileSync(at(name))).toEqual(NEW);
});

test('a file is replaced only when its backup is whole', async () => {
  const whenReplaced: Buffer[][] = [];
  onTestFinished(
    beforeDiskSteps(step => {
      if (step.name === 'rename' && step.path === path) whenReplaced.push(backups());
      if (step.name === 'sync' && step.path.includes('/backups/')) return new Promise(resolve => setTimeout(resolve, 3000));
    }),
  );
  await save();
  expect(whenReplaced).toEqual([[OLD]]);
});

test.each([
  { code: 'ENOSPC', detail: /not enough space/ },
  { code: 'EACCES', detail: /cannot be written/ },
])('without a backup ($code) the user decides, and the file can still be saved', async ({ code, detail }) => {
  silenceLog();
  whenDisk(
    step => step.name === 'write' && step.path.includes('/backups/'),
    () => Promise.reject(diskError(code)),
  );
  dialogs.answers.message.push('Cancel', 'Save without backup');
  expect([await save(), readFileSync(path)]).toEqual([null, OLD]);
  expect([(await save())?.name, readFileSync(path), backups()]).toEqual(['a.pdf', NEW, []]);
  expect(dialogs.shown.message[0]).toMatchObject({
    message: 'No backup of this file can be kept.',
    detail: expect.stringMatching(detail),
  });
});

test('what killed saves have left goes when the file is opened, but not what may still be written', async () => {
  const [old, young] = [1, 2].map(() => at(`a.pdf.pellix-tmp-${randomUUID()}`));
  for (const file of [old!, young!]) writeFileSync(file, OLD);
  utimesSync(old!, 1000, 1000);
  await program.open(path);
  await expect.poll(() => [existsSync(old!), existsSync(young!)]).toEqual([false, true]);
});

test('a save that begins while the one before has just replaced the file sees no outside change', async () => {
  let second: Promise<unknown> | undefined;
  whenDisk(
    step => step.name === 'sync' && step.path === folder && !second,
    () => void (second = save({ bytes: bufferOf(THEIRS), expectedPageCount: 3 })),
  );
  await save();
  await second;
  expect([readFileSync(path), dialogs.shown.message]).toEqual([THEIRS, []]);
});

test.each([
  { request: { expectedPageCount: 3 }, message: 'The file could not be saved. The original is unchanged.' },
  { request: { bytes: bufferOf(NEW.subarray(0, -60)) }, message: 'The file could not be saved. The original is unchanged.' },
  { request: { handle: randomUUID() }, message: 'This file is no longer available. Open it again.' },
])('a bad request replaces nothing and keeps the snapshots (%#)', async ({ request, message }) => {
  await snapshot(1);
  await expect(save({ ...request, recoveryId: 'doc', savedRevision: 1, redactionApplied: true })).rejects.toThrow(message);
  expect([readFileSync(path), storedIn('recovery').length]).toEqual([OLD, 2]);
});

describe('Save As', () => {
  test.each([
    { why: 'on request', request: { saveAs: true, suggestedName: 'b.pdf' }, proposed: 'b.pdf' },
    { why: 'in no folder but its own', request: { saveAs: true, suggestedName: '../b.pdf' }, proposed: 'b.pdf' },
    { why: 'for a signed document', request: { hasSignatures: true }, proposed: 'a.pdf' },
    { why: 'for a document without a file', request: { handle: undefined }, proposed: 'Untitled.pdf' },
    { why: 'for a named one without a file', request: { handle: undefined, suggestedName: 'b.pdf' }, proposed: 'b.pdf' },
  ])('is asked for $why', async ({ request, proposed }) => {
    dialogs.answers.save.push(undefined, at('b.pdf'));
    expect(await save(request)).toBeNull();
    const saved = await save(request);
    expect(dialogs.shown.save[0]).toEqual({
      title: 'Save PDF As',
      defaultPath: at(proposed),
      filters: [{ name: 'PDF document', extensions: ['pdf'] }],
    });
    expect([readFileSync(path), readFileSync(at('b.pdf')), backups()]).toEqual([OLD, NEW, []]);
    expect((await program.ask('recent-list'))[0]).toMatchObject({ ...saved, name: 'b.pdf' });
  });

  test('never writes a PDF file over a picture or under a name that the program would not open', async () => {
    writeFileSync(at('scan.png'), 'picture');
    dialogs.answers.save.push(at('scan.png'));
    expect(await save({ handle: await program.open(at('scan.png')) })).toMatchObject({ name: 'scan.png.pdf', kind: 'pdf' });
    expect(readFileSync(at('scan.png'), 'utf8')).toBe('picture');
  });

  test('never replaces the file of another tab', async () => {
    symlinkSync(path, at('link.pdf'));
    await program.ask('open-files', [handle, await program.open(at('link.pdf'))]);
    dialogs.answers.save.push(at('link.pdf'));
    dialogs.answers.message.push('Choose another name', 'Cancel');
    expect(await save()).toBeNull();
    expect(dialogs.shown.message.map(box => box.message)).toEqual([
      'a.pdf is open in another tab.',
      'link.pdf is open in another tab.',
    ]);
    expect(readFileSync(path)).toEqual(OLD);
  });

  test('never replaces what another document is just being saved as', async () => {
    let second: Promise<unknown> | undefined;
    whenDisk(
      step => step.name === 'sync' && step.path.startsWith(at('new.pdf')) && !second,
      () => {
        second = save({ handle: undefined, bytes: bufferOf(THEIRS), expectedPageCount: 3 });
        return Promise.race([second, sleep(1000)]);
      },
    );
    dialogs.answers.save.push(at('new.pdf'), at('new.pdf'));
    dialogs.answers.message.push('Cancel');
    expect(await save({ handle: undefined })).toMatchObject({ name: 'new.pdf' });
    expect([await second, readFileSync(at('new.pdf'))]).toEqual([null, NEW]);
  });

  test('replaces no file with an older restored copy unasked', async () => {
    utimesSync(path, 2000, 2000);
    dialogs.answers.save.push(path, path, at('b.pdf'));
    dialogs.answers.message.push('Choose another name');
    expect(await save({ saveAs: true, copiedAt: 3_000_000 })).toMatchObject({ name: 'a.pdf' });
    expect(await save({ saveAs: true, copiedAt: 3_000_000 })).toMatchObject({ name: 'b.pdf' });
    expect(dialogs.shown.message.map(box => box.message)).toEqual(['a.pdf is newer than the restored copy.']);
  });

  test('leads out of the temporary folder and the cache for an attachment, which its mail program deletes', async () => {
    dialogs.answers.save.push(undefined, undefined, undefined);
    vi.stubEnv('XDG_CACHE_HOME', folder);
    await save({ saveAs: true });
    vi.unstubAllEnvs();
    chmodSync(path, 0o400);
    await save({ saveAs: true });
    rmSync(path);
    await save({ saveAs: true });
    expect(dialogs.shown.save.map(({ defaultPath }) => defaultPath)).toEqual(Array(3).fill(join(homedir(), 'a.pdf')));
  });

  test('is offered once for a file that cannot be replaced', async () => {
    chmodSync(path, 0o444);
    mkdirSync(at('folder.pdf'));
    dialogs.answers.message.push('Save As', 'Save As', 'Save As');
    dialogs.answers.save.push(path, at('folder.pdf'), at('b.pdf'));
    await expect(save()).rejects.toThrow('The file is read-only. Use Save As.');
    await expect(save()).rejects.toThrow('The destination is not a file.');
    expect(await save()).toMatchObject({ name: 'b.pdf' });
    expect(dialogs.shown.message[0]).toMatchObject({
      message: 'This file cannot be replaced.',
      detail: 'The file is read-only. Use Save As.',
    });
    expect(backups()).toEqual([]);
  });
});

test('a file whose drive is gone can be saved elsewhere', async () => {
  rmSync(path);
  symlinkSync(path, path); // nobody can read it, and yet it isn't missing
  dialogs.answers.message.push('Save As');
  dialogs.answers.save.push(at('b.pdf'));
  expect(await save()).toMatchObject({ name: 'b.pdf' });
  expect(dialogs.shown.message).toMatchObject([{ detail: 'The file cannot be reached. Use Save As.' }]);
});

describe('a file that changed outside', () => {
  test.each([
    { answer: 'Cancel', name: undefined, file: THEIRS, kept: [] },
    { answer: 'Save As', name: 'b.pdf', file: THEIRS, kept: [] },
    { answer: 'Overwrite', name: 'a.pdf', file: NEW, kept: [THEIRS] },
  ])('is left to the user: $answer', async ({ answer, name, file, kept }) => {
    writeFileSync(path, THEIRS);
    dialogs.answers.message.push(answer);
    dialogs.answers.save.push(at('b.pdf'));
    expect([(await save())?.name, readFileSync(path), backups()]).toEqual([name, file, kept]);
    expect(dialogs.shown.message).toMatchObject([
      { message: 'This file changed outside Pellix PDF.', defaultId: 0, cancelId: 2 },
    ]);
  });

  test('is told of once before Save As replaces it under its own name', async () => {
    writeFileSync(path, THEIRS);
    dialogs.answers.save.push(path, at('b.pdf'), path);
    dialogs.answers.message.push('Save As', 'Save As');
    expect([(await save({ saveAs: true }))?.name, readFileSync(path)]).toEqual(['b.pdf', THEIRS]);
    expect([(await save())?.name, readFileSync(path)]).toEqual(['a.pdf', NEW]);
    expect(dialogs.shown.message).toHaveLength(2);
  });

  test('is known for one when it is opened again, unless it is gone or the change is our own', async () => {
    const hasChanged = () => program.ask('file-changed', handle);
    const saving = save();
    expect([await hasChanged(), (await saving)?.handle]).toEqual([false, handle]);
    writeFileSync(path, THEIRS);
    expect(await hasChanged()).toBe(true);
    rmSync(path);
    expect(await hasChanged()).toBe(false);
  });

  test('by being removed is written again when the user says so', async () => {
    rmSync(path);
    dialogs.answers.message.push('Save here again');
    await save();
    expect(dialogs.shown.message[0]!.message).toBe('This file was deleted, moved or renamed outside Pellix PDF.');
    expect(readFileSync(path)).toEqual(NEW);
  });

  test('right after a save is no work of ours, and the next save asks', async () => {
    whenDisk(
      step => step.name === 'sync' && step.path === folder,
      () => writeFileSync(path, THEIRS),
    );
    await save();
    dialogs.answers.message.push('Cancel');
    expect([await save(), readFileSync(path)]).toEqual([null, THEIRS]);
  });

  test('during the write is not replaced, and fails the save that waits behind', async () => {
    whenDisk(
      step => step.name === 'write' && step.path.startsWith(path),
      () => writeFileSync(path, THEIRS),
    );
    const outcomes = await Promise.all([save(), save()].map(saving => saving.catch((error: Error) => error.message)));
    expect(outcomes.sort()).toEqual([
      'The destination changed during save. The original is unchanged. Use Save As or retry.',
      'The file changed again while saving. Use Save As or retry.',
    ]);
    expect([readFileSync(path), readdirSync(folder)]).toEqual([THEIRS, ['a.pdf', 'data']]);
  });
});

describe('after the file is replaced', () => {
  test.each([
    { why: 'through a link', names: ['a.pdf', 'link.pdf'] },
    { why: 'after a save through a link', names: ['link.pdf', 'a.pdf'] },
  ])('a redaction leaves no earlier version, also when it is saved $why', async ({ names: [earlier, later] }) => {
    symlinkSync(path, at('link.pdf'));
    await save({ handle: await program.open(at(earlier!)) });
    await snapshot(9);
    await storePicture();
    await save({ handle: await program.open(at(later!)), redactionApplied: true, recoveryId: 'doc', savedRevision: 2 });
    expect(['backups', 'recovery', 'thumbnails'].flatMap(storedIn)).toEqual([]);
  });

  test('a kill before the earlier versions are deleted leaves that to the next start', async () => {
    await save();
    await storePicture();
    await program.ask('recovery-unsaved', [{ id: 'doc', name: 'a.pdf', revision: 2 }]);
    let goOn = () => {};
    const held = new Promise<void>(resolve => (goOn = resolve));
    const hasReplaced = new Promise<void>(resolve =>
      whenDisk(
        step => step.name === 'sync' && step.path === folder,
        () => (resolve(), held),
      ),
    );
    const killed = save({ redactionApplied: true, recoveryId: 'doc', savedRevision: 2 });
    await hasReplaced;
    expect([backups().length, storedIn('thumbnails').length]).toEqual([1, 1]);
    expect(await startFileRequests(at('data')).ask('recovery-lost')).toEqual([]);
    expect([backups(), storedIn('thumbnails')]).toEqual([[], []]);
    goOn();
    await killed;
  });

  test('a window that crashes during a save is told of no loss when the save succeeds', async () => {
    const note = (id: string) => program.ask('recovery-unsaved', [{ id, name: 'a.pdf', revision: 2 }]);
    await note('doc');
    const nextWindow: Promise<unknown>[] = [];
    whenDisk(
      step => step.name === 'sync' && step.path.startsWith(path) && !nextWindow.length,
      () => void nextWindow.push(program.ask('recovery-lost'), note('later')),
    );
    await save({ recoveryId: 'doc', savedRevision: 2 });
    expect(await Promise.all(nextWindow)).toEqual([[], undefined]);
    expect(JSON.parse(readFileSync(at('data/unsaved.json'), 'utf8'))).toMatchObject([{ id: 'later' }]);
  });

  test('a file that is opened while a save of it is under way is read when that has ended', async () => {
    let read: Promise<Buffer> | undefined;
    whenDisk(
      step => step.name === 'sync' && step.path.startsWith(path) && !read,
      () => {
        program.files.setOwner(2); // the window that saves has crashed
        const opening = program.open(path).then(() => readFileSync(path));
        read = opening;
        return Promise.race([opening, sleep(200)]);
      },
    );
    await save();
    expect(await read).toEqual(NEW);
  });

  test('a password takes the picture of the first page away', async () => {
    await storePicture();
    await save();
    expect(storedIn('thumbnails')).toHaveLength(1);
    await save({ verificationPassword: 'secret' });
    expect(storedIn('thumbnails')).toEqual([]);
  });

  test.each(['backups', 'recovery', 'thumbnails'])('the user is told when a redaction cannot empty the %s', async store => {
    await save();
    await snapshot(1);
    await storePicture();
    silenceLog();
    whenDisk(
      step => step.name === 'rm' && step.path.includes(`/data/${store}/`),
      () => Promise.reject(diskError('EIO')),
    );
    dialogs.answers.message.push('OK');
    expect(await save({ redactionApplied: true, recoveryId: 'doc' })).toMatchObject({ handle });
    expect(dialogs.shown.message).toMatchObject([{ message: 'Earlier versions of this file could not be deleted.' }]);
    expect(['backups', 'recovery', 'thumbnails'].filter(name => storedIn(name).length)).toEqual([store]);
  });

  test('no other failure is told: the descriptor is answered even when the file is gone at once', async () => {
    silenceLog();
    whenDisk(
      step => step.name === 'sync' && step.path === folder,
      () => rmSync(path),
    );
    expect(await save()).toMatchObject({ handle, name: 'a.pdf', kind: 'pdf', size: NEW.length });
    expect(dialogs.shown.message).toEqual([]);
  });
});
