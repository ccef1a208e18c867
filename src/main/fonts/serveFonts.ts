// This computer's fonts for engine workers, which need them at once while they draw.
import type { Served } from '../../desktop/types';
import { SYSTEM_FONTS, type FontEntry } from '../../shared/files';
import { facesOf, MISPLACES_MARKS } from '../../shared/text/chooseFaces';
import { familyKey, normaliseFontName } from '../../shared/text/fontNames';
import type { FontStore } from './FontStore';

const ROOT = `/${SYSTEM_FONTS}`;

/** Nothing for any other address. */
export async function serveFonts(fonts: FontStore, { pathname, searchParams }: URL): Promise<Served | undefined> {
  if (pathname === ROOT) {
    const handles = await addressesFor(fonts, searchParams.get('name') ?? '', searchParams.get('text') ?? '');
    return { status: 200, headers: { 'Content-Type': 'application/json' }, body: Buffer.from(JSON.stringify(handles)) };
  }
  if (!pathname.startsWith(`${ROOT}/`)) return undefined;
  const face = await fonts.read(pathname.slice(ROOT.length + 1)).catch(() => undefined);
  return face
    ? { status: 200, headers: { 'Content-Type': 'font/sfnt' }, body: face }
    : { status: 404, body: Buffer.from('Not found') };
}

/** `named` is the font of that very name, and `others` holds another one. Each has all the letters. */
async function addressesFor(fonts: FontStore, name: string, text: string): Promise<{ named: string[]; others: string[] }> {
  const request = normaliseFontName(name);
  const listed = new Map<string, FontEntry[]>();
  for (const entry of await fonts.withLetters(text).catch(() => [])) {
    const key = familyKey(entry.family);
    listed.set(key, [...(listed.get(key) ?? []), entry]);
  }
  const named = facesOf(listed, [request.family], [request]);
  const others = [...listed.values()].map(([face]) => face!.family).sort((a, b) => rankOf(a) - rankOf(b));
  const addresses = (faces: FontEntry[]) => faces.map(({ handle }) => `${SYSTEM_FONTS}/${handle}`);
  return { named: addresses(named), others: named.length ? [] : addresses(facesOf(listed, others.slice(0, 1), [request])) };
}

/** Plain letters first. */
const rankOf = (family: string) =>
  [/^(?!.*sans)/i, /serif/i, /mono|condensed|display|kufi/i, MISPLACES_MARKS].findLastIndex(names => names.test(family));
