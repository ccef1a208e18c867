// @vitest-environment happy-dom
import { fireEvent, render, screen } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { engineAnswers } from '../../../../test/support/fakeEngineClient';
import { UNEXPECTED } from '../../app/questions';
import { RequestDialog } from './RequestDialog';

vi.mock('../../engine-client/createEngineClient', () => import('../../../../test/support/fakeEngineClient'));

test.each([
  { why: 'agrees to what was just asked for', initial: undefined, pressed: 'Continue' },
  { why: 'never agrees to a question that comes while someone is typing', initial: UNEXPECTED, pressed: 'Cancel' },
])('a blank or Enter $why', ({ initial, pressed }) => {
  const { unmount } = render(<RequestDialog request={{ kind: 'confirm', title: 'Delete them?', initial, resolve() {} }} />);
  expect(document.activeElement?.textContent).toBe(pressed);
  unmount();
});

test('who saves on closing is told before of redaction marks that were never applied', async () => {
  engineAnswers.mockImplementation((method: string) => (method === 'redact.marks' ? [{}, {}] : null));
  const request = { kind: 'close', title: 'Save changes to a.pdf?', initial: 'a', resolve() {} } as const;
  const { unmount } = render(<RequestDialog request={request} />);
  expect(await screen.findByText(/^2 redaction marks are not applied yet/)).toBeTruthy();
  unmount();
});

test('a double-click on an answer is none for the next document, which is asked about at the same place', () => {
  engineAnswers.mockReturnValue([]);
  const resolve = vi.fn();
  const request = { kind: 'close', title: 'Save changes to b.pdf?', initial: 'b', resolve } as const;
  render(<RequestDialog request={request} />);
  for (const detail of [2, 1]) fireEvent.click(screen.getByText("Don't save"), { detail });
  expect(resolve.mock.calls).toEqual([['discard']]);
});
