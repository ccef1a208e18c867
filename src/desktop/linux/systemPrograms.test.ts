// Dialogs, printer and file manager, against shell scripts in the place of the system's programs.
import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { describe, expect, onTestFinished, test, vi } from 'vitest';
import { temporaryFolder } from '../../../test/support/temporaryFolder';
import type { PrintOrder } from '../types';
import { createDialogs } from './createDialogs';
import { createPrinter } from './createPrinter';
import { preferredLanguages } from './preferredLanguages';
import { prefersX11 } from './prefersX11';
import type * as programs from './runProgram';
import { system } from './system';
import { findBubblesInFront } from './windowList';
import { Zenity, type ZenityAnswer } from './Zenity';

/** In the place of the system's Python, which has a fixed path. */
const python = vi.hoisted(() => vi.fn());
vi.mock('./runProgram', async load => {
  const real = await load<typeof programs>();
  const runProgram: typeof real.runProgram = (program, ...rest) =>
    program === '/usr/bin/python3' ? python() : real.runProgram(program, ...rest);
  return { ...real, runProgram };
});

/** Only these programs are on the PATH. Answers a function that tells the arguments of a program's last call. */
function install(scripts: Record<string, string>): (program: string) => string[] {
  const folder = temporaryFolder();
  for (const [name, script] of Object.entries(scripts)) {
    writeFileSync(join(folder, name), `#!/bin/sh\nprintf '%s\\0' "$@" > "$0.arguments"\n${script}`, { mode: 0o755 });
  }
  vi.stubEnv('PATH', folder);
  onTestFinished(() => void vi.unstubAllEnvs());
  return program => readFileSync(join(folder, `${program}.arguments`), 'utf8').split('\0');
}

describe('dialogs', () => {
  const zenity = new Zenity(() => undefined);
  const dialogs = createDialogs(zenity, 'Pellix PDF');
  const question = { type: 'question' as const, message: 'A & B?', buttons: ['Replace', 'Keep both', 'Cancel'], cancelId: 2 };

  test.each([
    { defaultId: 0, zenity: 'exit 0', chosen: 'Replace' },
    { defaultId: 1, zenity: 'exit 0', chosen: 'Keep both' },
    { defaultId: 1, zenity: 'echo Replace; exit 1', chosen: 'Replace' },
    { defaultId: 2, zenity: 'echo Keep both; exit 1', chosen: 'Keep both' },
    { defaultId: 0, zenity: 'exit 1', chosen: 'Cancel' },
  ])('default $defaultId and "$zenity" mean $chosen', async ({ defaultId, zenity, chosen }) => {
    const argumentsOf = install({ zenity });
    expect(question.buttons[await dialogs.message({ ...question, defaultId })]).toBe(chosen);
    expect(argumentsOf('zenity')).toContain('--no-markup');
    expect(argumentsOf('zenity').includes('--default-cancel')).toBe(defaultId === 2);
  });

  test.each([
    { why: 'no zenity', scripts: {} as Record<string, string>, message: 'Install the package "zenity"' },
    { why: 'no display', scripts: { zenity: 'echo "cannot open display: " >&2; exit 1' }, message: 'could not be shown' },
    { why: 'a crash', scripts: { zenity: 'kill -SEGV $$' }, message: 'could not be shown' },
  ])('$why is not taken for the user cancelling', async ({ scripts, message }) => {
    install(scripts);
    await expect(dialogs.save({})).rejects.toThrow(message);
  });

  test.each([
    { why: 'GTK shows it', gtk: { code: 0, output: '/a\n//|///b\n' }, paths: ['/a\n', '/b'] },
    { why: 'it was cancelled', gtk: { code: 0, output: '' }, paths: [] },
    { why: "zenity shows it without GTK's Python part", gtk: { code: 1, output: '' }, paths: ['/zenity'] },
    { why: 'zenity shows it without Python', gtk: undefined, paths: ['/zenity'] },
  ])('over an X11 window, a file dialog answers $paths: $why', async ({ gtk, paths }) => {
    install({ xprop: `echo '0x2 _NET_WM_PID(CARDINAL) = 7'`, zenity: 'echo /zenity' });
    python.mockImplementationOnce(async () => gtk ?? Promise.reject(new Error('There is no Python.')));
    const overWindow = new Zenity(() => ({ processId: 7, setCovered: () => {} }));
    expect(await createDialogs(overWindow, '').open({ multiple: true })).toEqual(paths);
  });

  test('only the Save dialog is an X11 window also under Wayland', async () => {
    vi.stubEnv('GDK_BACKEND', '');
    install({ zenity: 'echo "/$GDK_BACKEND"' });
    expect([await dialogs.save({}), await dialogs.open({})]).toEqual(['/x11,*', ['/']]);
  });

  test('a question that is taken back, or whose window has gone, counts as cancelled', async () => {
    install({ zenity: 'exec /bin/sleep 100' });
    expect(await dialogs.message({ ...question, signal: AbortSignal.timeout(50) })).toBe(2);
    const paths = dialogs.open({});
    zenity.closeAll();
    expect(await paths).toEqual([]);
  });
});

describe('the printer', () => {
  const lpstat = 'if [ "$1" = -e ]; then echo Attic; echo Office; else echo "system default destination: Office"; fi';
  const A3: [number, number] = [1191, 842];
  const A4: [number, number] = [595, 842];
  const write = vi.fn((_pages: number[]): Uint8Array[] => []);
  const order: PrintOrder = {
    title: 'Job',
    pages: [A4],
    write,
    copies: 2,
    fitToPaper: false,
    signal: new AbortController().signal,
  };
  /** Without the desktop's own dialog. */
  const answering = (...answers: ZenityAnswer[]) =>
    createPrinter({ ask: async () => answers.shift()!, show: async () => ({ code: 1, output: '', complaints: 'No GTK.' }) });
  const choosing = (chosen: Record<string, string | undefined>) => {
    const output = JSON.stringify({ printer: 'Office', 'n-copies': '3', paper: 'A3', collate: 'false', ...chosen });
    return createPrinter({ ask: vi.fn(), show: async () => ({ code: 0, output, complaints: '' }) });
  };
  const ok = (text: string) => ({ accepted: true, text });
  const copiesButton = { accepted: false, text: 'Copies…' };

  test.each([
    { why: 'another than the default', answers: [ok('Attic')], sent: '-d Attic -n 2' },
    { why: 'a name that no printer has, then one that is there', answers: [ok('Atti'), ok('Office')], sent: '-d Office -n 2' },
    {
      why: 'other copies, at the third try',
      answers: [copiesButton, ok('1000'), ok('x'), ok('999'), ok('Office')],
      sent: '-d Office -n 999',
    },
  ])('$why: lp $sent', async ({ answers, sent }) => {
    const argumentsOf = install({ lpstat, lp: '' });
    expect(await answering(...answers).print(order)).toEqual({ text: `Sent to ${sent.split(' ')[1]}.`, isWaiting: false });
    expect(argumentsOf('lp').slice(0, 4).join(' ')).toBe(sent);
  });

  test.each([
    { why: 'Enter takes the default', script: lpstat, values: ['--entry-text=Office', 'Attic'] },
    {
      why: 'without a default, Enter takes the first',
      script: '[ "$1" = -d ] || printf "Attic\\nOffice\\n"',
      values: ['--entry-text=Attic', 'Office'],
    },
  ])('$why', async ({ script, values }) => {
    install({ lpstat: script });
    const ask = vi.fn(async (_options: string[]) => ({ accepted: false, text: '' }));
    await createPrinter({ ask, show: () => Promise.reject(new Error('There is no Python.')) }).print(order);
    expect(ask.mock.lastCall![0].slice(-2)).toEqual(values);
  });

  test.each(['Segmentation fault', 'null', '{}'])('where the dialog answers "%s", the printer is asked for', async output => {
    const argumentsOf = install({ lpstat, lp: '' });
    const show = async () => ({ code: 0, output, complaints: '' });
    await createPrinter({ ask: async () => ok('Attic'), show }).print(order);
    expect(argumentsOf('lp').slice(0, 4).join(' ')).toBe('-d Attic -n 2');
  });

  test.each([
    {
      why: 'a plan on both sides of A3',
      chosen: { 'cups-Duplex': 'DuplexNoTumble', 'cups-job-billing': 'Flat "7"' },
      options: ['collate=false', 'Duplex=DuplexNoTumble', 'job-billing="Flat \\"7\\""', 'media=A3', 'print-scaling=none'],
      pages: [0, 1, 2, 3, 4],
    },
    {
      why: 'some pages, from behind',
      chosen: { 'print-pages': 'ranges', 'page-ranges': '0-1,4', reverse: 'true' },
      options: ['collate=false', 'media=A3', 'outputorder=reverse', 'print-scaling=none'],
      pages: [0, 1, 4],
    },
    {
      why: 'every second side, with two pages on each',
      chosen: { 'page-set': 'even', 'number-up': '2', 'cups-number-up': '2' },
      options: ['collate=false', 'media=A3', 'number-up=2', 'print-scaling=none'],
      pages: [2, 3],
    },
  ])("chosen in the desktop's dialog: $why", async ({ chosen, options, pages }) => {
    const argumentsOf = install({ lpstat, lp: '' });
    await choosing(chosen).print({ ...order, title: 'Plan\n1', pages: Array(5).fill(A3) });
    const [head, ...sent] = argumentsOf('lp').join('|').split('|-o|');
    expect([head, sent.map(option => option.replace(/\|$/, '')).sort()]).toEqual(['-d|Office|-n|3|-t|Plan 1', options.sort()]);
    expect(write.mock.lastCall![0]).toEqual(pages);
  });

  test.each([
    { chosen: {}, jobs: ['Custom.595x842 0,1', 'Custom.842x1191 2', 'Custom.595x842 3'] },
    { chosen: { reverse: 'true' }, jobs: ['Custom.595x842 3', 'Custom.842x1191 2', 'Custom.595x842 0,1'] },
    { chosen: { 'print-pages': 'ranges', 'page-ranges': '0-1' }, jobs: ['A4 0,1'] },
    { chosen: { 'print-pages': 'ranges', 'page-ranges': '2' }, jobs: ['Custom.842x1191 2'] },
    {
      chosen: { 'print-pages': 'ranges', 'page-ranges': '0,2--1' },
      jobs: ['Custom.595x842 0', 'Custom.842x1191 2', 'Custom.595x842 3'],
    },
    {
      chosen: { collate: 'true', 'n-copies': '2', 'print-pages': 'ranges', 'page-ranges': '1-2' },
      jobs: ['Custom.595x842 1', 'Custom.842x1191 2', 'Custom.595x842 1', 'Custom.842x1191 2'],
    },
  ])('at their own size, pages come out on their own papers: $jobs', async ({ chosen, jobs }) => {
    const argumentsOf = install({ lpstat, lp: 'echo "$*" >> "$0.all.arguments"' });
    write.mockClear();
    const scanned: [number, number] = [590, 850];
    await choosing({ ...chosen, paper: 'A4' }).print({ ...order, pages: [A4, scanned, A3, A4] });
    const sent = argumentsOf('lp.all')[0]!;
    const papers = sent.match(/(?<=media=)\S+/g)!;
    expect(new Set(sent.match(/-t .*? -o/g)).size).toBe(jobs.length); // a printer that writes files names them so
    expect(papers.map((paper, index) => `${paper} ${write.mock.calls[index]![0].join()}`)).toEqual(jobs);
  });

  test.each([
    { state: 'disabled since Mon Dec 28 -\\n\\tPaper jam.', text: /^Office is stopped: Paper jam\. Your document waits there/ },
    { state: 'disabled since Mon Dec 28 -\\n\\tPaused', text: /^Office is stopped\. Your document waits there/ },
  ])('a stopped printer is told of: $state', async ({ state, text }) => {
    install({ lpstat: `if [ "$1" = -p ]; then printf 'printer %s ${state}\\n' "$2"; else ${lpstat}; fi`, lp: '' });
    expect(await choosing({}).print(order)).toEqual({ text: expect.stringMatching(text), isWaiting: true });
  });

  test('a print server that never answers is given up, also when it hangs only once the printer is chosen', async () => {
    install({ lpstat: `case "$*" in *-p*) exec /bin/sleep 100;; esac; ${lpstat}`, lp: 'exec /bin/sleep 100' });
    const { timeout } = AbortSignal;
    const limit = vi.spyOn(AbortSignal, 'timeout').mockImplementation(() => timeout.call(AbortSignal, 3000));
    onTestFinished(() => limit.mockRestore());
    await expect(answering(ok('Office')).print(order)).rejects.toThrow('The print server does not answer.');
  });

  test.each([
    { why: 'cancelling', printer: answering({ accepted: false, text: '' }) },
    {
      why: "cancelling the desktop's dialog",
      printer: createPrinter({ ask: vi.fn(), show: async () => ({ code: 0, output: '', complaints: '' }) }),
    },
    { why: 'closing the window', printer: createPrinter({ ask: vi.fn(), show: async () => undefined }) },
  ])('$why prints nothing', async ({ printer }) => {
    install({ lpstat });
    expect(await printer.print(order)).toBe(null);
  });

  test.each<{ scripts: Record<string, string>; message: string | RegExp }>([
    { scripts: {}, message: 'Install the package "cups-client"' },
    { scripts: { lpstat: '' }, message: 'No printer is set up.' },
    { scripts: { lpstat: '[ "$1" = -r ] && echo "scheduler is not running"' }, message: 'print service is not running' },
    {
      scripts: { lpstat: `if [ "$1" = -r ]; then echo "scheduler is not running"; else ${lpstat}; fi` },
      message: 'print service is not running',
    },
    { scripts: { lpstat, lp: 'echo "lp: Error - Not accepting jobs." >&2; exit 1' }, message: /^Not accepting jobs\.$/ },
  ])('fails with $message', async ({ scripts, message }) => {
    install(scripts);
    await expect(answering(ok('Office')).print({ ...order, write: () => [new Uint8Array(1e6)] })).rejects.toThrow(message);
  });
});

test.each([
  { why: 'the bubble has the keyboard', active: '0x0', bubbles: ['0x16'] },
  { why: 'the window manager still names the window from which it came', active: '0x2', bubbles: ['0x16'] },
  { why: 'another program has the keyboard, and keeps it', active: '0xe', bubbles: [] },
])("the browser's bubbles when $why", async ({ active, bubbles }) => {
  install({
    xprop: `case "$*" in
      *_NET_ACTIVE_WINDOW) echo '_NET_ACTIVE_WINDOW(WINDOW): window id # ${active}';;
      '-id 0x16 '*) echo '_NET_WM_PID(CARDINAL) = 70'; echo 'WM_WINDOW_ROLE(STRING) = "bubble"';;
      '-id 0x2 '*) echo '_NET_WM_PID(CARDINAL) = 70';;
      *) echo '_NET_WM_PID(CARDINAL) = 7';;
    esac`,
    xwininfo: `echo '     0x16 "Free up space": ()  320x188+-320+0  +-320+0'
      echo '     0x2 "a.pdf": ()  1x1+0+0  +0+0'; echo '     0x5 (has no name): ()  1x1+0+0  +0+0'`,
  });
  expect(await findBubblesInFront(70)).toEqual(bubbles);
});

test.each([
  { why: 'X11 windows scale themselves', scales: ['2.0'], layout: 2, isX11: true },
  { why: 'nothing is scaled', desktop: 'ubuntu:GNOME', scales: ['1.0', '1.0'], isX11: true },
  { why: 'it would be too large on one of two screens', scales: ['2.0', '1.0'], layout: 2, isX11: false },
  { why: 'it would blur on one of two screens', scales: ['1.0', '1.5'], isX11: false },
  { why: 'GNOME has it drawn large enough for both screens', scales: ['1.0', '1.5'], drawnAt: 2, isX11: true },
  { why: 'no X server answers', xprop: 'exit 1', isX11: false },
  { why: "the fault is GNOME's", desktop: 'KDE', isX11: false },
])('under Wayland, the window is an X11 one: $isX11, since $why', async options => {
  const { desktop = 'GNOME', scales = ['1.0'], layout = 1, drawnAt = 1, xprop = '', isX11 } = options;
  const screens = scales.map(scale => `(0, 0, ${scale}, uint32 0, true, [(a, b, c, d)], @a{sv} {})`);
  const state = `(uint32 1, [], [${screens.join(', ')}], {'layout-mode': <uint32 ${layout}>})`;
  install({ xprop, gdbus: `case "$*" in *GetCurrentState) echo "${state}";; *UiScalingFactor) echo '(<${drawnAt}>,)';; esac` });
  vi.stubEnv('WAYLAND_DISPLAY', 'wayland-0').stubEnv('XDG_CURRENT_DESKTOP', desktop);
  expect(await prefersX11()).toBe(isX11);
});

test('without a file manager that can select a file, its folder is opened', async () => {
  const argumentsOf = install({ gdbus: 'exit 1', 'xdg-open': '' });
  await system.showInFolder('/home/a/"], [".pdf');
  expect(argumentsOf('gdbus')).toContainEqual(expect.stringMatching(/^\["file:\/\/\/home\/a\/[^"]+"\]$/));
  expect(argumentsOf('xdg-open')[0]).toBe('/home/a');
});

test.each([
  { env: { LANGUAGE: 'de_AT:de', LANG: 'de_AT.UTF-8' }, languages: ['de-AT', 'de'] },
  { env: { LC_ALL: 'sr_RS@latin', LANG: 'en_US.UTF-8' }, languages: ['sr-RS'] },
  { env: { LANG: 'C.UTF-8' }, languages: [] },
])('the languages of $env', ({ env, languages }) => {
  expect(preferredLanguages(env)).toEqual(languages);
});
