// Writes a file with well-linked bookmarks.
import { pageObject, pdfOfPages } from './pdfFile';

export interface BookmarkSketch {
  title: string;
  /** The index of the page that it leads to. */
  page?: number;
  closed?: boolean;
  entries?: string;
  children?: BookmarkSketch[];
}

const shown = (list: BookmarkSketch[]): number =>
  list.reduce((sum, { closed, children = [] }) => sum + 1 + (closed ? 0 : shown(children)), 0);

/** Its pages read "Page 1", "Page 2" and so on. */
export function bookmarkedPdf(bookmarks: BookmarkSketch[], { pageCount = 3, catalog = '', objects = [] as string[] } = {}) {
  const all = [...objects];
  const numberAt = (index: number) => pageObject(pageCount) + index;
  const link = (key: string, index: number | undefined) => (index === undefined ? '' : `/${key} ${numberAt(index)} 0 R`);

  /** Writes the children of the object at `parent`, and answers that object's entries about them. */
  function writeChildren(list: BookmarkSketch[], parent: number, isClosed = false): string {
    const places = list.map(() => all.push('') - 1);
    list.forEach(({ title, page, closed, entries = '', children = [] }, at) => {
      const target = page === undefined ? '' : `/Dest[${pageObject(page)} 0 R/Fit]`;
      const links = link('Parent', parent) + link('Prev', places[at - 1]) + link('Next', places[at + 1]);
      all[places[at]!] = `<</Title(${title})${target}${links}${writeChildren(children, places[at]!, closed)}${entries}>>`;
    });
    return list.length
      ? `${link('First', places[0])}${link('Last', places.at(-1))}/Count ${isClosed ? '-' : ''}${shown(list)}`
      : '';
  }

  const root = all.push('') - 1;
  all[root] = `<</Type/Outlines${writeChildren(bookmarks, root)}>>`;
  const pages = Array.from({ length: pageCount }, (_, index) => ({ text: `Page ${index + 1}` }));
  return pdfOfPages(pages, { catalog: link('Outlines', root) + catalog, objects: all });
}

/** "Bookmark 1", "Bookmark 2" and so on, spread over the pages. */
export function numberedBookmarks(count: number, pageCount = 3): BookmarkSketch[] {
  return Array.from({ length: count }, (_, index) => ({
    title: `Bookmark ${index + 1}`,
    page: Math.floor((index * pageCount) / count),
  }));
}
