// Decides which pages go into which file of a split.
import type { SplitOptions } from '../../../shared/operations/pages';
import { ascending, indexesBetween } from '../../../shared/pages/pageRange';
import { catalogOf } from '../../base/pdfObjects';
import type { SourceDocument } from '../copying/SourceDocument';
import { footprintReader, type Footprint } from './footprint';

const SMALLEST_LIMIT = 10_000;
/** What a file takes before its first page. */
const FILE_BYTES = 2000;

export interface Group {
  /** Indexes that follow each other. */
  pages: number[];
  /** In a split by bookmarks, the title; empty for the pages before the first. */
  bookmark?: string;
  estimatedBytes?: number;
  oversize?: boolean;
}

export function splitGroups(source: SourceDocument, { mode, every = 0, before = [], maxBytes = 0 }: SplitOptions): Group[] {
  const pageCount = source.pages.length;
  switch (mode) {
    case 'every':
      return splitEvery(pageCount, Math.trunc(every));
    case 'before':
      return splitBefore(pageCount, before);
    case 'bookmarks':
      return splitAtBookmarks(source);
    case 'size':
      return splitBySize(source, maxBytes);
    default:
      throw new Error('Unknown split mode.');
  }
}

function splitEvery(pageCount: number, length: number): Group[] {
  if (!(length >= 1)) throw new Error('Choose how many pages go in each file.');
  return cutAt(
    pageCount,
    indexesBetween(0, pageCount).filter(index => index % length === 0),
  );
}

function splitBefore(pageCount: number, pageNumbers: number[]): Group[] {
  const cuts = pageNumbers.map(number => Math.trunc(number) - 1).filter(index => index > 0 && index < pageCount);
  if (cuts.length === 0) throw new Error('Choose at least one page to split before (not the first page).');
  return cutAt(pageCount, cuts);
}

/** Of several bookmarks on one page, the first names the part. */
function splitAtBookmarks({ pages, bookmarks }: SourceDocument): Group[] {
  const indexByObject = new Map(pages.map((page, index) => [page.asIndirect(), index]));
  const titles = new Map<number, string>();
  for (const { page, title } of bookmarks) {
    const index = indexByObject.get(page);
    if (index !== undefined && !titles.has(index)) titles.set(index, title || `Bookmark ${titles.size + 1}`);
  }
  if (titles.size === 0) throw new Error('This document has no top-level bookmarks to split by.');
  return cutAt(pages.length, [...titles.keys()]).map(group => ({ ...group, bookmark: titles.get(group.pages[0]!) ?? '' }));
}

/** A part ends before the page that would take it over the limit. What its pages share counts once. */
function splitBySize(source: SourceDocument, maxBytes: number): Group[] {
  if (!(maxBytes >= SMALLEST_LIMIT)) throw new Error('Choose a file size of at least 10 KB.');
  const footprintOf = footprintFrom(source);
  const bytesBefore = FILE_BYTES + bytesOfInks(source, maxBytes);
  const groups: { pages: number[]; estimatedBytes: number }[] = [];
  const held = new Set<number>();
  for (const index of source.pages.keys()) {
    let group = groups.at(-1);
    if (!group || group.estimatedBytes + bytesBeyond(footprintOf(index, group.pages[0]!), held) > maxBytes) {
      group = { pages: [], estimatedBytes: bytesBefore };
      groups.push(group);
      held.clear();
    }
    group.pages.push(index);
    const footprint = footprintOf(index, group.pages[0]!);
    group.estimatedBytes += bytesBeyond(footprint, held);
    for (const number of footprint.keys()) held.add(number);
  }
  return groups.map(group => (group.estimatedBytes > maxBytes ? { ...group, oversize: true } : group));
}

/** What each part takes for telling how its inks look; 0 where that would be a large share of it, and is left out. */
export function bytesOfInks(source: SourceDocument, maxBytes: number): number {
  const bytes = bytesBeyond(footprintReader(source).ofFile(catalogOf(source.pdf).get('OutputIntents')), new Set());
  return bytes < maxBytes / 4 ? bytes : 0;
}

/** What the page at `index` adds to a part that begins at `start`. Attached files come with the last of their pages. */
function footprintFrom(source: SourceDocument): (index: number, start: number) => Footprint {
  const { ofPage, ofFile } = footprintReader(source);
  const files = source.files.map(({ spec, pages }) => {
    const owners = pages.size > 0 ? [...pages] : [0, source.pages.length - 1];
    return { footprint: ofFile(spec), first: Math.min(...owners), last: Math.max(...owners) };
  });
  return (index, start) => {
    const arriving = files.filter(({ first, last }) => last === index && first >= start);
    return new Map([ofPage(source.pages[index]!), ...arriving.map(file => file.footprint)].flatMap(footprint => [...footprint]));
  };
}

function bytesBeyond(footprint: Footprint, held: ReadonlySet<number>): number {
  return [...footprint].reduce((sum, [number, bytes]) => (held.has(number) ? sum : sum + bytes), 0);
}

function cutAt(pageCount: number, cuts: number[]): Group[] {
  const starts = ascending(new Set([0, ...cuts]));
  return starts.map((start, position) => ({ pages: indexesBetween(start, starts[position + 1] ?? pageCount) }));
}
