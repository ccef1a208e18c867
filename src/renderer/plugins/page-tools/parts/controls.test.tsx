// @vitest-environment happy-dom
import { cleanup, fireEvent, render, screen } from '@testing-library/react';
import { useState } from 'react';
import { afterEach, expect, test } from 'vitest';
import { PAPER } from '../../../../shared/paperSizes';
import { storedUnit, UnitSelect } from '../../../kit/lengths';
import { LengthInput } from './controls';

afterEach(cleanup);

/**
 * The button serves twice: its text shows the points held by the owner, and a click sets them from
 * outside to 36.
 */
function Width() {
  const [unit, setUnit] = useState(() => storedUnit());
  const [points, setPoints] = useState(PAPER.A4[0]);
  return (
    <>
      <UnitSelect unit={unit} onChange={setUnit} />
      <LengthInput label="Width" points={points} unit={unit} onChange={setPoints} />
      <button onClick={() => setPoints(36)}>{points}</button>
    </>
  );
}

test('a length keeps what was typed, until its unit changes or it is set from outside', () => {
  render(<Width />);
  const field = screen.getByLabelText<HTMLInputElement>('Width');
  // The text in the field beside the points behind it; the two may differ on purpose.
  const shownAndHeld = () => [field.value, screen.getByRole('button').textContent];
  const enter = (label: string, value: string) => fireEvent.change(screen.getByLabelText(label), { target: { value } });

  // 595.28 points are 210 mm, or 8.27 inches when rounded. The change of unit rewrites the text
  // but not the points, so no rounding creeps in.
  expect(shownAndHeld()).toEqual(['210', '595.28']);
  enter('Units', 'in');
  expect(shownAndHeld()).toEqual(['8.27', '595.28']);
  // An emptied field stays empty and the last length is kept.
  enter('Width', '');
  expect(shownAndHeld()).toEqual(['', '595.28']);
  // 5000 inches are far beyond the limit: the owner gets 2000 points while the field still shows
  // what was typed.
  enter('Width', '5000');
  expect(shownAndHeld()).toEqual(['5000', '2000']);
  // A value from outside does replace the text: 36 points are half an inch.
  fireEvent.click(screen.getByRole('button'));
  expect(shownAndHeld()).toEqual(['0.5', '36']);
  // Choosing a unit also stores it, so the next dialog starts with it.
  expect(storedUnit()).toBe('in');
});
