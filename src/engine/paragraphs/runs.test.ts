import { expect, test } from 'vitest';
import type { FontInfo } from '../fonts/types';
import { fontStyle } from './runs';

test.each([
  { names: ['CMR10', 'CMSS12', 'SFRM1000', 'SFSS1200', 'Simplon', 'Velvet'], bold: false, italic: false },
  { names: ['CMBX12', 'CMSSBX10', 'SFBX1000', 'SFSX1440', 'ArialVet', 'TahomaNegrita'], bold: true, italic: false },
  { names: ['CMTI10', 'CMSSI12', 'SFTI1000', 'SFSI1000'], bold: false, italic: true },
  { names: ['CMBXTI10', 'SFBI1000', 'SFSO1000', 'Arial_Vet_Cursief083'], bold: true, italic: true },
])('$names are bold: $bold, italic: $italic', ({ names, ...style }) => {
  const styles = names.map(baseName => fontStyle({ baseName, bold: false, italic: false } as FontInfo));
  expect(styles).toEqual(names.map(() => style));
});
