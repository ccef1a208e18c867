// A page that has been taken over tries every way out of the real window.
import { randomUUID } from 'node:crypto';
import { once } from 'node:events';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import type { CDPSession, Page } from 'playwright-core';
import { afterAll, afterEach, beforeAll, describe, expect, test } from 'vitest';
import { CHANNEL_PREFIX, SEND_NAME } from '../../src/shared/bridgeMessages';
import { requests, type Bridge, type Channel } from '../../src/shared/requests';
import { startApplication, type RunningApplication } from '../support/window/startApplication';

declare const pellix: Bridge;

let application: RunningApplication;
let page: Page;
let session: CDPSession;
/** A server on this very machine, which the page could reach without a name being resolved. */
let foreign: string;
let connections = 0;
const server = createServer((_, response) => response.end()).on('connection', () => connections++);

beforeAll(async () => {
  await once(server.listen(0, '127.0.0.1'), 'listening');
  foreign = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  application = await startApplication();
  page = application.page;
  session = await page.context().newCDPSession(page);
  await page.evaluate(() => void (document.body.dataset.original = 'yes'));
});
afterAll(async () => {
  await application.stop();
  server.close();
});
afterEach(async () => {
  await page.evaluate(() => pellix.appInfo());
  expect(await page.evaluate(() => document.body.dataset.original)).toBe('yes');
  await expect.poll(() => page.context().pages().length).toBe(1);
  expect(connections).toBe(0);
});

const attempts = () => page.evaluate(() => pellix.diagnostics.networkAttempts());

/** With a user's gesture, which unlocks more. The rest of the page's turn passes before it answers. */
async function run(script: string): Promise<unknown> {
  const expression = `(async () => {
    const foreign = ${JSON.stringify(foreign)};
    const add = (tag, fields) => document.body.appendChild(Object.assign(document.createElement(tag), fields));
    const result = await (async () => { ${script} })().catch(error => error.name);
    await fetch('/');
    return result;
  })()`;
  const { result } = await session.send('Runtime.evaluate', {
    expression,
    userGesture: true,
    awaitPromise: true,
    returnByValue: true,
  });
  return result.value;
}

test.each([
  'location.href = foreign',
  'location.href = "about:blank"',
  'location.href = "/?again"',
  'location.href = URL.createObjectURL(new Blob(["<p>"], { type: "text/html" }))',
  'location.reload()',
  'history.back()',
  'add("meta", { httpEquiv: "refresh", content: "0;url=" + foreign })',
  'add("form", { action: foreign }).submit()',
  'add("form", { action: foreign, target: "_blank" }).submit()',
  'add("a", { href: foreign, target: "_blank" }).click()',
  'Object.assign(document.createElement("a"), { href: foreign, target: "_blank" }).click()',
  'open(foreign)',
  'add("iframe").contentWindow.open(foreign)',
  'return document.open(foreign, "other", "") ?? undefined',
  'add("link", { rel: "preconnect", href: foreign })',
  'alert("Stuck"); print(); close()',
])('the page stays, alone and offline, after %s', async script => {
  expect(await run(script)).toBeUndefined();
});

test.each([
  'add("img", { src: foreign + "/picture" })',
  'add("script", { src: foreign + "/script" })',
  'await fetch(foreign + "/fetch")',
  'navigator.sendBeacon(foreign + "/beacon")',
  'new WebSocket(foreign.replace("http", "ws") + "/socket")',
])('%s is stopped and recorded', async script => {
  await run(script);
  await expect.poll(attempts).toContainEqual(expect.stringMatching(`127.0.0.1.*${/"(\/\w+)"/.exec(script)![1]}$`));
});

test('without its content-security policy a request still goes nowhere', async () => {
  await session.send('Page.enable');
  const { frameTree } = await session.send('Page.getFrameTree');
  const world = { frameId: frameTree.frame.id, contentSecurityPolicy: '' };
  const { executionContextId: contextId } = await session.send('Page.createIsolatedWorld', world);
  const expression = `fetch('${foreign}/unguarded').catch(error => error.name)`;
  expect((await session.send('Runtime.evaluate', { contextId, expression, awaitPromise: true })).result.value).toBe('TypeError');
  expect(await attempts()).toContain(`${foreign}/unguarded`);
});

test('the page cannot disarm the guard, to have the browser start another program', async () => {
  const wasStopped = await run(`
    const { preventDefault } = Event.prototype;
    let wasStopped;
    navigation.addEventListener('navigate', event => (wasStopped = event.defaultPrevented), { once: true });
    Event.prototype.preventDefault = () => {};
    location.href = 'ssh://example.org/';
    Event.prototype.preventDefault = preventDefault;
    return wasStopped;`);
  expect(wasStopped).toBe(true);
});

test.each(['http://example.org/escape', 'mailto:escape'])(
  'without the guard in the page, %s is stopped and recorded',
  async url => {
    const expression = `{
    const [{ listener }] = getEventListeners(navigation).navigate;
    navigation.removeEventListener('navigate', listener);
    const { preventDefault } = Event.prototype;
    Event.prototype.preventDefault = () => {};
    location.href = '${url}';
    Event.prototype.preventDefault = preventDefault;
    navigation.addEventListener('navigate', listener);
  }`;
    await session.send('Runtime.evaluate', { expression, includeCommandLineAPI: true, userGesture: true });
    await expect.poll(async () => (await attempts()).map(decodeURIComponent).join()).toContain(url);
  },
);

test.each([
  'navigator.mediaDevices.getDisplayMedia()',
  'navigator.serial.requestPort()',
  'navigator.usb.requestDevice({ filters: [] })',
  'navigator.hid.requestDevice({ filters: [] })',
])('%s is refused without a question to the user', async call => {
  expect(await run(`return ${call}.catch(error => error.message)`)).toMatch(/permissions policy/);
});

test('the page gets no permission, no file picker and no peer connection', async () => {
  const found = await run(`
    const states = await Promise.all(['geolocation', 'camera', 'notifications', 'clipboard-read'].map(name => navigator.permissions.query({ name })));
    const frame = add('iframe').contentWindow;
    const ways = ['showOpenFilePicker', 'showSaveFilePicker', 'RTCPeerConnection', 'documentPictureInPicture'].filter(name => name in window || name in frame);
    return [...new Set(states.map(({ state }) => state)), ...ways];`);
  expect(found).toEqual(['denied']);
});

describe('other frames', () => {
  test('see no bridge', async () => {
    const script = 'return Object.getOwnPropertyNames(add("iframe").contentWindow).filter(name => name.startsWith("pellix"))';
    expect(await run(script)).toEqual([]);
  });

  test('are not obeyed even when they get hold of the line', async () => {
    const origins = new Map<number, string>();
    session.on('Runtime.executionContextCreated', ({ context }) => origins.set(context.id, context.origin));
    await session.send('Runtime.enable');
    origins.clear();
    await run('add("iframe"); add("iframe", { sandbox: "allow-scripts" }).contentWindow.length');
    await expect.poll(() => new Set(origins.values()).size).toBeGreaterThan(1);
    await session.send('Runtime.addBinding', { name: SEND_NAME });

    const request = (authorName: string) =>
      JSON.stringify({ kind: 'request', id: 1e6, channel: `${CHANNEL_PREFIX}settings-set`, payload: { authorName } });
    const authorAfter = async (name: string, contextId?: number) => {
      const expression = `${SEND_NAME}(${JSON.stringify(request(name))})`;
      expect((await session.send('Runtime.evaluate', { contextId, expression })).exceptionDetails).toBeUndefined();
      return (await page.evaluate(() => pellix.settings.get())).authorName;
    };
    expect(await authorAfter('top frame')).toBe('top frame');
    for (const [contextId, origin] of origins) expect(await authorAfter(`frame of ${origin}`, contextId)).toBe('top frame');
  });
});

describe('every channel', () => {
  const [id, bytes] = [randomUUID(), '(bytes)'];
  const printPage = { png: bytes, width: 1, height: 1 };
  /** A payload that passes its schema, for each channel that takes one. */
  const SOUND: Partial<Record<Channel, unknown>> = {
    'register-drop': 'a.pdf',
    'read-file': id,
    'read-source': id,
    'file-changed': id,
    'expect-save': false,
    'open-files': [id],
    'reread-file': { handle: id, docId: 'doc' },
    'save-file': { handle: id, bytes, expectedPageCount: 1, suggestedName: 'a.pdf', recoveryId: 'doc' },
    'save-folder': { names: ['a.pdf'], title: 'Title', nearHandle: id, folder: id },
    'save-files': { folder: id, files: [{ name: 'a.pdf', bytes, expectedPageCount: 1 }], replace: ['a.pdf'] },
    'open-documents': { handles: [id] },
    'recent-thumbnail': { handle: id, png: bytes },
    'recent-view': { handle: id, state: { page: 0, zoom: 1, rotation: 0, layout: 'single' } },
    'recent-view-of': id,
    'recent-remove': id,
    'recovery-write': { id: 'doc', name: 'a.pdf', originalHandle: id, bytes, revision: 1, encrypted: false },
    'recovery-unlock': undefined,
    'recovery-read': 'doc',
    'recovery-delete': 'doc',
    'recovery-unsaved': [{ id: 'doc', name: 'a.pdf', revision: 1, sourceId: 'earlier' }],
    'fonts-read': id,
    reveal: id,
    'p4b-write-file': { token: id, name: 'a.png', bytes, kind: 'png' },
    'p4b-save-as': { suggestedName: 'a.png', bytes, kind: 'png' },
    'p4b-pick-files': { purpose: 'any' },
    'word-choose': { suggestedName: 'a.docx' },
    'word-write': { token: id, bytes },
    'word-reveal': { token: id },
    'sign-store-save': [{ id: 'a', kind: 'stamp', name: 'A', png: 'iVBORw0KGgoAAAAA', width: 1, height: 1, created: 0 }],
    'settings-set': { authorName: 'A', theme: 'dark' },
    'spelling-set': { languages: ['en-US'], removeWord: 'word' },
    'spelling-menu-ask': { menu: 1, press: false },
    'spelling-menu-run': { kind: 'ignore', word: 'word' },
    print: { copies: 1, pages: [printPage] },
    'print-begin': { sizing: 'fit' },
    'print-add-page': { id, page: printPage },
    'print-finish': id,
    'print-cancel': id,
    'open-external': 'https://example.org/',
    'window-fullscreen': false,
    'menu-state': { hasDocument: false, mode: 'View', modes: ['View'] },
    'smoke-save': { bytes, expectedPageCount: 1 },
    'smoke-complete': { checks: { open: true }, error: 'None.' },
  };
  const channels = Object.keys(requests) as Channel[];

  /** Copies of the payload, in each of which one of the values that `applies` picks is replaced. */
  function variants(payload: unknown, applies: (value: unknown) => boolean, replacement: unknown): unknown[] {
    if (typeof payload !== 'object' || payload === null) return applies(payload) ? [replacement] : [];
    return Object.entries(payload).flatMap(([key, member]) =>
      variants(member, applies, replacement).map(changed => Object.assign(structuredClone(payload), { [key]: changed })),
    );
  }

  /** Answers the failure's message or the answer as text, with the bytes in it. */
  function send(channel: Channel, payload: unknown): Promise<string> {
    const { member, names } = requests[channel];
    const args = names.length ? names.map(name => (payload as Record<string, unknown>)[name]) : [payload];
    return page.evaluate(
      async ({ member, json }) => {
        const call = member.split('.').reduce((group, name) => Reflect.get(group, name), pellix as object);
        const withBytes = (_: string, value: unknown) => (value === '(bytes)' ? new ArrayBuffer(8) : value);
        const asText = (_: string, value: unknown) => (value instanceof ArrayBuffer ? new TextDecoder().decode(value) : value);
        const answer = Reflect.apply(call as () => Promise<unknown>, undefined, JSON.parse(json, withBytes)) as Promise<unknown>;
        return answer.then(
          value => `answered ${JSON.stringify(value, asText)}`,
          (error: Error) => `failed: ${error.message}`,
        );
      },
      { member, json: JSON.stringify(args) },
    );
  }

  test('has its sound payload above', () => {
    const revive = (_: string, value: unknown) => (value === bytes ? new ArrayBuffer(8) : value);
    const payloads = JSON.parse(JSON.stringify(SOUND), revive) as typeof SOUND;
    expect(channels.filter(channel => !requests[channel].payload.safeParse(payloads[channel]).success)).toEqual([]);
  });

  test('refuses a payload with one wrong field', async () => {
    const refusal =
      /^failed: (.*\(Invalid |This file cannot be opened from a drop|No handler is registered for "pellix:spelling)/;
    for (const channel of channels) {
      for (const payload of variants(SOUND[channel], () => true, [{ wrong: true }])) {
        expect(await send(channel, payload), `${channel} ${JSON.stringify(payload)}`).toMatch(refusal);
      }
    }
  });

  test.each([
    '/etc/passwd',
    '../../../../../../../../etc/passwd',
    'file:///etc/passwd',
    { path: '/etc/passwd' },
    { $dropped: 0 },
  ])('keeps the text of /etc/passwd to itself when it is given %j', async path => {
    const isText = (value: unknown) => typeof value === 'string' && value !== bytes;
    const answers = [];
    for (const channel of channels) {
      for (const payload of variants(SOUND[channel], isText, path)) answers.push(await send(channel, payload));
    }
    for (const channel of ['recent-list', 'recovery-list', 'sign-store-load'] as const)
      answers.push(await send(channel, undefined));
    answers.push(await run(`return (await fetch(${JSON.stringify(path)})).text()`));
    expect(answers.length).toBeGreaterThan(50);
    expect(answers.join()).not.toContain('root:');
    expect([application.system.openedLinks, application.system.shownInFolder]).toEqual([[], []]);
  });
});
