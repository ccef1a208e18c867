// The names of the files that extracted pages go into. The dialog shows them before the engine makes them.
import { withoutPdfEnding } from '../fileNames';

/** With `each`, one name for each of the 0-based `indexes`. */
export function extractedFileNames(baseName: string | undefined, indexes: number[], each: boolean): string[] {
  const base = withoutPdfEnding(baseName || 'Pages');
  return each ? indexes.map(index => `${base} - page ${index + 1}.pdf`) : [`${base} - pages.pdf`];
}
