// @vitest-environment happy-dom
import { fireEvent, screen, waitFor } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { engineAnswers } from '../../../../test/support/fakeEngineClient';
import { openTab, resetWindow } from '../../../../test/support/fakeWindow';
import { anyDialogOpen } from '../../kit/dialogs/Dialog';
import { queueOf } from '../../state/engine';
import { host } from '../../state/host';
import { activateTab } from '../../state/store';
import plugin from './index';

vi.mock('../../engine-client/createEngineClient', () => import('../../../../test/support/fakeEngineClient'));
host.activate(plugin);

test.each(['protect.findRedact', 'protect.apply', 'protect.sanitize'])(
  '%s opens no dialog over another document, whose hidden words would seem to be removed',
  async command => {
    resetWindow();
    const [asked, other] = [openTab('asked.pdf'), openTab('other.pdf')];
    activateTab(asked);
    let endChange!: () => void;
    void queueOf(asked).change(() => new Promise<void>(resolve => (endChange = resolve)));
    const opened = host.execute(command);
    activateTab(other);
    endChange();
    await opened;
    expect(anyDialogOpen()).toBe(false);
  },
);

test('a double click removes one redaction mark, and not the next too, which has moved up: its word would stay', async () => {
  resetWindow();
  activateTab(openTab('a.pdf'));
  let marks = ['Ada', 'Grace', 'Joan'].map(text => ({ id: text, pageId: 1, pageIndex: 0, text }));
  engineAnswers.mockImplementation((method, { ids }) => {
    if (method === 'redact.removeMarks') marks = marks.filter(({ id }) => !(ids as string[]).includes(id));
    return method === 'redact.marks' ? marks : undefined;
  });
  void host.execute('protect.apply');
  for (const detail of [1, 2]) {
    fireEvent.click((await screen.findAllByText('Remove'))[0]!, { detail });
    await waitFor(() => expect(screen.getByText('2 marks on 1 page')).toBeDefined());
  }
  expect(marks.map(({ text }) => text)).toEqual(['Grace', 'Joan']);
});
