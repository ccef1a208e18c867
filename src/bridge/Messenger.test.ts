import { expect, test } from 'vitest';
import { Messenger } from './Messenger';

test('events that come before anybody listens are kept for the first listener, and no longer', async () => {
  const messenger = new Messenger(() => {});
  const heard: unknown[] = [];
  messenger.emit('open-files', ['a.pdf']);
  messenger.emit('menu-command', ['print']);
  messenger.emit('open-files', ['b.pdf']);
  const stop = messenger.listen('open-files', name => heard.push(name));
  await Promise.resolve();
  messenger.emit('open-files', ['c.pdf']);
  stop();
  messenger.emit('open-files', ['d.pdf']);
  messenger.listen('open-files', name => heard.push(name));
  await Promise.resolve();
  expect(heard).toEqual(['a.pdf', 'b.pdf', 'c.pdf']);
});
