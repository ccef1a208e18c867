import { expect, test } from 'vitest';
import { registerSystemFonts } from './catalogue';
import type { FontChoice } from './chooseFont';
import { noticesFor } from './notices';

test('a font, or its style, is missed by letters, and not by the ends of lines', () => {
  const font = { family: 'Liberation Serif', instead: { of: 'ACaslonPro', lacking: false } } as unknown as FontChoice;
  expect(noticesFor([{ text: '\n', font }])).toEqual([]);
  expect(noticesFor([{ text: 'a', font }])).toEqual([
    'The font ACaslon Pro is not on this computer. This text now uses Liberation Serif.',
  ]);
  registerSystemFonts([{ family: 'A Caslon Pro', style: 'Regular', bytes: Uint8Array.of(0, 1, 0, 0) }]);
  expect(noticesFor([{ text: 'a', font }])).toEqual([
    'The font ACaslon Pro is not on this computer in this style. This text now uses Liberation Serif.',
  ]);
});
