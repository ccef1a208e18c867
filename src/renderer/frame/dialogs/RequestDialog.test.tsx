// @vitest-environment happy-dom
import { render } from '@testing-library/react';
import { expect, test } from 'vitest';
import { UNEXPECTED } from '../../app/questions';
import { RequestDialog } from './RequestDialog';

test.each([
  { why: 'agrees to what was just asked for', initial: undefined, pressed: 'Continue' },
  { why: 'never agrees to a question that comes while someone is typing', initial: UNEXPECTED, pressed: 'Cancel' },
])('a blank or Enter $why', ({ initial, pressed }) => {
  const { unmount } = render(<RequestDialog request={{ kind: 'confirm', title: 'Delete them?', initial, resolve() {} }} />);
  expect(document.activeElement?.textContent).toBe(pressed);
  unmount();
});
