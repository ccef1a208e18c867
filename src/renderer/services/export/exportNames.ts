// The names of exported files.

const LONGEST_BASE = 120;

export const USUAL_PATTERN = '{name}-{page}';

function cleaned(base: string): string {
  const plain = base
    .replace(/[\\/:*?"<>|\p{Cc}]+/gu, ' ')
    .replace(/\s+/g, ' ')
    .trim()
    .replace(/^\.+/, '');
  return [...(plain || 'Document')].slice(0, LONGEST_BASE).join('');
}

/** A file's name without its ending, and without what no file system takes. */
export function safeBaseName(name: string): string {
  return cleaned(name.replace(/\.[^.]*$/, ''));
}

export function exportFileName(
  pattern: string,
  documentName: string,
  pageIndex: number,
  pageCount: number,
  label: string | undefined,
  extension: string,
): string {
  const number = String(pageIndex + 1);
  const values: Record<string, string> = {
    '{name}': safeBaseName(documentName),
    '{page}': number.padStart(String(pageCount).length, '0'),
    '{label}': label || number,
  };
  return `${cleaned((pattern.trim() || USUAL_PATTERN).replace(/\{(name|page|label)\}/g, mark => values[mark]!))}.${extension}`;
}
