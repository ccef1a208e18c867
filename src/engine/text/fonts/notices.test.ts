import { expect, test } from 'vitest';
import type { FontChoice } from './chooseFont';
import { noticesFor } from './notices';

test('a font is missed by letters, and not by the ends of lines', () => {
  const font = { family: 'Liberation Serif', instead: { of: 'ACaslonPro', lacking: false } } as unknown as FontChoice;
  expect(noticesFor([{ text: '\n', font }])).toEqual([]);
  expect(noticesFor([{ text: 'a', font }])).toEqual([
    'The font ACaslon Pro is not on this computer. This text now uses Liberation Serif.',
  ]);
});
