// A form of one page with every kind of field.
import { pdfOfPages, stream } from './pdfFile';

/** The object numbers of the widgets. */
export const FIELD = {
  name: 6,
  secret: 7,
  region: 8,
  colours: 9,
  small: 10,
  large: 11,
  amount: 12,
  total: 13,
  unseen: 14,
  box: 15,
};

const states = (on: string) => `/AP<</N<</${on} 18 0 R>>>>`;
const WIDGETS = [
  '/FT/Tx/T(name)/V(Old)/RV(<p>Old</p>)/MaxLen 11',
  '/FT/Tx/T(secret)/Ff 8192',
  '/FT/Ch/T(region)/Ff 131072/Opt[[(AB)(Alberta)][(YT)(Yukon)]]/V(AB)/DV(AB)/I[0]',
  '/FT/Ch/T(colours)/Ff 2097152/Opt[(a)(b)(c)]',
  `/Parent 16 0 R/FT/Btn/V/1/AS/1${states('1')}`,
  `/Parent 16 0 R/FT/Btn/AS/Off${states('20')}`,
  '/Parent 17 0 R/T(first)/V(0.125)',
  '/FT/Tx/T(total)/Ff 1/AA<</C<</S/JavaScript/JS(AFSimple_Calculate("SUM","size,amounts"))>>>>',
  '/FT/Tx/T(unseen)/V(Unseen)/F 32',
  '/FT/Btn/T(box)',
];

export function formPdf(): Uint8Array<ArrayBuffer> {
  const references = (ids: number[]) => ids.map(id => `${id} 0 R`).join(' ');
  const objects = [
    ...WIDGETS.map((entries, row) => `<</Type/Annot/Subtype/Widget/Rect[50 ${780 - 50 * row} 250 ${798 - 50 * row}]${entries}>>`),
    '<</FT/Btn/T(size)/Ff 49152/V/1/Kids[10 0 R 11 0 R]>>',
    '<</FT/Tx/T(amounts)/Kids[12 0 R]>>',
    stream('0 0 5 5 re f', '/Subtype/Form/BBox[0 0 10 10]'),
  ];
  const catalog = `/AcroForm<</DA(/Helv 10 Tf 0 g)/XFA[]/Fields[${references([6, 7, 8, 9, 16, 17, 13, 14, 15])}]>>`;
  return pdfOfPages([{ entries: `/Annots[${references(Object.values(FIELD))}]` }], { objects, catalog });
}
