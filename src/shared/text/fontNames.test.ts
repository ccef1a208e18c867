import { existsSync } from 'node:fs';
import { expect, test } from 'vitest';
import { bundledFonts, fallbackFamily, normaliseFontName, spokenFamily } from './fontNames';

// "Times New Roman" loses its last word as a style, and the alias for "timesnew" restores it.
// "Light" is no style word, so it stays in the family.
test.each([
  ['TimesNewRomanPS-BoldMT', 'Times New Roman', true, false, 'Liberation Serif'],
  ['Times New Roman', 'Times New Roman', false, false, 'Liberation Serif'],
  ['Times-Roman', 'Times', false, false, 'Liberation Serif'],
  ['Arial,BoldItalic', 'Arial', true, true, 'Liberation Sans'],
  ['CourierNewPS-ItalicMT', 'Courier New', false, true, 'Liberation Mono'],
  ['ABCDEF+Cambria-BoldItalic', 'Cambria', true, true, 'Caladea'],
  ['ABCDEF+Calibri-Light', 'Calibri-Light', false, false, 'Carlito'],
  ['MicrosoftSansSerif', 'MicrosoftSansSerif', false, false, 'Liberation Sans'],
  ['NimbusRomNo9L-Regu', 'NimbusRomNo9L', false, false, 'Liberation Serif'],
  ['NimbusRoman', 'Nimbus Roman', false, false, 'Liberation Serif'],
  ['GoudyOldStyleT-Italic', 'GoudyOldStyleT', false, true, 'Liberation Serif'],
  ['MonotypeCorsiva', 'MonotypeCorsiva', false, false, 'Liberation Serif'],
  ['MonotypeSorts', 'MonotypeSorts', false, false, 'Liberation Sans'],
  ['', 'Carlito', false, false, 'Carlito'],
])('"%s" is the family %s', (name, family, bold, italic, fallback) => {
  expect(normaliseFontName(name)).toEqual({ family, bold, italic });
  expect(fallbackFamily(family, 'a')).toBe(fallback);
});

// "CIDFont+F3" keeps its start, as only exactly six letters or digits before a plus are cut off.
test.each([
  ['ABCDEF+MyriadPro-Bold', 'Myriad Pro'],
  ['IBMPlexSans', 'IBM Plex Sans'],
  ['DejaVuSans-Bold', 'DejaVu Sans'],
  ['MicrosoftYaHei', 'Microsoft YaHei'],
  ['TT1', undefined],
  ['CIDFont+F3', undefined],
  ['FEF2F1D80A2', undefined],
])('%s is spoken as %s', (name, spoken) => {
  expect(spokenFamily(name)).toBe(spoken);
});

test('every font that comes with the app has its file', () => {
  // Five Latin families in four styles, two Arabic faces, one Devanagari and one of signs make 24.
  // The path is relative to the working directory.
  expect(bundledFonts.filter(({ address }) => existsSync(`resources/${address}`))).toHaveLength(24);
});
