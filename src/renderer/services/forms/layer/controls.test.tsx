// @vitest-environment happy-dom
import { fireEvent, render, screen } from '@testing-library/react';
import { expect, test } from 'vitest';
import { resetWindow } from '../../../../../test/support/fakeWindow';
import { identity } from '../../../geometry';
import type { PageGeometry } from '../../../host/types';
import type { Widget } from '../formsStore';
import { TextField } from './controls';

test('text is typed as large as the page will show it, also where the size was measured while the field was empty', () => {
  resetWindow();
  const field = { rect: [0, 0, 160, 34], turn: 0, multiline: true, fontSize: 24, name: 'name', value: '' };
  const page = { width: 200, height: 200, pageToView: identity };
  render(<TextField widget={field as unknown as Widget} page={page as PageGeometry} scale={1} />);
  const control = screen.getByRole<HTMLTextAreaElement>('textbox');
  const sizes = ['Anna', 'Anna Schmidt, to be paid'].map(value => {
    fireEvent.change(control, { target: { value } });
    return parseFloat(control.style.fontSize);
  });
  expect(sizes).toEqual([24, 12]);
});
