// Judges a file by where its pages came from: each is as it was there, and what led to it still does.
import { Refusal } from '../frame/FileTrial';
import { assertSamePixels, type Picture } from '../frame/Picture';
import type { JudgedFile } from '../frame/JudgedFile';
import type { Bookmark, PageFacts } from '../../support/documentFacts';

export const LONGEST_SIDE = 400;

/** Some pages of one file, as they follow each other in another from the index `at`. */
export interface Origin {
  file: JudgedFile;
  indexes: number[];
  at?: number;
  /** Its fields may have been given other names. */
  renames?: boolean;
  /** Its fields have no appearances, so they look as the form that they join has them drawn. */
  hasUndrawnFields?: boolean;
  /** Where the pages begin that its links lead to, when those are not the pages at `at`. */
  linksAt?: number;
}

export function assertEqual(found: unknown, expected: unknown, complaint: string): void {
  const [foundText, expectedText] = [JSON.stringify(found), JSON.stringify(expected)];
  if (foundText === expectedText) return;
  const from = Math.max(0, [...foundText].findIndex((character, at) => character !== expectedText[at]) - 30);
  throw new Error(`${complaint}: ${foundText.slice(from, from + 90)} instead of ${expectedText.slice(from, from + 90)}`);
}

/** Size, text, comments, fields and links of all the pages, and the pixels of the first, the middle and the last one. */
export async function assertSamePages(made: JudgedFile, origin: Origin): Promise<void> {
  const { file, indexes, at = 0, renames, linksAt = at } = origin;
  const [before, after] = [await file.facts(), await made.facts()];
  const valuesOf = ({ fields }: PageFacts) => fields.map(({ name, type, value }) => [renames || name, type, filledIn(value)]);
  indexes.forEach((index, position) => {
    const [old, now] = [before.pages[index]!, after.pages[at + position]];
    const page = `Page ${index + 1}, now ${at + position + 1},`;
    if (!now) throw new Error(`${page} is missing.`);
    assertEqual(now.size, old.size, `${page} has another size`);
    if (now.text !== undefined && old.text !== undefined) assertEqual(now.text, old.text, `${page} has another text`);
    assertEqual(now.comments, old.comments, `${page} has other comments`);
    assertEqual(valuesOf(now), valuesOf(old), `${page} has other fields`);
    assertEqual(
      now.links,
      old.links.flatMap(target => newPlace({ ...origin, at: linksAt }, target) ?? []),
      `${page} has other links`,
    );
  });
  for (const position of new Set([0, indexes.length >> 1, indexes.length - 1])) {
    await assertSameLook(origin, indexes[position]!, made, at + position);
  }
}

/** The bookmarks without children that led to these pages are there, in their order, and lead to the same pages. */
export async function assertSameBookmarks(made: JudgedFile, origin: Origin): Promise<void> {
  const expected = leaves((await origin.file.facts()).bookmarks).flatMap(({ title, page }) => {
    const place = newPlace(origin, page);
    return place === undefined ? [] : `${title}: ${place + 1}`;
  });
  const found = leaves((await made.facts()).bookmarks).map(({ title, page = NaN }) => `${title}: ${page + 1}`);
  let position = 0;
  for (const bookmark of expected) {
    position = found.indexOf(bookmark, position) + 1;
    if (position === 0) throw new Error(`The bookmark "${bookmark}" is gone, or leads elsewhere.`);
  }
}

/** Each layer that the file has is shown or hidden as one of that name in the `sources`. */
export async function assertSameLayers(made: JudgedFile, ...sources: JudgedFile[]): Promise<void> {
  const before = (await Promise.all(sources.map(source => source.facts()))).flatMap(facts => facts.layers.map(String));
  const changed = (await made.facts()).layers.find(layer => !before.includes(String(layer)));
  if (changed) throw new Error(`The layer "${changed[0]}" is now ${changed[1] ? 'shown' : 'hidden'}.`);
}

/** The borders of links are left out of it: those to absent pages have gone. */
async function assertSameLook({ file, hasUndrawnFields }: Origin, index: number, made: JudgedFile, place: number): Promise<void> {
  const linkCounts = [(await file.facts()).pages[index]!.links.length, (await made.facts()).pages[place]!.links.length];
  const options = linkCounts[0] === linkCounts[1] && !hasUndrawnFields ? [] : ['-hide-annotations'];
  const old = await pictureBefore(file, index, options);
  assertSamePixels(old, await made.picture(place, LONGEST_SIDE, options), `Page ${index + 1}, now ${place + 1}, looks different`);
}

/** A page that poppler cannot draw as it was cannot be judged by its look. */
export function pictureBefore(file: JudgedFile, index: number, options: string[] = []): Promise<Picture> {
  return file.picture(index, LONGEST_SIDE, options).catch(() => {
    throw new Refusal('poppler cannot draw the page as it was.');
  });
}

/** pdf.js tells of an empty field in several ways: one whose XFA data name it has "", a copy without them nothing. */
function filledIn(value: unknown): unknown[] {
  return [value].flat().filter(Boolean);
}

function newPlace({ indexes, at = 0 }: Origin, index = -1): number | undefined {
  return indexes.includes(index) ? at + indexes.indexOf(index) : undefined;
}

function leaves(bookmarks: Bookmark[]): Bookmark[] {
  return bookmarks.flatMap(bookmark => (bookmark.children.length ? leaves(bookmark.children) : bookmark));
}
