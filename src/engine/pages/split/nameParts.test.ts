import { expect, test } from 'vitest';
import { nameParts } from './nameParts';

const groupsOf = (bookmarks: (string | undefined)[]) =>
  bookmarks.map((bookmark, index) => ({ pages: [2 * index, 2 * index + 1], bookmark }));

// prettier-ignore
test.each([
  { why: 'numbers are padded',       pattern: ' ',               bookmarks: Array(10).fill(undefined), names: ['Report - part 01', 'Report - part 02'] },
  { why: 'page numbers',             pattern: '{first}-{last}{x}', bookmarks: [undefined, undefined],  names: ['1-2{x}', '3-4{x}'] },
  { why: "never the document's name", pattern: '{name}.PDF',     bookmarks: [undefined, undefined],    names: ['Report - part 1', 'Report - part 2'] },
  { why: 'titles are no paths',      pattern: '{bookmark}',      bookmarks: ['', '../In: 1/2 {n}', '?'], names: ['Report - start', 'In 12 {n}', 'Report - part 3'] },
  { why: 'equal titles',             pattern: '{bookmark}',      bookmarks: ['Intro', 'Intro', 'intro'], names: ['Intro', 'Intro (2)', 'intro (3)'] },
])('$why', ({ pattern, bookmarks, names }) => {
  const parts = nameParts(groupsOf(bookmarks), { mode: 'every', baseName: 'Report.pdf', pattern });
  expect(parts.slice(0, names.length).map(part => part.name)).toEqual(names.map(name => `${name}.pdf`));
});
