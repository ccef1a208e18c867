// Finds out which objects the old ones have become, from where the replacements have pushed their bytes.
import type { ContentObject, OperationRange, PageModel } from '../../content/model';
import { getPageDetails, type ContentSource, type ObjectDetail } from '../../content/pageDetails';
import { ContentEditError } from '../errors';

/** By old id. An object that is gone has none; one whose new bytes draw several of its kind has several. */
export type NewIds = Map<string, string[]>;
/** Operations that an edit replaces, such as those of an object. */
export interface Anchor {
  source: ContentSource;
  object: { ops: Pick<OperationRange, 'first' | 'last'> };
}
/** By an anchor, the objects that its new bytes draw, in order. */
export type Relocations = Map<Anchor, ObjectDetail[]>;

type ByteRange = [start: number, end: number];

/** A text show without glyphs only moves the text position. Rewrites leave such. */
export function drawsNothing(object: ContentObject): boolean {
  return object.kind === 'text' && object.glyphs.length === 0;
}

/** `before` holds the replacements that made `after`. */
export function mapIds(before: PageModel, after: PageModel, relocations: Relocations): NewIds {
  const oldObjects = objectsBySource(before);
  const newObjects = objectsBySource(after);
  const newSources = new Map(getPageDetails(after).sources.map(source => [callOf(source), source]));
  const counterparts = new Map([[PAGE, newSources.get(PAGE)]]);
  const newIds: NewIds = new Map();

  for (const [source, own] of oldObjects) {
    const counterpart = counterparts.get(callOf(source));
    const candidates = counterpart ? newObjects.get(counterpart)! : [];
    for (const [old, found] of matchObjects(source, own, candidates, relocations)) {
      newIds.set(
        old.object.id,
        found.map(({ object }) => object.id),
      );
      if (old.object.kind === 'form' && found[0]) counterparts.set(callBy(old), newSources.get(callBy(found[0])));
    }
  }
  return newIds;
}

/** A source is known by the operation that draws it. */
const PAGE = 'page';
export const callOf = ({ parent }: ContentSource) => (parent ? `${parent.source.tag} ${parent.op}` : PAGE);
export const callBy = ({ source, object }: ObjectDetail) => `${source.tag} ${object.ops.first}`;

function objectsBySource(model: PageModel): Map<ContentSource, ObjectDetail[]> {
  const { sources, objects } = getPageDetails(model);
  const groups = new Map<ContentSource, ObjectDetail[]>(sources.map(source => [source, []]));
  for (const detail of objects.values()) groups.get(detail.source)!.push(detail);
  return groups;
}

function matchObjects(
  source: ContentSource,
  own: ObjectDetail[],
  candidates: ObjectDetail[],
  relocations: Relocations,
): Map<ObjectDetail, ObjectDetail[]> {
  const rangeOf = predictRanges(source);
  const objectsIn = searchByRange(candidates);
  const matches = new Map<ObjectDetail, ObjectDetail[]>();
  for (const old of own) {
    const mayBeIt = ({ object }: ObjectDetail) =>
      object.kind === old.object.kind && (drawsNothing(old.object) || !drawsNothing(object));
    matches.set(old, objectsIn(rangeOf(old)).filter(mayBeIt));
  }
  for (const [anchor, moved] of relocations) {
    if (anchor.source !== source) continue;
    const drawn = objectsIn(rangeOf(anchor)).filter(({ object }) => !drawsNothing(object));
    if (drawn.length !== moved.length)
      throw new ContentEditError('Cannot map reordered occurrences; abandon the journal operation');
    moved.forEach((old, index) => matches.set(old, [drawn[index]!]));
  }
  return matches;
}

/** Where an object's bytes lie once the replacements are written. */
function predictRanges({ parsed, parts = [] }: ContentSource): (anchor: Anchor) => ByteRange {
  const { operations } = parsed;
  const shiftBefore = new Int32Array(operations.length + 1);
  operations.forEach(({ start, end, replacement }, index) => {
    // The line feed between two streams stays, also inside a replaced operation.
    const separators = replacement ? parts.filter(part => part.end >= start && part.end < end).length : 0;
    const growth = replacement ? replacement.length + separators - (end - start) : 0;
    shiftBefore[index + 1] = shiftBefore[index]! + growth;
  });
  return ({ object: { ops } }) => [
    operations[ops.first]!.start + shiftBefore[ops.first]!,
    operations[ops.last]!.end + shiftBefore[ops.last + 1]!,
  ];
}

/** Answers a search for the objects that lie wholly inside a range, in paint order. */
function searchByRange(objects: ObjectDetail[]): (range: ByteRange) => ObjectDetail[] {
  const startOf = ({ source, object }: ObjectDetail) => source.parsed.operations[object.ops.first]!.start;
  const endOf = ({ source, object }: ObjectDetail) => source.parsed.operations[object.ops.last]!.end;
  const sorted = objects.map(detail => ({ detail, start: startOf(detail) })).sort((a, b) => a.start - b.start);
  return ([start, end]) => {
    let low = 0;
    let high = sorted.length;
    while (low < high) {
      const middle = (low + high) >> 1;
      if (sorted[middle]!.start < start) low = middle + 1;
      else high = middle;
    }
    const found: ObjectDetail[] = [];
    for (let index = low; index < sorted.length && sorted[index]!.start < end; index++) {
      const { detail } = sorted[index]!;
      if (endOf(detail) <= end) found.push(detail);
    }
    return found.sort((a, b) => a.object.z - b.object.z);
  };
}
