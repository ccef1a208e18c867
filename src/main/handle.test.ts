import { readFile } from 'node:fs/promises';
import { expect, test, vi } from 'vitest';
import type { Requests } from '../desktop/types';
import { messageOf, REFUSED_CHOICES } from '../shared/errorCodes';
import { createHandle } from './handle';
import { START_PAGE } from './installProtocol';
import { plainFailure } from './plainFailure';

test('a lack of space and a refused name are told behind the sentence of the failure, and no other cause is', () => {
  const saying = (code: string) => messageOf(plainFailure(new Error('Not saved.', { cause: { cause: { code } } })));
  const quota = 'Unknown system error -122';
  expect(['ENOSPC', quota, 'EINVAL', 'EACCES'].map(saying)).toEqual([
    'Not saved. There is not enough space on the disk.',
    'Not saved. There is not enough space on the disk.',
    expect.stringMatching(/^Not saved\. The drive may not take this name\./),
    'Not saved.',
  ]);
});

test('a vanished file, one with an unreadable name and a refused payload are told in a sentence, and the reason in the log', async () => {
  const logged = vi.spyOn(console, 'error').mockImplementation(() => {});
  let answer!: Parameters<Requests['handle']>[1];
  const handle = createHandle({ handle: (_, handler) => (answer = handler) } as Requests, () => 1);
  handle('read-file', async () => (await readFile('/nowhere/a.pdf')).buffer);
  const ask = (payload: unknown) => answer(payload, { pageId: 1, url: START_PAGE, isTopFrame: true });

  await expect(ask(crypto.randomUUID())).rejects.toThrow(/^The file is no longer there\./);
  handle('read-file', async () => (await readFile('/nowhere/K\uFFFDndigung.pdf')).buffer);
  await expect(ask(crypto.randomUUID())).rejects.toThrow('in an old encoding. Rename it');
  expect(logged.mock.lastCall).toEqual([
    expect.stringMatching(/read-file: Its name.* < ENOENT: .*'\/nowhere\/K\uFFFDndigung.pdf'$/),
  ]);
  await expect(ask(7)).rejects.toThrow(`${REFUSED_CHOICES} (`);
});
