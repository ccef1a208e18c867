// This computer's fonts for engine workers, which need them at once while they draw.
import type { Served } from '../../desktop/types';
import { SYSTEM_FONTS } from '../../shared/files';
import { chooseFaces } from '../../shared/text/chooseFaces';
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

/** `named` is the font of that very name; `others` may have the letters, too. */
async function addressesFor(fonts: FontStore, name: string, text: string): Promise<{ named: string[]; others: string[] }> {
  const request = normaliseFontName(name);
  const listed = Map.groupBy(await fonts.withLetters(text).catch(() => []), entry => familyKey(entry.family));
  const faces = chooseFaces(listed, text, [request]);
  const isNamed = ({ family }: (typeof faces)[0]) => familyKey(family) === familyKey(request.family);
  const addresses = (chosen: typeof faces) => chosen.map(({ handle }) => `${SYSTEM_FONTS}/${handle}`);
  return { named: addresses(faces.filter(isNamed)), others: addresses(faces.filter(face => !isNamed(face))) };
}
