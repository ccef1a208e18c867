// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest';
import { fakeTab } from '../../../../test/support/fakeEngineClient';
import { queueOf } from '../../state/engine';
import { host } from '../../state/host';
import { addTab } from '../../state/store';
import { ObjectsController } from './ObjectsController';

vi.mock('../../engine-client/createEngineClient', () => import('../../../../test/support/fakeEngineClient'));

test('while an action runs a second one is dropped, but a resize waits its turn, and saving waits for the resize', async () => {
  addTab(fakeTab('a'));
  const controller = new ObjectsController(host.ctx);
  const done: string[] = [];
  let finish = () => {};
  const slow = new Promise<void>(resolve => (finish = resolve));

  const choosing = controller.prepare(async () => 'file');
  expect([await controller.prepare(async () => 'another'), await choosing]).toEqual([undefined, 'file']);
  void controller.run(() => slow.then(() => done.push('first')));
  void controller.run(() => done.push('second'));
  void controller.runBehind('a', () => done.push('resize'));
  const saved = queueOf('a')
    .read(() => true)
    .then(() => done.push('save'));
  finish();
  await saved;
  expect([done, controller.busy]).toEqual([['first', 'resize', 'save'], false]);
});
