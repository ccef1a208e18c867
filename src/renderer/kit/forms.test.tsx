// @vitest-environment happy-dom
import { cleanup, render, screen } from '@testing-library/react';
import { afterEach, expect, test } from 'vitest';
import { Progress } from './forms';

afterEach(cleanup);

test.each([
  { done: 3, total: 0, text: 'Exporting', filled: '0' },
  { done: 2, total: 3, text: 'Exporting 2 of 3', filled: '67' },
  { done: 5, total: 4, text: 'Exporting 5 of 4', filled: '100' },
])('progress at $done of $total', ({ done, total, text, filled }) => {
  render(<Progress label="Exporting" done={done} total={total} />);
  expect(screen.getByRole('status').textContent).toBe(text);
  expect(screen.getByRole('progressbar').getAttribute('aria-valuenow')).toBe(filled);
});
