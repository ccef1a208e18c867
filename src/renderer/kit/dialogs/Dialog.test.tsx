// @vitest-environment happy-dom
import { cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react';
import type { ReactNode } from 'react';
import { afterEach, expect, test, vi } from 'vitest';
import { Progress } from '../forms';
import { SegmentedControl } from '../groups';
import { Dialog } from './Dialog';
import { DialogForm } from './DialogForm';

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

test('what asks for the focus behind a dialog gets it when the dialog has closed, and none of the keys before', () => {
  const { rerender } = render(<Asking question="Password" />);
  screen.getByText('Open').focus();
  expect(document.activeElement).toBe(screen.getByLabelText('Answer'));
  rerender(<Asking />);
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

test('a click beside closes a dialog only while nothing was changed in it and no work is under way', () => {
  const close = vi.fn();
  const show = (content: ReactNode) => {
    cleanup();
    close.mockClear();
    render(
      <Dialog title="Work" onClose={close}>
        <div className="body">{content}</div>
      </Dialog>,
    );
  };
  const closesBeside = () => {
    fireEvent.mouseDown(document.querySelector('.backdrop')!);
    return close.mock.calls.length > 0;
  };

  show(<p>Read this.</p>);
  fireEvent.click(screen.getByText('Read this.'));
  expect(closesBeside()).toBe(true);
  show(<input aria-label="Header" />);
  fireEvent.input(screen.getByLabelText('Header'), { target: { value: 'Contract' } });
  expect(closesBeside()).toBe(false);
  show(<canvas aria-label="Signature" />);
  fireEvent.pointerDown(screen.getByLabelText('Signature'));
  expect(closesBeside()).toBe(false);
  show(<Progress label="Page" done={1} total={2} />);
  expect(closesBeside()).toBe(false);
});

test('the focus begins on the chosen one of a group, where Enter finishes, or in the first field to fill in', () => {
  const [finish, choose] = [vi.fn(), vi.fn()];
  const Settings = ({ children }: { children?: ReactNode }) => (
    <Dialog title="Reduce" onClose={() => {}}>
      <DialogForm action="Start" onAction={finish} onClose={() => {}}>
        <SegmentedControl label="Preset" options={['Good', 'Balanced']} value="Balanced" onChange={choose} />
        <input aria-label="Resolution" defaultValue="150" />
        {children}
      </DialogForm>
    </Dialog>
  );
  const pressEnter = (on: Element) => fireEvent.keyDown(on, { key: 'Enter' });

  render(<Settings />);
  expect(document.activeElement).toBe(screen.getByLabelText('Balanced'));
  // Prevented, or the browser would also press the button that has the focus.
  expect(pressEnter(document.activeElement!)).toBe(false);
  expect(finish).toHaveBeenCalledOnce();
  expect(pressEnter(screen.getByLabelText('Good'))).toBe(true);
  expect(finish).toHaveBeenCalledOnce();

  cleanup();
  render(
    <Settings>
      <input aria-label="Name" />
    </Settings>,
  );
  expect(document.activeElement).toBe(screen.getByLabelText('Name'));
});
