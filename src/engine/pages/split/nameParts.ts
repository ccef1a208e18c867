// Names the files of a split by a pattern.
import { batchNames, safeStem, withoutPdfEnding } from '../../../shared/fileNames';
import type { SplitOptions, SplitPart } from '../../../shared/operations/pages';
import type { Group } from './splitGroups';

type Naming = Pick<SplitOptions, 'mode' | 'baseName' | 'pattern'>;

/** No part takes the document's own name, or that of another part. */
export function nameParts(groups: Group[], { mode, baseName = '', pattern = '' }: Naming): SplitPart[] {
  const base = safeStem(withoutPdfEnding(baseName), 'Document');
  const template = pattern.trim() || (mode === 'bookmarks' ? '{bookmark}' : '{name} - part {n}');

  const parts = groups.map(({ pages, bookmark, ...estimate }, position) => {
    const [first, last] = [pages[0]! + 1, pages.at(-1)! + 1];
    const number = String(position + 1).padStart(String(groups.length).length, '0');
    const title = bookmark === '' ? `${base} - start` : (bookmark ?? base);
    const values = { name: base, n: number, bookmark: title, first, last };
    const wanted = template.replace(/\{(name|n|bookmark|first|last)\}/g, (_, token: keyof typeof values) =>
      String(values[token]),
    );
    const fallback = `${base} - part ${number}`;
    const name = safeStem(wanted, fallback);
    const isDocumentName = withoutPdfEnding(name).toLowerCase() === base.toLowerCase();
    return { name: isDocumentName ? fallback : name, first, last, pageCount: pages.length, ...estimate };
  });
  const names = batchNames(parts.map(part => part.name));
  return parts.map((part, position) => ({ ...part, name: names[position]! }));
}
