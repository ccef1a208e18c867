// Looks for what is left of absent pages in a file, among its objects as qpdf lists them.
import type { PageFacts } from '../../support/documentFacts';
import { Unjudged } from '../frame/FileTrial';
import { runReader, type JudgedFile } from '../frame/JudgedFile';

/** Shorter data are too common to tell of one page. */
const SHORTEST_TELLING = 12;
const MOST_TEXTS = 50;
/** In bytes of JSON. */
const LONGEST_LISTING = 1e8;
const NOT_FOLLOWED = ['/Parent', '/P', '/Dest', '/A', '/AA', '/B', '/V', '/Resources'];

type Value = string | number | boolean | null | Value[] | Dictionary;
interface Dictionary {
  [key: string]: Value | undefined;
}
interface ListedObject {
  value?: Value;
  stream?: { dict: Dictionary; data?: string };
}
interface Listing {
  pages: { object: string }[];
  qpdf: [unknown, Record<string, ListedObject>];
}

const listings = new WeakMap<JudgedFile, Promise<Listing>>();

/** Fails when `made` holds a stream, a comment or a field's value that only the other pages of `file` had. */
export async function assertNothingLeft(made: JudgedFile, file: JudgedFile, keptIndexes: number[]): Promise<void> {
  if (keptIndexes.length === file.pages.length) return;
  const isKept = (_: unknown, index: number) => keptIndexes.includes(index);
  const isAbsent = (_: unknown, index: number) => !keptIndexes.includes(index);
  const listing = await listingOf(file);
  const kept = streamsOf(listing, listing.pages.filter(isKept), true);
  const absent = streamsOf(listing, listing.pages.filter(isAbsent));
  for (const [number, { stream }] of Object.entries((await listingOf(made)).qpdf[1])) {
    // Fonts stay in shared resources, where later edits may use them.
    const isContent = stream?.data && absent.get(stream.data);
    if (isContent && !kept.has(stream.data!)) throw new Error(`${number} is a stream of an absent page.`);
  }

  const { pages, bookmarks } = await file.facts();
  const textsOf = ({ comments, fields }: PageFacts) => [
    ...comments,
    ...fields.flatMap(({ value }) => [value ?? []].flat().map(String)),
  ];
  const texts = new Set(pages.filter(isAbsent).flatMap(textsOf));
  await assertNoneLeft(made, [...texts], [pages.filter(isKept), bookmarks], 'an absent page');
}

/** Fails when the file holds one of the texts, unless that is too short to tell or is part of what `stays`. */
export async function assertNoneLeft(file: JudgedFile, texts: string[], stays: unknown, owner: string): Promise<void> {
  const squeezed = (value: unknown) => JSON.stringify(value).replace(/\\[nrt]|\s/g, '');
  const stillSaid = squeezed(stays);
  const telling = texts.filter(text => text.length >= SHORTEST_TELLING && !stillSaid.includes(squeezed(text).slice(1, -1)));
  for (const text of telling.slice(0, MOST_TEXTS)) {
    if (!(await file.holds(text))) continue;
    // A file that a comment carries has its name for a text.
    const isAttached = Object.keys(await file.attachments()).some(name => name.includes(text));
    if (!isAttached) throw new Error(`"${text}" of ${owner} is still in the file.`);
  }
}

function listingOf(file: JudgedFile): Promise<Listing> {
  if (!listings.has(file)) listings.set(file, readListing(file));
  return listings.get(file)!;
}

async function readListing({ path }: JudgedFile): Promise<Listing> {
  const options = ['--json=2', '--json-key=pages', '--json-key=qpdf', '--json-stream-data=inline', '--decode-level=specialized'];
  const { output } = await runReader('qpdf', [...options, path]);
  if (output.length > LONGEST_LISTING) throw new Unjudged('The unpacked file is too large to be searched.');
  return JSON.parse(output.toString());
}

/**
 * The data of every stream that the pages use, with true for their content, pictures, forms and patterns. With `shared`, also
 * what belongs to the whole document: icons of notes, and what the fields of its form draw with.
 */
function streamsOf({ qpdf: [, objects] }: Listing, pages: Listing['pages'], shared = false): Map<string, boolean> {
  const streams = new Map<string, boolean>();
  const visited = new Set<string>();
  const objectAt = (value?: Value) => (typeof value === 'string' ? objects[`obj:${value}`] : undefined);
  const resolved = (value?: Value) => (objectAt(value)?.value ?? objectAt(value)?.stream?.dict ?? value ?? {}) as Dictionary;
  const contentOf = (value?: Value) => Buffer.from(objectAt(value)?.stream?.data ?? '', 'base64').toString('latin1');
  const inherited = (node: Dictionary): Value | undefined =>
    node['/Resources'] ?? (node['/Parent'] && inherited(resolved(node['/Parent'])));

  /** Follows only the resources whose names the content holds. */
  function visitResources(resources: Value | undefined, content: string): void {
    const names = new Set(content.match(/\/[^\s/[\]<>()]+/g)?.map(plainName));
    for (const list of Object.values(resolved(resources))) {
      for (const [name, resource] of Object.entries(resolved(list))) if (names.has(plainName(name))) visit(resource, resources);
    }
  }

  function visit(value: Value | undefined, resources: Value | undefined, isPageContent = false): void {
    if (typeof value === 'string' && (!objectAt(value) || visited.has(value))) return;
    if (typeof value === 'string') visited.add(value);
    const dictionary = resolved(value);
    const data = objectAt(value)?.stream?.data ?? '';
    const hasContent = '/BBox' in Object(dictionary);
    if (data.length > SHORTEST_TELLING) streams.set(data, isPageContent || hasContent || dictionary['/Subtype'] === '/Image');
    if (hasContent) visitResources(dictionary['/Resources'] ?? resources, contentOf(value));
    if (dictionary['/CharProcs']) visit(dictionary['/Resources'], resources);
    for (const [key, inner] of Object.entries(typeof dictionary === 'object' ? dictionary : {})) {
      if (!NOT_FOLLOWED.includes(key)) visit(inner, resources);
    }
  }

  for (const { object } of pages) {
    const page = resolved(object);
    const contents = Array.isArray(resolved(page['/Contents']))
      ? Object.values(resolved(page['/Contents']))
      : [page['/Contents']];
    for (const stream of contents) visit(stream, undefined, true);
    visitResources(inherited(page), contents.map(contentOf).join('\n'));
    visit(object, inherited(page));
  }
  if (shared) {
    const root = resolved(resolved(objects.trailer?.value)['/Root']);
    visit(resolved(root['/Names'])['/AP'], undefined);
    visit(resolved(root['/AcroForm'])['/DR'], undefined);
  }
  return streams;
}

function plainName(name: string): string {
  return name.replace(/#([\da-f]{2})/gi, (_, digits: string) => String.fromCharCode(parseInt(digits, 16)));
}
