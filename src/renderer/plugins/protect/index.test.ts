// @vitest-environment happy-dom
import { fireEvent, screen, waitFor } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { engineAnswers } from '../../../../test/support/fakeEngineClient';
import { openTab, resetWindow } from '../../../../test/support/fakeWindow';
import { anyDialogOpen } from '../../kit/dialogs/Dialog';
import { followPresses } from '../../kit/presses';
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
  followPresses();
  await screen.findAllByText('Remove');
  const later = performance.now() + 600; // a dialog that has just come ignores every second click
  vi.spyOn(performance, 'now').mockReturnValue(later);
  // The browser counts only what is at the same place.
  for (const { clientX, detail } of [
    { clientX: 0, detail: 1 },
    { clientX: 5, detail: 1 },
    { clientX: 5, detail: 2 },
  ]) {
    const [first] = await screen.findAllByText('Remove');
    fireEvent.pointerDown(first!, { clientX });
    fireEvent.click(first!, { clientX, detail });
    await waitFor(() => expect(screen.getByText('2 marks on 1 page')).toBeDefined());
  }
  expect(marks.map(({ text }) => text)).toEqual(['Grace', 'Joan']);
});
