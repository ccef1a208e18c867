// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest';
import { engineAnswers } from '../../../../test/support/fakeEngineClient';
import { openTab, resetWindow } from '../../../../test/support/fakeWindow';
import { host } from '../../state/host';
import { activateTab, useApp } from '../../state/store';
import { request, useUI } from '../../state/ui';
import { setFieldValue } from './changes';
import { connectForms, formsFollower, useForms } from './formsStore';
import { settleTotals, tellOfTotals } from './totals';

vi.mock('../../engine-client/createEngineClient', () => import('../../../../test/support/fakeEngineClient'));

test('the question about totals comes only in front of the form that it is about, and takes no other question’s place', async () => {
  resetWindow();
  const docId = openTab('form.pdf');
  engineAnswers.mockImplementation(() => ({ widgets: [{ id: 1, pageId: 1, name: 'price' }], calculationInputs: ['price'] }));
  const disconnect = connectForms(host.ctx);
  await formsFollower.refresh(true);
  const confirm = vi.spyOn(host.ctx.ui, 'confirm').mockResolvedValue(false);
  const [price] = useForms.getState().widgets;

  const field = document.body.appendChild(document.createElement('input'));
  field.focus();
  const told = tellOfTotals(price!);
  openTab('letter.pdf');
  useForms.setState({ docId }); // it lags behind
  field.blur();
  await told;
  expect(confirm).not.toHaveBeenCalled();

  activateTab(docId);
  await formsFollower.refresh(true);
  void request('confirm', 'Clear every form field back to its default value?');
  const toldAfter = tellOfTotals(price!);
  await new Promise(resolve => setTimeout(resolve));
  expect(confirm).not.toHaveBeenCalled();
  useUI.getState().request!.resolve(null);
  await toldAfter;
  expect(confirm).toHaveBeenCalledOnce();
  disconnect();
});

test('who prints from within a field is asked about the totals first; they are worked out, and one too long is told', async () => {
  resetWindow();
  const docId = openTab('form.pdf');
  const answer = { widgets: [{ id: 1, pageId: 1, name: 'price' }], calculationInputs: ['price'], isCutOff: true };
  engineAnswers.mockImplementation(() => answer);
  const disconnect = connectForms(host.ctx);
  await formsFollower.refresh(true);
  const confirm = vi.spyOn(host.ctx.ui, 'confirm').mockResolvedValue(true);
  const toast = vi.spyOn(host.ctx.ui, 'toast');
  const call = vi.spyOn(host.ctx.engine, 'call');
  document.body.appendChild(document.createElement('input')).focus();

  void tellOfTotals(useForms.getState().widgets[0]!);
  expect(confirm).not.toHaveBeenCalled();
  await settleTotals(docId);
  expect(confirm).toHaveBeenCalledOnce();
  expect(call).toHaveBeenCalledWith('forms.calculate', { docId });
  expect(toast).toHaveBeenLastCalledWith('A total is too long for its field. Look at it on the page.');
  await settleTotals(docId);
  expect(confirm).toHaveBeenCalledOnce();
  disconnect();
});

test.each([true, false])('totals are worked out as the settings say: %s', async enableJavaScript => {
  resetWindow();
  openTab('form.pdf');
  useApp.setState(({ settings }) => ({ settings: { ...settings, enableJavaScript } }));
  engineAnswers.mockImplementation(() => ({ widgets: [{ id: 1, pageId: 1, name: 'price' }], calculationInputs: [] }));
  const disconnect = connectForms(host.ctx);
  await formsFollower.refresh(true);
  const call = vi.spyOn(host.ctx.engine, 'call');
  await setFieldValue(useForms.getState().widgets[0]!, { value: '1' });
  expect(call).toHaveBeenCalledWith('forms.setValue', expect.objectContaining({ calculate: enableJavaScript }));
  disconnect();
});
