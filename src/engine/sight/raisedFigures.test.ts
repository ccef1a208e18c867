import { expect, test } from 'vitest';
import { textLineAt } from '../../../test/support/fixtures/textLineAt';
import { withRaisedFigures } from './raisedFigures';

/** What stands behind "^" up to the next blank or "|" is drawn small and so much higher, in the letters' size. */
function drawn(text: string, rise = 0.36, size = 7) {
  const line = textLineAt(text.replace(/[|^]/g, ''), 0, 50);
  let [at, small] = [0, false];
  for (const sign of text) {
    if (/[|^]/.test(sign)) small = sign === '^';
    else {
      small &&= sign !== ' ';
      const char = line.chars[at++]!;
      if (small) Object.assign(char, { size, origin: [char.origin[0], 50 - 10 * rise] });
    }
  }
  return line;
}

test.each([
  { why: 'a power of ten', text: '5 x 10^5 cells', raised: '5' },
  { why: 'one below zero, and those of units', text: '10^−13| erg s^-1 cm^2 s', raised: '−13-12' },
  { why: 'one below zero behind a longer unit', text: 'J mol^−1| K^−1| at 5 min^-1', raised: '−1−1-1' },
  { why: 'one that was raised by hand', text: 'in 10^9| N/m^2', rise: 0.65, size: 9, raised: '92' },
  { why: 'a root, which is another number without its whole power', text: 'q^2/3| and 10^1/2', raised: '2/31/2' },
  { why: 'the number of a note behind a figure', text: 'in 1986^3', raised: '3' },
  { why: 'but not those of notes behind words', text: 'Li^1|, tolerance^2| and this.^3', raised: '1' },
  { why: 'nor what is lowered', text: 'V^0| = 3', rise: -0.15, raised: '' },
])('$why', ({ text, rise, size, raised }) => {
  const { chars } = withRaisedFigures(drawn(text, rise, size));
  expect(chars.flatMap(({ c, isRaised }) => (isRaised ? c : [])).join('')).toBe(raised);
});
