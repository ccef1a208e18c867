// Writes a small PDF file by hand.

/** A sound file of these objects, numbered from 1; the first is the catalog. Each character stands for one byte. */
export function pdfText(objects: string[], trailerEntries = ''): string {
  let body = '%PDF-1.7\n';
  let table = `xref\n0 ${objects.length + 1}\n0000000000 65535 f \n`;
  objects.forEach((object, index) => {
    table += `${String(body.length).padStart(10, '0')} 00000 n \n`;
    body += `${index + 1} 0 obj\n${object}\nendobj\n`;
  });
  const trailer = `<< /Size ${objects.length + 1} /Root 1 0 R${trailerEntries} >>`;
  return `${body}${table}trailer\n${trailer}\nstartxref\n${body.length}\n%%EOF\n`;
}
