// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest';
import { host } from '../../state/host';
import { settleEdits } from '../../state/pendingEdits';
import { ObjectsController } from './ObjectsController';

vi.mock('../../engine-client/createEngineClient', () => import('../../../../test/support/fakeEngineClient'));

test('while an action runs a second one is dropped, but a nudge waits its turn, and saving waits for the nudge', async () => {
  const controller = new ObjectsController(host.ctx);
  const done: string[] = [];
  let finish = () => {};
  const slow = new Promise<void>(resolve => (finish = resolve));

  const choosing = controller.prepare(async () => 'file');
  expect([await controller.prepare(async () => 'another'), await choosing]).toEqual([undefined, 'file']);
  void controller.run(() => slow.then(() => done.push('first')));
  void controller.run(() => done.push('second'));
  void controller.runInTurn('a', () => done.push('nudge'));
  const saved = settleEdits('a').then(() => done.push('save'));
  finish();
  await saved;
  expect([done, controller.busy]).toEqual([['first', 'nudge', 'save'], false]);
});
