// @vitest-environment happy-dom
import { cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react';
import { afterEach, expect, test, vi } from 'vitest';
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

test('Enter finishes from a check box outside a form, and the focus stays inside while its button is disabled', async () => {
  const finish = vi.fn();
  const working = (busy: boolean) => (
    <Dialog title="Work" onClose={() => {}}>
      <input aria-label="Thorough" type="checkbox" />
      <footer>
        <button className="primary" disabled={busy} onClick={finish}>
          Start
        </button>
      </footer>
    </Dialog>
  );
  const { rerender } = render(working(false));
  fireEvent.keyDown(screen.getByLabelText('Thorough'), { key: 'Enter' });
  expect(finish).toHaveBeenCalledOnce();

  screen.getByText('Start').focus();
  rerender(working(true));
  await waitFor(() => expect(document.activeElement).toBe(screen.getByRole('dialog')));
  rerender(working(false));
  await waitFor(() => expect(document.activeElement).toBe(screen.getByText('Start')));
});
