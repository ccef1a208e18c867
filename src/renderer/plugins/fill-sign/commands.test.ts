// @vitest-environment happy-dom
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { engineAnswers } from '../../../../test/support/fakeEngineClient';
import { answerQuestion, openTab, resetWindow, shownToast } from '../../../../test/support/fakeWindow';
import { host } from '../../state/host';
import { connectForms } from '../../services/forms/formsStore';
import { commands } from './commands';

vi.mock('../../engine-client/createEngineClient', () => import('../../../../test/support/fakeEngineClient'));
beforeEach(resetWindow);

test.each([
  {
    command: 'fillsign.reset',
    question: 'Clear every form field back to its default value? You can undo this.',
    sent: 'forms.reset',
  },
  {
    command: 'fillsign.flattenForm',
    question:
      'Flatten the form? The filled values become part of the page and the fields can no longer be edited. You can undo this.',
    sent: 'forms.flatten',
  },
])('$command, chosen while the fields are still being listed, waits for them', async ({ command, question, sent }) => {
  let widgets: object[] = [];
  engineAnswers.mockImplementation(async () => ({ widgets }));
  openTab('letter.pdf');
  onTestFinished(connectForms(host.ctx));
  async function choose() {
    const { enabled, run } = commands(host.ctx).find(({ id }) => id === command)!;
    expect(enabled!()).toBe(true);
    await run();
  }
  await choose();
  expect(shownToast()).toBe('This document has no form fields.');

  widgets = [{ id: 1, pageId: 1, type: 'text', value: '' }];
  openTab('form.pdf');
  const chosen = choose();
  await answerQuestion(question, 'yes');
  await chosen;
  expect(engineAnswers.mock.calls.map(([method]) => method)).toContain(sent);
});

test('a document without fields has none to highlight, and the button says so', async () => {
  engineAnswers.mockImplementation(async () => ({ widgets: [] }));
  openTab('letter.pdf');
  onTestFinished(connectForms(host.ctx));
  const { enabled, whyDisabled } = commands(host.ctx).find(({ id }) => id === 'fillsign.highlight')!;
  await expect.poll(() => enabled?.()).toBe(false);
  expect(whyDisabled!()).toBe('This document has no form fields.');
});
