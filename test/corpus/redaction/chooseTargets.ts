// Picks what to redact on a page: a long word wherever it stands there, and an area.
import { quadBounds } from '../../../src/engine/base/quads';
import type { PageInfo } from '../../../src/shared/documents';
import type { InspectedObject } from '../../../src/shared/operations/objects';
import type { RedactionHit } from '../../../src/shared/operations/redact';
import type { Rect } from '../../../src/shared/pageSpaces';
import type { FileTrial } from '../frame/FileTrial';

export interface Target {
  page: PageInfo;
  area: Rect<'shown'>;
  /** Missing on a page without text. */
  word?: string;
  hits: RedactionHit[];
  /** The word stands on no other page. */
  isOnlyHere: boolean;
  /** Around all that is marked. */
  boxes: Rect<'shown'>[];
  /** Around the glyphs that the area touches, which go whole. */
  touchedGlyphs: Rect<'shown'>[];
  /** Around pictures, and all that may hold or be painted with some. */
  pictures: Rect<'shown'>[];
}

export async function chooseTargets(trial: FileTrial, page: PageInfo): Promise<Target> {
  const { docId } = trial;
  const { text, lines } = await trial.act('core.text', { docId, pageId: page.id });
  const area: Rect<'shown'> = [0.3 * page.width, 0.25 * page.height, 0.55 * page.width, 0.33 * page.height];
  const words = text.match(/\p{L}{3,}/gu) ?? [];
  const word = words.toSorted((a, b) => b.length - a.length)[0];
  const spec = { kind: 'literal', query: word ?? '', caseSensitive: true } as const;
  const found = word ? (await trial.act('redact.find', { docId, spec })).hits : [];
  const hits = found.filter(hit => hit.pageId === page.id);
  const { objects } = await trial.act('objects.inspect', { docId, pageId: page.id });
  const isPlain = ({ kind, paint, fill }: InspectedObject) => kind === 'text' || (kind === 'path' && !(paint?.fill && !fill));
  const glyphs = lines.flatMap(line => line.chars.map(char => quadBounds(char.quad)));
  return {
    page,
    area,
    word,
    hits,
    isOnlyHere: hits.length === found.length,
    boxes: [area, ...hits.flatMap(hit => hit.quads.map(quadBounds))],
    pictures: objects.filter(object => !isPlain(object)).map(({ pageBBox }) => pageBBox),
    touchedGlyphs: glyphs.filter(([x0, y0, x1, y1]) => x0 <= area[2] && x1 >= area[0] && y0 <= area[3] && y1 >= area[1]),
  };
}
