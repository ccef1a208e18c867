// The main process from its start to its end, on the fake runtime.
import { mkdirSync, symlinkSync } from 'node:fs';
import { join } from 'node:path';
import { setImmediate as nextTurn } from 'node:timers/promises';
import { describe, expect, onTestFinished, test, vi } from 'vitest';
import { numberedPages } from '../../test/support/fixtures/pdfFile';
import { startShell } from '../../test/support/startShell';
import { temporaryFolder } from '../../test/support/temporaryFolder';
import { putFile } from '../../test/support/window/windowDriver';
import type { FakeDesktop } from '../desktop/fake/FakeDesktop';
import { START_PAGE } from './installProtocol';
import { FileStore } from './files/FileStore';

/**
 * Each file gets a folder of its own, so equal names in one test can't collide.
 */
const pdf = (name: string) => putFile(temporaryFolder(), name, numberedPages(1));
const named = (...names: string[]) => names.map(name => expect.objectContaining({ name }));
/**
 * `count` is the number of windows opened so far, closed ones included, so 2 means the first
 * replacement. The result must be awaited, since the page loads some turns after its window
 * appears.
 */
const pageLoaded = (desktop: FakeDesktop, count: number) =>
  expect.poll(() => desktop.seen.windows[count - 1]?.url).toBe(START_PAGE);

/**
 * Keeps expected errors out of the test output. The spy is handed back so that a test can also
 * check what was reported.
 */
function quietErrors() {
  const spy = vi.spyOn(console, 'error').mockImplementation(() => {});
  onTestFinished(() => spy.mockRestore());
  return spy;
}

describe('files', () => {
  test('of the command line only absolute paths of existing files of our kinds are opened', async () => {
    const folder = join(temporaryFolder(), 'folder.pdf');
    mkdirSync(folder);
    // Neither name has an extension of our kinds: the ".5" is only the end of a number. What is in
    // the file decides here, so the invoice is opened and the notes are not.
    const nameless = [pdf('Invoice 12.5'), putFile(temporaryFolder(), 'notes', Buffer.from('no PDF'))];
    // Each of these fails for another reason. b.txt does hold a PDF, but its extension speaks
    // against it, and the folder has a fitting name but is no file.
    const others = ['package.pdf', pdf('b.txt'), '/missing.pdf', folder, '--smoke-test', 'alone'];
    const { ask } = await startShell({ argv: [pdf('a.PDF'), pdf('c.png'), ...nameless, ...others] });
    const names = ['a.PDF', 'c.png', 'Invoice 12.5'];
    expect(await ask('startup')).toEqual({ files: named(...names), smoke: false, platform: 'linux' });
    // Both sides are sorted because the order of the recent files doesn't matter here. `names` is
    // sorted in place, which is why the check that depends on its order comes first.
    expect((await ask('recent-list')).map(file => file.name).sort()).toEqual(names.sort());
  });

  test('beside a file called "--smoke-test" the others are opened, and none becomes its report', async () => {
    const { ask } = await startShell({ argv: ['--smoke-test', pdf('a.pdf'), pdf('b.pdf')] });
    expect(await ask('startup')).toEqual({ files: named('a.pdf', 'b.pdf'), smoke: false, platform: 'linux' });
  });

  test('those that arrive before the interface asks are in its answer, later ones come as events', async () => {
    const { desktop, ask, heard } = await startShell({
      // While `ready` runs there is no shell yet, so startUp's first `openPaths` still collects
      // into `earlyPaths`. The path reaches the interface only because createShell is given that
      // same array afterwards.
      prepare: fake => (fake.app.ready = async () => void fake.lifetime.emit('second-instance', [pdf('first.pdf')])),
    });
    desktop.lifetime.emit('open-file', pdf('second.pdf'));
    const startup = ask('startup');
    // This one comes after the question but before its answer, and must neither get lost between
    // the two nor arrive a second time as an event.
    desktop.lifetime.emit('open-file', pdf('meanwhile.pdf'));
    expect((await startup).files).toEqual(named('first.pdf', 'second.pdf', 'meanwhile.pdf'));

    // Minimized on purpose: files that arrive later have to bring the window back into sight, as
    // the last check of this test shows.
    await ask('window-minimize');
    const outOfReach = join(temporaryFolder(), 'out-of-reach.pdf');
    symlinkSync(outOfReach, outOfReach); // the window is to tell why it can't be read
    // Only the path that surely doesn't exist is dropped. The link to itself fails in another way
    // than by being missing, and a name with a replacement character can no longer be matched to
    // its file, so both are passed on to the window.
    desktop.lifetime.emit('second-instance', [pdf('late.pdf'), '/missing.pdf', '/K\uFFFDln.pdf', outOfReach]);
    await expect.poll(heard).toEqual([['open-files', named('late.pdf', 'K\uFFFDln.pdf', 'out-of-reach.pdf')]]);
    expect(desktop.window.state.minimized).toBe(false);
  });
});

describe('the start', () => {
  test('a second instance leaves without a browser', async () => {
    // startUp ends with 0 before it touches the browser's profile or calls `ready`, hence no
    // window and no message.
    const { desktop } = await startShell({ prepare: fake => (fake.script.instance = 'second') });
    expect([await desktop.app.ended, desktop.seen.isReady, desktop.seen.windows]).toEqual([0, false, []]);
    expect(desktop.dialogs.shown.message).toEqual([]);
  });

  test('who starts it again on another screen hears where the window is', async () => {
    const { desktop } = await startShell({ prepare: fake => (fake.script.instance = 'second, on another screen') });
    expect([await desktop.app.ended, desktop.seen.isReady]).toEqual([0, false]);
    expect(desktop.dialogs.shown.message).toMatchObject([{ message: 'Pellix PDF is already open on another screen.' }]);
  });

  test('a data folder that another computer uses is taken from it only by who says so', async () => {
    const prepare = (answer: string) => (fake: FakeDesktop) => {
      // Stands in for a lock held by another computer. The callback is startUp's own
      // `mayTakeFrom`, which answers true only for button 0, "Start here"; any other answer makes
      // this instance the second.
      fake.app.requestSingleInstance = async (_, mayTakeFrom) => ((await mayTakeFrom('office-3')) ? 'first' : 'second');
      fake.dialogs.answers.message.push(answer);
    };
    const { desktop } = await startShell({ prepare: prepare('Cancel') });
    expect([await desktop.app.ended, desktop.seen.isReady]).toEqual([0, false]);
    // Button 1 is "Cancel", so whoever just confirms the question doesn't take the folder away
    // from the other computer.
    expect(desktop.dialogs.shown.message).toMatchObject([
      { message: 'Pellix PDF seems to be open on the computer "office-3".', defaultId: 1 },
    ]);
    expect((await startShell({ prepare: prepare('Start here') })).desktop.seen.isReady).toBe(true);
  });

  test('a page that does not load ends the program with 1', async () => {
    const errors = quietErrors();
    const { desktop } = await startShell({
      // The rejection travels through `shell.start()` into the catch of startUp, which reports it
      // twice: on the console, and in a dialog for those who see no terminal.
      prepare: fake => (fake.script.loadPage = () => Promise.reject(new Error('No page.'))),
    });
    expect(await desktop.app.ended).toBe(1);
    expect(errors).toHaveBeenCalledWith('No page.');
    expect(desktop.dialogs.shown.message).toMatchObject([{ message: 'Pellix PDF could not be started.', detail: 'No page.' }]);
  });

  // The variable counts only in a program that isn't packaged, and only with a known platform. In
  // the other two rows the fake's own platform, linux, remains.
  test.each([
    { packaged: false, wish: 'win32', reported: 'win32' },
    { packaged: false, wish: 'plan9', reported: 'linux' },
    { packaged: true, wish: 'win32', reported: 'linux' },
  ])('PELLIX_TEST_PLATFORM=$wish, packaged $packaged: $reported', async ({ packaged, wish, reported }) => {
    vi.stubEnv('PELLIX_TEST_PLATFORM', wish);
    onTestFinished(() => void vi.unstubAllEnvs());
    const { ask } = await startShell({ app: { packaged } });
    expect((await ask('startup')).platform).toBe(reported);
  });

  test.each([
    { platform: 'darwin', chrome: { buttonsAt: { x: 14, y: 14 } } },
    { platform: 'win32', chrome: { overlay: { color: '#f7f8fa', symbolColor: '#273448', height: 46 } } },
    { platform: 'linux', chrome: { frame: false } },
  ])('the title bar on $platform', async ({ platform, chrome }) => {
    const { desktop } = await startShell({ app: { platform } });
    expect(desktop.window.options.chrome).toEqual({ titleBar: 'hidden', ...chrome });
  });
});

test('a file on a silent drive is handed to the window, which tells of the drive', async () => {
  // The promise never settles, like a read from a drive that doesn't respond. The start has to
  // answer all the same, so the name and kind below can't come from this call. Only the first call
  // is replaced.
  vi.spyOn(FileStore.prototype, 'descriptor').mockReturnValueOnce(new Promise(() => {}));
  onTestFinished(() => void vi.restoreAllMocks());
  const { ask } = await startShell({ argv: [pdf('silent.pdf')] });
  expect((await ask('startup')).files).toMatchObject([{ name: 'silent.pdf', kind: 'pdf' }]);
});

describe('closing', () => {
  // Until the page has asked for its start, nobody there could answer a 'close-requested'. Waiting
  // for an answer would keep the window open for ever.
  test('a page that never asked for its start is not asked', async () => {
    const { desktop, heard } = await startShell();
    desktop.window.close();
    expect([await desktop.app.ended, heard()]).toEqual([0, []]);
  });

  test.each(['linux', 'darwin'])('on %s a quit waits until the interface has closed its tabs, in sight', async platform => {
    const { desktop, ask, heard } = await startShell({ app: { platform } });
    await ask('startup');
    await desktop.window.minimize();
    desktop.app.quit();
    await nextTurn();
    // One turn after the quit the interface has been asked, but the window is still there, and no
    // longer minimized, so that the user can see any question about unsaved work.
    expect([heard(), desktop.window.isClosed, desktop.window.state.minimized]).toEqual([[['close-requested']], false, false]);
    await ask('window-close-answer');
    expect(await desktop.app.ended).toBe(0);
  });

  test('on macOS the program outlives its window, even after a quit that the user thought better of', async () => {
    const { desktop, ask, heard } = await startShell({ app: { platform: 'darwin' }, argv: [pdf('a.pdf')] });
    const [file] = (await ask('startup')).files;
    desktop.app.quit();
    // Closing the window after the quit replaces the wish to quit: the answer then closes the
    // window alone, and the exit code stays undefined.
    desktop.window.close();
    await ask('window-close-answer');
    await nextTurn();
    expect([desktop.window.isClosed, desktop.seen.exitCode]).toEqual([true, undefined]);
    await expect(ask('app-info')).rejects.toThrow('Access denied.');

    const items = desktop.seen.menu.flatMap(menu => menu.submenu!);
    // Both commands are clicked while there is no window. They must share one new window, and wait
    // until its page has asked for its start.
    for (const label of ['Open…', 'Settings…']) items.find(item => item.label === label)!.click!();
    await pageLoaded(desktop, 2);
    await ask('startup');
    // Nothing has been sent yet at the moment of the answer; the two commands follow it, in the
    // order of the clicks.
    expect([desktop.seen.windows.length, heard()]).toEqual([2, []]);
    await expect.poll(heard).toEqual([
      ['menu-command', 'view.open'],
      ['menu-command', 'view.settings'],
    ]);
    // A handle ends with the window it was given to, so the second window can't read the first
    // one's file with it.
    await expect(ask('read-file', file!.handle)).rejects.toThrow('This file is no longer available. Open it again.');
  });

  test('the last words of the program are waited for', async () => {
    const { desktop, ask } = await startShell();
    let isDone = false;
    // `isDone` turns true only a turn later, so it would still be false if the program ended
    // without awaiting its 'will-quit' listeners. Spelling does its last work in such a listener.
    desktop.app.on('will-quit', async () => void (isDone = await nextTurn(true)));
    await ask('startup');
    await ask('window-close');
    expect([await desktop.app.ended, isDone]).toEqual([0, true]);
  });

  test('a file that arrives while the window is on its way out gets a new one', async () => {
    const { desktop, ask } = await startShell();
    await ask('startup');
    // The file comes at the very moment when the only window has gone, which on this platform
    // would otherwise end the program. The new window must prevent that.
    desktop.window.on('closed', () => desktop.lifetime.emit('second-instance', [pdf('late.pdf')]));
    const closing = ask('window-close-answer');
    await closing;
    await pageLoaded(desktop, 2);
    expect((await ask('startup')).files.map(file => file.name)).toEqual(['late.pdf']);
    expect(desktop.seen.exitCode).toBeUndefined();
  });

  test('a page that hangs is waited for or closed, as the user says; the question goes when it answers again', async () => {
    const { desktop, ask } = await startShell();
    const { window, dialogs } = desktop;
    await ask('startup');
    // The first answer comes a turn late, so the question is still open when the page responds
    // again. The second is there at once.
    dialogs.answers.message.push(() => nextTurn('Wait'), 'Close');
    window.emit('unresponsive');
    window.emit('unresponsive');
    window.emit('responsive');
    await nextTurn();
    // Two 'unresponsive' events led to a single question, and 'responsive' aborted its signal. The
    // late "Wait" leaves the window open.
    expect([window.isClosed, dialogs.shown.message.map(({ signal }) => signal?.aborted)]).toEqual([false, [true]]);
    window.emit('unresponsive');
    expect(await desktop.app.ended).toBe(0);
  });

  test('a crashed window is replaced, but not for ever', async () => {
    quietErrors();
    const { desktop } = await startShell();
    // Three crashes are made good, which gives windows 2, 3 and 4. The fourth crash opens no fifth
    // window but ends the program with 1.
    for (const count of [2, 3, 4]) {
      desktop.window.crash();
      await pageLoaded(desktop, count);
    }
    desktop.window.crash();
    expect([await desktop.app.ended, desktop.seen.windows.length]).toEqual([1, 4]);
  });
});
