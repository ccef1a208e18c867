// @vitest-environment happy-dom
import { cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, expect, test, vi } from 'vitest';
import { PrintOptionsForm } from './PrintOptionsForm';

afterEach(cleanup);

test('a wrong range is told at its field, and every choice stays', () => {
  const onAnswer = vi.fn();
  render(<PrintOptionsForm pageCount={9} onAnswer={onAnswer} />);
  const enter = (field: HTMLElement, value: string) => fireEvent.change(field, { target: { value } });
  const print = () => fireEvent.submit(screen.getByText('Continue to print').closest('form')!);

  enter(screen.getByRole('spinbutton'), '3');
  enter(screen.getByLabelText('Print pages'), '4-12');
  print();
  expect(screen.getByRole('alert').textContent).toBe('Page range is outside this document.');
  expect(onAnswer).not.toHaveBeenCalled();

  enter(screen.getByLabelText('Print pages'), '4-9');
  expect(screen.queryByRole('alert')).toBeNull();
  print();
  expect(onAnswer).toHaveBeenCalledExactlyOnceWith({ range: '4-9', copies: 3, sizing: 'fit', grayscale: false });
});
