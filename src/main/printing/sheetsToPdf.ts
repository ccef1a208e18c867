// Writes the PDF that goes to the printer: one picture a page.
import type { Placement } from './placeOnSheet';
import type { Picture } from './readPng';

export interface Sheet {
  picture: Picture;
  placement: Placement;
}

type Part = string | Uint8Array;

/** The catalog and the page tree come first, then the page, the content and the picture of each sheet. */
const pageNumber = (index: number) => 3 + 3 * index;

/** Answers the file in parts, so that the pictures need not be copied. */
export function sheetsToPdf(sheets: Sheet[]): Uint8Array[] {
  const kids = sheets.map((_, index) => `${pageNumber(index)} 0 R`).join(' ');
  return fileOf([
    ['<</Type/Catalog/Pages 2 0 R>>'],
    [`<</Type/Pages/Kids[${kids}]/Count ${sheets.length}>>`],
    ...sheets.flatMap((sheet, index) => objectsOf(sheet, pageNumber(index))),
  ]);
}

function objectsOf({ picture, placement }: Sheet, number: number): Part[][] {
  const [sheetWidth, sheetHeight] = placement.sheet;
  const [width, height] = placement.picture;
  const matrix = numbers(width, 0, 0, height, (sheetWidth - width) / 2, (sheetHeight - height) / 2);
  const resources = `<</XObject<</Page ${number + 2} 0 R>>>>`;
  const image = `/Subtype/Image/Width ${picture.width}/Height ${picture.height}/BitsPerComponent 8`;
  return [
    [
      `<</Type/Page/Parent 2 0 R/MediaBox[${numbers(0, 0, sheetWidth, sheetHeight)}]/Resources${resources}/Contents ${number + 1} 0 R>>`,
    ],
    stream('', `${matrix} cm /Page Do`),
    stream(`${image}/ColorSpace/${picture.isGray ? 'DeviceGray' : 'DeviceRGB'}/Filter/FlateDecode`, picture.samples),
  ];
}

function numbers(...values: number[]): string {
  return values.map(value => value.toFixed(3)).join(' ');
}

function stream(entries: string, data: Part): Part[] {
  return [`<<${entries}/Length ${data.length}>>\nstream\n`, data, '\nendstream'];
}

function fileOf(objects: Part[][]): Uint8Array[] {
  const file: Uint8Array[] = [];
  let length = 0;
  const write = (...parts: Part[]) => {
    for (const part of parts) {
      file.push(typeof part === 'string' ? Buffer.from(part, 'latin1') : part);
      length += part.length;
    }
  };

  let table = `xref\n0 ${objects.length + 1}\n0000000000 65535 f \n`;
  write('%PDF-1.4\n%\xe2\xe3\xcf\xd3\n');
  objects.forEach((parts, index) => {
    table += `${String(length).padStart(10, '0')} 00000 n \n`;
    write(`${index + 1} 0 obj\n`, ...parts, '\nendobj\n');
  });
  write(`${table}trailer\n<</Size ${objects.length + 1}/Root 1 0 R>>\nstartxref\n${length}\n%%EOF\n`);
  return file;
}
