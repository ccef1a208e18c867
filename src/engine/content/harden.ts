// Decides what may be done to each object, and how far its change may show. Doubt is a refusal, with a sentence for the user.
import { expand, union } from '../base/geometry';
import { streamsTouched } from './contentStreams';
import type { ContentObject } from './model';
import type { ContentSource, ObjectDetail } from './pageDetails';
import { PATH_OPERATORS, understood } from './syntax/vocabulary';

/**
 * Modes 5 and 6 stroke and clip at once, so they count here and from `FIRST_CLIPPING_MODE` on.
 */
export const STROKING_MODES = [1, 2, 5, 6];
export const FIRST_CLIPPING_MODE = 4;

/** What the rules know of an object's source as a whole. */
interface Surroundings {
  doubt?: string;
  /** The index of a BT that is still open at the end. */
  unterminatedFrom: number;
  objects: number;
  objectsInScope: Map<number, number>;
}

/** Objects are judged by the content that draws them: a form by the page, its children by the form. */
export function harden(details: Iterable<ObjectDetail>): void {
  // The groups have to be complete before any object is judged, since the rules ask how many
  // objects share its source and its scope.
  const bySource = new Map<ContentSource, ObjectDetail[]>();
  for (const detail of details) addTo(bySource, detail.source, detail);
  for (const [source, own] of bySource) {
    const { blocks, unterminatedFrom } = textBlocks(source);
    // Runs before `judge`, whose wide refusals may therefore replace the one for clipping text.
    assignTextBlocks(source, own, blocks);
    const surroundings: Surroundings = {
      doubt: doubtOf(source),
      unterminatedFrom,
      objects: own.length,
      objectsInScope: new Map(),
    };
    // Objects with the scopes 4, 4 and 7 give 4 → 2 and 7 → 1, so the third has no neighbour to
    // change places with.
    for (const { scope } of own) surroundings.objectsInScope.set(scope, (surroundings.objectsInScope.get(scope) ?? 0) + 1);
    for (const detail of own) {
      judge(detail, surroundings);
      widenRenderBox(detail);
    }
  }
}

function addTo<Key>(groups: Map<Key, ObjectDetail[]>, key: Key, detail: ObjectDetail): void {
  const group = groups.get(key);
  if (group) group.push(detail);
  else groups.set(key, [detail]);
}

/**
 * An unknown operator is named even if there are warnings too, and only the first such operator
 * is. Damaged streams arrive here as warnings.
 */
function doubtOf({ parsed }: ContentSource): string | undefined {
  const unknown = parsed.operations.find(({ operator }) => !understood.has(operator));
  if (unknown) return `Unknown operator ${unknown.operator} in enclosing content`;
  return parsed.warnings.length > 0 ? 'Malformed content cannot be safely edited' : undefined;
}

type TextBlock = [begin: number, end: number];

/** `blocks` has, for each operation, the closed BT … ET that holds it. */
function textBlocks({ parsed }: ContentSource): { blocks: (TextBlock | undefined)[]; unterminatedFrom: number } {
  const blocks = new Array<TextBlock | undefined>(parsed.operations.length);
  let begin: number | undefined;
  parsed.operations.forEach(({ operator }, index) => {
    // A BT inside an open text object starts afresh, and what stood between the two belongs to no
    // block.
    if (operator === 'BT') begin = index;
    if (operator !== 'ET' || begin === undefined) return;
    // These slots all get the same array, which `assignTextBlocks` relies on to group objects by
    // identity.
    blocks.fill([begin, index], begin, index + 1);
    begin = undefined;
  });
  // No index reaches Infinity, so without an open BT nothing is refused as unterminated.
  return { blocks, unterminatedFrom: begin ?? Infinity };
}

function assignTextBlocks({ parts, parsed }: ContentSource, details: ObjectDetail[], blocks: (TextBlock | undefined)[]): void {
  const byBlock = new Map<TextBlock, ObjectDetail[]>();
  for (const detail of details) {
    const block = blocks[detail.object.ops.first];
    // A path may begin before ET and be painted after it; such an object belongs to no block.
    if (block && detail.object.ops.last <= block[1]) addTo(byBlock, block, detail);
  }
  for (const [[begin, end], members] of byBlock) {
    // Each member then counts as touching all streams from BT to ET, not just those of its own
    // operations. Without `parts`, its list stays as it was.
    const streams = parts && streamsTouched(parts, parsed.operations[begin]!.start, parsed.operations[end]!.end);
    const clips = members.some(({ object }) => object.kind === 'text' && object.renderMode >= FIRST_CLIPPING_MODE);
    for (const detail of members) {
      detail.textBlock = [begin, end];
      if (streams) detail.object.ops.streams = streams;
      if (clips) refuseAll(detail.object, 'Text clipping takes effect at ET; edit the complete clipping block');
    }
  }
}

/** The order matters: the user reads the last wide refusal, or else the first refusal of reordering. */
function judge({ object, source, before, scope, hasClip }: ObjectDetail, surroundings: Surroundings): void {
  const { operations } = source.parsed;
  const { first, last } = object.ops;
  const { inlineImage } = operations[first]!;
  function isInterleaved(): boolean {
    for (let index = first; index <= last; index++) if (!PATH_OPERATORS.has(operations[index]!.operator)) return true;
    return false;
  }

  if (surroundings.doubt) refuseAll(object, surroundings.doubt);
  if (first >= surroundings.unterminatedFrom) refuseAll(object, 'Unterminated text object');
  if (object.kind === 'text' && !object.editable) refuseAll(object, 'Unsupported font, Type3 glyph procedure or unmapped code');
  if (inlineImage && !inlineImage.editable) refuseAll(object, inlineImage.reason ?? 'Inline image boundary is uncertain');
  if (object.kind !== 'text' && before.inText) refuseAll(object, 'Painting inside a text object cannot be isolated safely');
  // A single object is alone in its scope as well, so this test has to come first to give the
  // plainer reason.
  if (surroundings.objects === 1) refuseReordering(object, 'There is nothing else here to move it past.');
  else if (surroundings.objectsInScope.get(scope) === 1)
    refuseReordering(object, 'The file keeps this object in a group of its own, so it cannot be moved past others.');
  if (object.kind === 'path' && isInterleaved())
    refuseAll(object, 'Path is interleaved with other painting or unsupported state');
  if (before.maskBBox) refuseReordering(object, 'Soft-mask placement cannot be reconstructed for reordering');
  if (hasClip) refuseReordering(object, 'Path establishes a clipping dependency');
}

/**
 * Replaces any earlier reason, whether wide or narrow.
 */
function refuseAll(object: ContentObject, reason: string): void {
  object.editability = {
    move: false,
    delete: false,
    recolor: false,
    opacity: false,
    reorder: false,
    replace: false,
    crop: false,
    reason,
  };
}

/**
 * Keeps what else is allowed and any reason given before, so a narrow refusal never hides a wide
 * one.
 */
function refuseReordering(object: ContentObject, reason: string): void {
  object.editability = { ...object.editability, reorder: false, reason: object.editability.reason ?? reason };
}

function widenRenderBox({ object, before }: ObjectDetail): void {
  if (object.kind === 'text' && STROKING_MODES.includes(object.renderMode)) {
    // The root of the four squares is never less than the greatest stretch of the matrix, so the
    // margin comes out too wide rather than too narrow: the identity already gives 1.41.
    const scale = Math.hypot(...before.ctm.slice(0, 4));
    // The miter limit makes room for pointed corners, and the 0.5 keeps a margin even around lines
    // of width 0.
    object.renderBBox = expand(object.renderBBox, Math.max(0.5, before.lineWidth * scale * Math.max(1, before.miter)));
  }
  if (before.clip) object.renderBBox = union(object.renderBBox, before.clip);
}
