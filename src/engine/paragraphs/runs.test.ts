import { expect, test } from 'vitest';
import { readContent } from '../../../test/support/fixtures/contentFixture';
import { startMuPDFInNode } from '../../mupdf/node';
import type { FontInfo } from '../fonts/types';
import { fontStyle, letterSpacing, textRuns } from './runs';

test.each([
  { names: ['CMR10', 'CMSS12', 'SFRM1000', 'SFSS1200', 'Simplon', 'Velvet'], bold: false, italic: false },
  { names: ['CMBX12', 'CMSSBX10', 'SFBX1000', 'SFSX1440', 'ArialVet', 'TahomaNegrita'], bold: true, italic: false },
  { names: ['CMTI10', 'CMSSI12', 'SFTI1000', 'SFSI1000'], bold: false, italic: true },
  { names: ['CMBXTI10', 'SFBI1000', 'SFSO1000', 'Arial_Vet_Cursief083'], bold: true, italic: true },
])('$names are bold: $bold, italic: $italic', ({ names, ...style }) => {
  const styles = names.map(baseName => fontStyle({ baseName, bold: false, italic: false } as FontInfo));
  expect(styles).toEqual(names.map(() => style));
});

test.each([
  ['are drawn from the right, as Macs draw Hebrew', '-12 Tc 100 700 Td (abc) Tj'],
  ['stand closer in one place only, as in an Arabic word that Word stretches', '-2 Tc 100 700 Td [(a)-200(b)-200(c)-200(de)] TJ'],
])('letters that %s are not spaced', async (_, drawn) => {
  await startMuPDFInNode();
  const [run] = textRuns(readContent(`BT /F1 10 Tf ${drawn} ET`).model);
  expect(letterSpacing(run!)).toBe(0);
});
