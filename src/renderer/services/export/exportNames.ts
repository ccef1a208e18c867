// The names of exported files.
import { MAX_FILE_NAME_BYTES, utf8Length, withoutRefused } from '../../../shared/fileNames';

const LONGEST_BASE = 120;
const LONGEST_EXTENSION = '.jpeg';

export const USUAL_PATTERN = '{name}-{page}';

const plain = (base: string) => withoutRefused(base, ' ').trim().replace(/^\.+/, '');

const cleaned = (base: string) => [...(plain(base) || 'Document')].slice(0, LONGEST_BASE).join('');

/** Shortens a document's name until `compose` makes a name of it that fits: page numbers stay whole. */
function fitted(documentName: string, compose: (name: string) => string): string {
  const letters = [...safeBaseName(documentName)];
  const composed = () => plain(compose(letters.join('').trimEnd()));
  const isTooLong = (base: string) =>
    [...base].length > LONGEST_BASE || utf8Length(base + LONGEST_EXTENSION) > MAX_FILE_NAME_BYTES;
  while (letters.length && isTooLong(composed())) letters.pop();
  return cleaned(composed());
}

/** A file's name without its ending, and without what no file system takes. */
export function safeBaseName(name: string): string {
  return cleaned(name.replace(/\.[^.]*$/, ''));
}

/** "Report (page 4).pdf" */
export const partFileName = (documentName: string, part: string) => `${fitted(documentName, name => `${name} (${part})`)}.pdf`;

interface ExportedPage {
  documentName: string;
  pageIndex: number;
  pageCount: number;
  label: string | undefined;
  extension: string;
}

export function exportFileName(pattern: string, { documentName, pageIndex, pageCount, label, extension }: ExportedPage): string {
  const number = String(pageIndex + 1);
  const values: Record<string, string> = {
    '{page}': number.padStart(String(pageCount).length, '0'),
    '{label}': label || number,
  };
  const base = fitted(documentName, name =>
    (pattern.trim() || USUAL_PATTERN).replace(/\{(name|page|label)\}/g, mark => values[mark] ?? name),
  );
  return `${base}.${extension}`;
}
