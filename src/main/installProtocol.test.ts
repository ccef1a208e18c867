import { mkdirSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { temporaryFolder } from '../../test/support/temporaryFolder';
import { FakeDesktop } from '../desktop/fake/FakeDesktop';
import { CSP, installProtocol } from './installProtocol';

test.each([
  { url: 'app://renderer/', status: 200, text: 'index.html', type: 'text/html; charset=utf-8' },
  { url: 'app://renderer/a%20b.WASM?digest', status: 200, text: 'a b.WASM', type: 'application/wasm' },
  { url: 'app://renderer/notes', status: 200, text: 'notes', type: 'application/octet-stream' },
  { url: 'app://renderer/missing.js', status: 404, text: 'Not found' },
  { url: 'app://renderer/../secret', status: 404, text: 'Not found' },
  { url: 'app://renderer//etc/passwd', status: 404, text: 'Not found' },
  { url: 'app://renderer/..%2Fsecret', status: 403, text: 'Forbidden' },
  { url: 'app://renderer/notes%00.js', status: 403, text: 'Forbidden' },
  { url: 'app://renderer/%E0%A4%A', status: 400, text: 'Bad path' },
  { url: 'app://other/notes', status: 404, text: 'Not found' },
])('$url: $status', async ({ url, status, text, type }) => {
  const root = join(temporaryFolder(), 'renderer');
  mkdirSync(root);
  for (const name of ['index.html', 'a b.WASM', 'notes', '../secret']) writeFileSync(join(root, name), name);
  const desktop = new FakeDesktop(root);
  installProtocol(desktop.scheme, root);

  const headers = { 'Content-Type': type, 'Content-Security-Policy': CSP, 'X-Content-Type-Options': 'nosniff' };
  expect(await desktop.fetch(url)).toEqual({
    status,
    body: Buffer.from(text),
    headers: type && expect.objectContaining(headers),
  });
});

test('an open window gets its own code also after an update', async () => {
  const root = temporaryFolder();
  const desktop = new FakeDesktop(root);
  const keepCode = installProtocol(desktop.scheme, root);
  for (const name of ['Dialog-1.js', 'worker.js']) writeFileSync(join(root, name), 'old');
  await keepCode();
  rmSync(join(root, 'Dialog-1.js'));
  writeFileSync(join(root, 'worker.js'), 'new');
  for (const name of ['Dialog-1.js', 'worker.js']) {
    expect(await desktop.fetch(`app://renderer/${name}`)).toMatchObject({ status: 200, body: Buffer.from('old') });
  }
});
