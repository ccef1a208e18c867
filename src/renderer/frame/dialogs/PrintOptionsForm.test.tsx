// @vitest-environment happy-dom
import { cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { pagesWithIds } from '../../../../test/support/fakeEngineClient';
import { openTab, resetWindow } from '../../../../test/support/fakeWindow';
import { PrintOptionsForm } from './PrintOptionsForm';

vi.mock('../../engine-client/createEngineClient', () => import('../../../../test/support/fakeEngineClient'));
beforeEach(resetWindow);
afterEach(cleanup);

test('a wrong range is told at its field, and every choice stays', () => {
  const onAnswer = vi.fn();
  const pages = pagesWithIds(Array.from({ length: 600 }, (_, index) => index + 1));
  openTab('a.pdf', { pages, pageCount: pages.length });
  render(<PrintOptionsForm pageCount={600} onAnswer={onAnswer} />);
  const enter = (field: HTMLElement, value: string) => fireEvent.change(field, { target: { value } });
  const print = () => fireEvent.submit(screen.getByText('Continue to print').closest('form')!);

  enter(screen.getByRole('spinbutton'), '3');
  enter(screen.getByLabelText('Print pages'), '4-612');
  print();
  expect(screen.getByRole('alert').textContent).toBe('Page range is outside this document.');
  enter(screen.getByLabelText('Print pages'), '1-600');
  print();
  expect(screen.getByRole('alert').textContent).toBe('Print job is limited to 500 pages.');
  expect(onAnswer).not.toHaveBeenCalled();

  enter(screen.getByLabelText('Print pages'), '4-9');
  expect(screen.queryByRole('alert')).toBeNull();
  print();
  expect(onAnswer).toHaveBeenCalledExactlyOnceWith({ range: '4-9', copies: 3, sizing: 'fit', grayscale: false });
});

test.each([
  { printsAtOwnSize: true, sizing: 'actual' },
  { printsAtOwnSize: undefined, sizing: 'fit' },
])('labels and payment slips begin at their own size: $sizing', ({ printsAtOwnSize, sizing }) => {
  openTab('labels.pdf', { printsAtOwnSize });
  render(<PrintOptionsForm pageCount={1} onAnswer={vi.fn()} />);
  expect(screen.getByRole('combobox')).toHaveProperty('value', sizing);
});
