/*
 * Checks which file name safeFileName makes of names that are empty, refused, misleading or too
 * long.
 */
import { expect, test } from 'vitest';
import { safeFileName } from './exportNames';

// The limit is 200 bytes, not characters: 65 signs of 3 bytes and ".png" make 199, and one more
// sign would make 202. An ending of over 20 bytes is cut like the rest of the name.
test.each([
  { requested: 'con.pdf', name: 'con_.pdf' },
  { requested: 'a:*\u0007\t b.png', name: 'a b.png' },
  { requested: 'a/b\\c.pdf', name: 'c.pdf' },
  { requested: '', name: 'Export' },
  { requested: 'Bill\u202efdp.desktop', name: 'Billfdp.desktop' },
  { requested: '..', name: 'Export' },
  { requested: '.bashrc', name: 'Export.bashrc' },
  { requested: ' notes. . ', name: 'notes' },
  { requested: `${'a'.repeat(296)}.png`, name: `${'a'.repeat(196)}.png` },
  { requested: `${'語'.repeat(100)}.png`, name: `${'語'.repeat(65)}.png` },
  { requested: `v1.${'x'.repeat(240)}`, name: `v1.${'x'.repeat(197)}` },
  { requested: `${'a'.repeat(199)}.${'x'.repeat(40)}`, name: 'a'.repeat(199) },
])('safeFileName, case %#', ({ requested, name }) => {
  expect(safeFileName(requested)).toBe(name);
});
