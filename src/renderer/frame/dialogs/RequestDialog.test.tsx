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

test.each([
  { kind: 'close', answer: "Don't save", given: 'discard' },
  { kind: 'confirm', answer: 'Continue', given: 'yes' },
  { kind: 'encryption', answer: 'Remove protection', given: 'remove' },
] as const)('a double-click on what lay there before is no "$answer"', ({ kind, answer, given }) => {
  engineAnswers.mockReturnValue([]);
  const resolve = vi.fn();
  const { unmount } = render(<RequestDialog request={{ kind, title: 'Really?', initial: 'a', resolve }} />);
  for (const detail of [2, 3, 1]) fireEvent.click(screen.getByText(answer), { detail });
  expect(resolve.mock.calls).toEqual([[given]]);
  // A Mac counts on for as long as somebody goes on clicking.
  const later = performance.now() + 600;
  const clock = vi.spyOn(performance, 'now').mockReturnValue(later);
  fireEvent.click(screen.getByText(answer), { detail: 4 });
  clock.mockRestore();
  expect(resolve).toHaveBeenCalledTimes(2);
  unmount();
});
