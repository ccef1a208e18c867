// Judges a file by where its pages came from: each is as it was there, and what led to it still does.
import { UNREADABLE, type Bookmark, type PageFacts } from '../../support/documentFacts';
import { assertEqual, measureOf } from '../frame/comparing';
import type { JudgedFile } from '../frame/JudgedFile';
import { assertSamePixels, type Picture } from '../frame/Picture';

export const LONGEST_SIDE = 400;
/** Of a longer file three pages are drawn, unless the origin asks for all. */
const MOST_PAGES_ALL_DRAWN = 8;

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
  /** All of its pages are drawn, however many they are. */
  drawsAll?: boolean;
}

/** Their size, text, comments, fields, links and pixels. */
export async function assertSamePages(made: JudgedFile, origin: Origin): Promise<void> {
  const { file, indexes, at = 0, renames, linksAt = at } = origin;
  const [before, after] = [await file.facts(), await made.facts()];
  // A signature holds only for its own file, and is a picture in others.
  const valuesOf = ({ fields }: PageFacts) =>
    fields.filter(({ type }) => type !== 'Sig').map(({ name, type, value }) => [renames || name, type, filledIn(value)]);
  indexes.forEach((index, position) => {
    const [old, now] = [before.pages[index]!, after.pages[at + position]];
    const page = `Page ${index + 1}, now ${at + position + 1},`;
    if (!now) throw new Error(`${page} is missing.`);
    assertEqual(now.size, old.size, `${page} has another size`);
    const isComparable = now.text !== undefined && old.text !== undefined && old.text !== UNREADABLE;
    // What a signature shows follows the page's own text.
    const isSigned = old.fields.length > now.fields.length && old.fields.some(({ type }) => type === 'Sig');
    const text = isSigned ? now.text?.slice(0, old.text?.length) : now.text;
    if (isComparable) assertEqual(text, old.text, `${page} has another text`);
    assertEqual(now.comments, old.comments, `${page} has other comments`);
    assertEqual(valuesOf(now), valuesOf(old), `${page} has other fields`);
    assertEqual(
      now.links,
      old.links.flatMap(target => newPlace({ ...origin, at: linksAt }, target) ?? []),
      `${page} has other links`,
    );
  });
  const drawsAll = origin.drawsAll || file.pages.length <= MOST_PAGES_ALL_DRAWN;
  const positions = drawsAll ? indexes.keys() : new Set([0, indexes.length >> 1, indexes.length - 1]);
  for (const position of positions) await assertSameLook({ ...origin, drawsAll }, indexes[position]!, made, at + position);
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
async function assertSameLook(origin: Origin, index: number, made: JudgedFile, place: number): Promise<void> {
  const { file, hasUndrawnFields, drawsAll } = origin;
  const linkCounts = [(await file.facts()).pages[index]!.links.length, (await made.facts()).pages[place]!.links.length];
  const options = linkCounts[0] === linkCounts[1] && !hasUndrawnFields ? [] : ['-hide-annotations'];
  const draw = drawsAll ? 'pictureOfMany' : 'picture';
  const old = await measureOf(file[draw](index, LONGEST_SIDE, options));
  assertSamePixels(old, await made[draw](place, LONGEST_SIDE, options), `Page ${index + 1}, now ${place + 1}, looks different`);
}

export function pictureBefore(file: JudgedFile, index: number): Promise<Picture> {
  return measureOf(file.picture(index, LONGEST_SIDE));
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
