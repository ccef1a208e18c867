// npm run picture: takes the README's picture anew, with documents that are made up here.
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { programFolder } from '../../src/main/programFolder';
import { numberedPages, pdfOfPages } from '../support/pdfFile';
import { pictureOfWindow } from './pictureOfWindow';

const PETROL = '0.04 0.4 0.47 rg';
const FONTS =
  '/Font<</Text<</Type/Font/Subtype/Type1/BaseFont/Times-Roman>>/Bold<</Type/Font/Subtype/Type1/BaseFont/Helvetica-Bold>>>>';
const CLAUSES = [
  [
    'The studio',
    'The owner lets the north studio on the second floor of the Old Mill to the tenant, with its store room',
    'and the shared use of the yard. It is let as a workshop for binding and restoring books, and may be',
    'put to another use only when both parties have agreed to that in writing.',
  ],
  [
    'Term and rent',
    'The lease begins on the first of March and runs for three years. Rent is paid monthly in advance and',
    'includes water, heating and the cleaning of the stairs. Either party may end the lease at the close of',
    'a quarter by giving three months of notice.',
  ],
  [
    'Care and repairs',
    'The tenant keeps the rooms in good order and reports any damage without delay. The owner maintains',
    'the roof, the windows and the goods lift, and gives two days of notice before entering the studio,',
    'except where the building is in danger.',
  ],
  [
    'Keys and access',
    'The tenant receives three keys and may come and go at any hour. Deliveries use the gate by the river',
    'between seven in the morning and six in the evening. A lost key is reported at once, and the lock is',
    'then changed at the cost of whoever lost it.',
  ],
];

const text = (font: string, size: number, y: number, words: string) => `BT /${font} ${size} Tf 64 ${y} Td (${words}) Tj ET`;

function leasePage(title: string) {
  const clauses = CLAUSES.flatMap(([heading, ...lines], index) => {
    const top = 680 - 96 * index;
    return [
      PETROL,
      text('Bold', 12, top, `${index + 1}.  ${heading}`),
      '0.1 g',
      ...lines.map((line, row) => text('Text', 11, top - 22 - 16 * row, line)),
    ];
  });
  const head = [
    PETROL,
    '64 770 48 4 re f',
    '0.1 g',
    text('Bold', 26, 734, title),
    '0.4 g',
    text('Text', 12, 714, 'The Old Mill, north studio'),
  ];
  return { content: [...head, ...clauses].join('\n'), resources: FONTS };
}

const folder = mkdtempSync(join(tmpdir(), 'pellix-picture-'));
const documents = {
  'Floor plan.pdf': numberedPages(1),
  'Inventory.pdf': numberedPages(1),
  'Studio lease.pdf': pdfOfPages(['Lease agreement', 'House rules', 'Schedule of works', 'Handover record'].map(leasePage)),
};
try {
  for (const [name, bytes] of Object.entries(documents)) writeFileSync(join(folder, name), bytes);
  const files = Object.keys(documents).map(name => join(folder, name));
  const picture = await pictureOfWindow({ files, width: 1280, height: 800, settings: { defaultZoom: 'actual' } });
  writeFileSync(join(programFolder, 'docs/window.png'), picture);
} finally {
  rmSync(folder, { recursive: true, force: true });
}
