// Changes which objects lie on top: each is written again beside a sibling, with all of the state that it had at its old place.
import type { PDFDocument } from 'mupdf';
import type { StackingDirection } from '../../shared/operations/objects';
import { invert } from '../base/geometry';
import type { GraphicsState } from '../content/graphicsState';
import { getPageDetails, type ObjectDetail } from '../content/pageDetails';
import { serializeName } from '../content/syntax/operands';
import { addedPictures, restackAdded } from './addedPictures';
import { number, nums, original } from './contentText';
import { UnsupportedEditError } from './errors';
import { clipSideEffect, deletion, paintedPath, pathStateOps, textState } from './rewriteForms';
import { assertEditable, EditSession, type ContentEditOptions, type ContentEditResult } from './session/EditSession';
import { drawsNothing } from './session/mapIds';

/** Both lists are in paint order. Nothing when the picked ones lie there already. */
type AnchorChoice = (others: ObjectDetail[], picked: ObjectDetail[]) => ObjectDetail | undefined;

/**
 * Front and back compare with the far end of the selection, so a scattered one is gathered too:
 * with z 1 and 3 picked and another object at 2, front finds 2 > 1 and moves both above it, while
 * forward finds nothing above 3.
 */
const ANCHORS: Record<StackingDirection, AnchorChoice> = {
  front: (others, picked) => others.slice(-1).find(({ object }) => object.z > picked[0]!.object.z),
  forward: (others, picked) => others.find(({ object }) => object.z > picked.at(-1)!.object.z),
  backward: (others, picked) => others.findLast(({ object }) => object.z < picked[0]!.object.z),
  back: (others, picked) => others.slice(0, 1).find(({ object }) => object.z < picked.at(-1)!.object.z),
};
const ACROSS_SCOPES = 'These objects lie in different groups of the page. Reorder them one at a time.';

export function reorderObjects(
  doc: PDFDocument,
  pageIndex: number,
  ids: readonly string[],
  direction: StackingDirection,
  options: ContentEditOptions = {},
): ContentEditResult {
  if (!Object.hasOwn(ANCHORS, direction)) throw new Error('Unknown stacking direction');
  // No capability is named yet, since added pictures are restacked without being asked for
  // 'reorder'; other targets are asked below.
  const session = new EditSession(doc, pageIndex, ids, undefined, options.model);
  const added = addedPictures(session.model);
  if (session.targets.length > 0 && session.targets.every(target => added.has(target))) {
    restackAdded(session, direction);
    return session.finish();
  }
  for (const target of session.targets) assertEditable(target, 'reorder');
  const [first] = session.targets;
  if (session.targets.some(({ scope }) => scope !== first!.scope))
    throw new UnsupportedEditError('reorder', first!.object.id, ACROSS_SCOPES);

  // Skipping what draws nothing keeps a single step from being spent without visible effect. It
  // can also leave `picked` empty though there are targets.
  const siblings = [...getPageDetails(session.model).objects.values()].filter(
    ({ scope, object }) => scope === first?.scope && !drawsNothing(object),
  );
  const picked = siblings.filter(sibling => session.covers(sibling));
  const others = siblings.filter(sibling => !session.covers(sibling));
  const anchor = picked.length > 0 ? ANCHORS[direction](others, picked) : undefined;
  if (anchor) moveBeside(session, anchor, picked, direction === 'front' || direction === 'forward');
  return session.finish();
}

function moveBeside(session: EditSession, anchor: ObjectDetail, picked: ObjectDetail[], goesAfter: boolean): void {
  // The anchor stays in place but its bytes are written anew: if it may be deleted, only its
  // operations are checked, otherwise it needs 'reorder' itself.
  assertEditable(anchor, anchor.object.editability.delete ? undefined : 'reorder');
  const state = goesAfter ? anchor.after : anchor.before;
  const blocks = picked.map(detail => standalone(detail, state)).join('');
  // Neither q nor cm may stand between BT and ET, so the text object is closed around the blocks.
  // The new BT resets the text matrix, which textState then restores for the shows that follow.
  const enclosed = state.inText ? `\nET\n${blocks}\nBT\n${textState(state)}` : blocks;
  const { lead, drawing, trail } = piecesOf(anchor);
  session.replace(anchor, lead + (goesAfter ? drawing + enclosed : enclosed + drawing) + trail);
  // Leaves behind the text position or clip that later content builds on.
  for (const detail of picked) session.replace(detail, deletion(detail));
  session.relocations.set(anchor, goesAfter ? [anchor, ...picked] : [...picked, anchor]);
}

/** The moved objects must come behind the state changes among a path's segments, and before the clip that it sets. */
function piecesOf(anchor: ObjectDetail): { lead: string; drawing: string; trail: string } {
  const { object, path } = anchor;
  // The last operation paints, so the difference counts those before it: for operations 4 to 6 it
  // is 2, and an operationCount of 1 means that something else stands among the segments.
  const isPlain = !path || path.operationCount === object.ops.last - object.ops.first;
  if (isPlain) return { lead: '', drawing: `${original(anchor)}\n`, trail: '' };
  return { lead: pathStateOps(anchor), drawing: `${paintedPath(anchor)}\n`, trail: clipSideEffect(anchor) };
}

/** Draws the object as it was drawn, at a place where the state `around` is in force. */
function standalone(detail: ObjectDetail, around: GraphicsState): string {
  const { object, before } = detail;
  // cm multiplies onto the matrix in force, so the inverse comes first: at a scale of 2, 0.5 leads
  // back to 1, where the clips are expressed, and a ctm of 3 then gives 3 instead of 6.
  const prefix = `\nq\n${nums(invert(around.ctm))} cm\n${before.clips.join('')}\n${nums(before.ctm)} cm\n${graphics(before)}`;
  if (object.kind === 'text') return `${prefix}BT\n${textState(before)}${original(detail)}\nET Q\n`;
  // A clip that the path sets is not taken along: its deletion writes that again at the old place.
  return `${prefix}${object.kind === 'path' ? paintedPath(detail) : original(detail)}\nQ\n`;
}

function graphics(state: GraphicsState): string {
  const { extStates, fillCommand, strokeCommand, lineWidth, lineCap, lineJoin, miter, dash, dashPhase } = state;
  const line = `${number(lineWidth)} w ${number(lineCap)} J ${number(lineJoin)} j ${number(miter)} M`;
  const applied = extStates.map(name => `${serializeName(name)} gs`);
  // The gs operators come first, since an extended graphics state may set line width, cap, join or
  // dash, which the explicit values must override.
  return [...applied, fillCommand, strokeCommand, `${line} [${nums(dash)}] ${number(dashPhase)} d\n`].join('\n');
}
