// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest';
import { engineAnswers } from '../../../../test/support/fakeEngineClient';
import { openTab, resetWindow } from '../../../../test/support/fakeWindow';
import { host } from '../../state/host';
import { connectForms, formsFollower, showToggle, useForms } from './formsStore';

vi.mock('../../engine-client/createEngineClient', () => import('../../../../test/support/fakeEngineClient'));

test('a tick that is on its way stays, also when the fields are listed from before it', async () => {
  resetWindow();
  openTab('form.pdf');
  const widgets = [1, 2].map(id => ({ id, pageId: 1, type: 'radio', name: 'size', checked: id === 1 }));
  engineAnswers.mockImplementation(() => ({ widgets }));
  const disconnect = connectForms(host.ctx);
  const shown = async () => {
    await formsFollower.refresh(true);
    return useForms.getState().widgets.map(({ checked }) => checked);
  };
  expect(await shown()).toEqual([true, false]);
  const endShowing = showToggle(useForms.getState().widgets[1]!, true);
  expect(await shown()).toEqual([false, true]);
  endShowing();
  expect(await shown()).toEqual([true, false]);
  disconnect();
});
