// @vitest-environment happy-dom
import { cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, expect, test } from 'vitest';
import { Dialog } from './Dialog';

afterEach(cleanup);

function Asking({ question }: { question?: string }) {
  return (
    <>
      <button>Open</button>
      {question && (
        <Dialog key={question} title={question} onClose={() => {}}>
          <input aria-label="Answer" autoFocus />
          <input aria-label="This file" type="radio" name="scope" />
          <input aria-label="All files" type="radio" name="scope" />
        </Dialog>
      )}
    </>
  );
}

test('after one dialog has replaced another, the focus still returns to where it began', () => {
  const { rerender } = render(<Asking />);
  screen.getByText('Open').focus();
  for (const question of ['Password', 'Password again', undefined]) rerender(<Asking question={question} />);
  expect(document.activeElement).toBe(screen.getByText('Open'));
});

test('Tab does not leave through a group of radio buttons at the end', () => {
  render(<Asking question="Which" />);
  fireEvent.keyDown(screen.getByLabelText('This file'), { key: 'Tab' });
  expect(document.activeElement).toBe(screen.getByLabelText('Close dialog'));
});
