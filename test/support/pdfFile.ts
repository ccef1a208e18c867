// Writes small PDF files by hand, so that a test shows exactly what its file holds.

export function stream(data: string, entries = ''): string {
  return `<<${entries}/Length ${data.length}>>\nstream\n${data}\nendstream`;
}

/** A sound file of these objects, numbered from 1; the first is the catalog. Each character is one byte. */
export function pdfOfObjects(objects: string[], trailer = ''): Uint8Array<ArrayBuffer> {
  let text = '%PDF-1.7\n';
  let table = `xref\n0 ${objects.length + 1}\n0000000000 65535 f \n`;
  objects.forEach((body, index) => {
    table += `${String(text.length).padStart(10, '0')} 00000 n \n`;
    text += `${index + 1} 0 obj\n${body}\nendobj\n`;
  });
  text += `${table}trailer\n<</Size ${objects.length + 1}/Root 1 0 R${trailer}>>\nstartxref\n${text.length}\n%%EOF\n`;
  return new Uint8Array(Buffer.from(text, 'latin1'));
}

export interface PageSketch {
  /** Set in Helvetica near the top left corner. */
  text?: string;
  content?: string;
  size?: [width: number, height: number];
  /** More entries of the page, and of its resources. */
  entries?: string;
  resources?: string;
}

/** The object number of a page of `pdfOfPages`. The `objects` given to it are numbered from `pageObject(pages.length)`. */
export const pageObject = (index: number) => 4 + 2 * index;

export function pdfOfPages(
  pages: PageSketch[],
  { catalog = '', objects = [] as string[], trailer = '' } = {},
): Uint8Array<ArrayBuffer> {
  const kids = pages.map((_, index) => `${pageObject(index)} 0 R`).join(' ');
  const bodies = pages.flatMap(
    ({ text, content = '', size: [width, height] = [595, 842], entries = '', resources = '' }, index) => [
      `<</Type/Page/Parent 2 0 R/MediaBox[0 0 ${width} ${height}]/Resources<</Font<</F1 3 0 R>>${resources}>>/Contents ${pageObject(index) + 1} 0 R${entries}>>`,
      stream((text ? `BT /F1 18 Tf 40 ${height - 60} Td (${text.replace(/[\\()]/g, '\\$&')}) Tj ET\n` : '') + content),
    ],
  );
  return pdfOfObjects(
    [
      `<</Type/Catalog/Pages 2 0 R${catalog}>>`,
      `<</Type/Pages/Kids[${kids}]/Count ${pages.length}>>`,
      '<</Type/Font/Subtype/Type1/BaseFont/Helvetica/Encoding/WinAnsiEncoding>>',
      ...bodies,
      ...objects,
    ],
    trailer,
  );
}

/** Pages that read "Page 1", "Page 2" and so on. */
export function numberedPages(count: number): Uint8Array<ArrayBuffer> {
  return pdfOfPages(Array.from({ length: count }, (_, index) => ({ text: `Page ${index + 1}` })));
}

/** Pages full of text, 52 lines each. Every page gets an object of its own for each of the `annotations`. */
export function book(pageCount: number, annotations: string[] = []): Uint8Array<ArrayBuffer> {
  const line = (page: number, row: number) =>
    `(Line ${row} of page ${page}: the quick brown fox jumps over the lazy dog, and then it does so again.) '`;
  const content = (page: number) =>
    `BT /F1 11 Tf 14 TL 56 800 Td ${Array.from({ length: 52 }, (_, row) => line(page, row)).join('\n')} ET`;
  const references = (page: number) =>
    annotations.map((_, index) => `${pageObject(pageCount) + page * annotations.length + index} 0 R`);
  const pages = Array.from({ length: pageCount }, (_, page) => ({
    content: content(page + 1),
    entries: annotations.length ? `/Annots[${references(page).join(' ')}]` : '',
  }));
  return pdfOfPages(pages, { objects: pages.flatMap(() => annotations) });
}
