// Content that draws one object under a change, or leaves it out, and hands on the state that the rest of the page relies on.
import { concat, invert, point, type Point } from '../base/geometry';
import type { GraphicsState } from '../content/graphicsState';
import { FIRST_CLIPPING_MODE } from '../content/harden';
import type { ObjectDetail } from '../content/pageDetails';
import { serializeName, serializeValue } from '../content/syntax/operands';
import { PATH_CONSTRUCTION } from '../content/syntax/vocabulary';
import { number, nums, operationText, original } from './contentText';
import { ContentEditError } from './errors';

const SEGMENTS_OF_RECTANGLE = 5;

/** The object, drawn after the prefix inside a saved state. */
export function isolated(detail: ObjectDetail, prefix: string): string {
  return detail.object.kind === 'text' ? textWrapper(detail, original(detail), prefix) : wrapGraphics(detail, prefix);
}

/** A clip that a path also sets is set again behind it, untouched by the prefix. */
export function wrapGraphics(detail: ObjectDetail, prefix: string): string {
  if (detail.object.kind !== 'path') return `\nq\n${prefix}${original(detail)}\nQ\n`;
  return `${pathStateOps(detail)}q\n${prefix}${paintedPath(detail)}\nQ\n${clipSideEffect(detail)}`;
}

/** Closes the text object, draws the body in one of its own, and opens another where the show would have ended. */
export function textWrapper({ object, before, after }: ObjectDetail, body: string, prefix = ''): string {
  if (object.kind !== 'text') throw new Error('Expected text');
  if (object.renderMode >= FIRST_CLIPPING_MODE)
    throw new ContentEditError('Clipping text requires editing the complete clipping span');
  const drawn = `\nq\n${prefix}BT\n${textState(before)}${body}\nET\nQ\n`;
  return before.inText ? `\nET${drawn}BT\n${textState(after)}` : `${drawn}BT\n${textState(after)}ET\n`;
}

export function deletion(detail: ObjectDetail): string {
  const { object, after } = detail;
  if (object.kind === 'text') return `\n${quotePrefix(detail)}${nums(after.lm)} Tm\n${textMatrixAdjustment(after)}`;
  return object.kind === 'path' ? pathStateOps(detail) + clipSideEffect(detail) : '\n';
}

/** Sets up a new text object so that it goes on in this state. */
export function textState(state: GraphicsState): string {
  const { font, fontResName, size, charSpacing, wordSpacing, hScale, leading, rise, renderMode } = state;
  if (!font) throw new ContentEditError('Text has no resolved font');
  const { along, across, scale } = offsetInLine(state);
  const isOffset = Math.abs(along) > 1e-8;
  if (Math.abs(across) > 1e-6) throw new ContentEditError('Cannot restore a nonparallel text matrix');
  if (isOffset && Math.abs(scale) < 1e-12) throw new ContentEditError('Cannot restore text at zero font scale');
  const settings = { Tc: charSpacing, Tw: wordSpacing, Tz: hScale, TL: leading, Ts: rise, Tr: renderMode };
  const lines = [
    fontResName.startsWith('@')
      ? `${serializeName(fontResName.slice(1))} gs`
      : `${serializeName(fontResName)} ${number(size)} Tf`,
    Object.entries(settings)
      .map(([operator, value]) => `${number(value)} ${operator}`)
      .join(' '),
    `${nums(state.lm)} Tm`,
  ];
  return `${lines.join('\n')}\n${isOffset ? shift(along, scale) : ''}`;
}

/** Moves from the start of the line to the state's place in it. */
function textMatrixAdjustment(state: GraphicsState): string {
  const { along, scale } = offsetInLine(state);
  if (along === 0) return '';
  if (scale === 0) throw new ContentEditError('Cannot compensate zero font scale');
  return shift(along, scale);
}

/** How far `tm` lies from `lm` in the direction of writing and across it, and what a TJ number of 1000 moves by. */
export function offsetInLine({ tm, lm, font, size, hScale }: GraphicsState): { along: number; across: number; scale: number } {
  const isAtStart = tm.every((value, index) => value === lm[index]);
  const [x = 0, y = 0] = isAtStart ? [] : concat(tm, invert(lm)).slice(4);
  return font?.info.wmode === 1 ? { along: y, across: x, scale: size } : { along: x, across: y, scale: (size * hScale) / 100 };
}

function shift(distance: number, scale: number): string {
  return `[${number((-distance / scale) * 1000)}] TJ\n`;
}

/** What the operators ' and " do beside showing text. */
function quotePrefix({ source, object }: ObjectDetail): string {
  const { operator, operands } = source.parsed.operations[object.ops.last]!;
  const [wordSpacing = 0, charSpacing = 0] = operands;
  if (operator === '"') return `${serializeValue(wordSpacing)} Tw ${serializeValue(charSpacing)} Tc T*\n`;
  return operator === "'" ? 'T*\n' : '';
}

/** The changes of state that stood among a path's segments. */
export function pathStateOps({ source, object }: ObjectDetail): string {
  let content = '\n';
  for (let index = object.ops.first; index < object.ops.last; index++) {
    const { operator } = source.parsed.operations[index]!;
    if (!PATH_CONSTRUCTION.includes(operator)) content += `${operationText(source, index)}\n`;
  }
  return content;
}

export function paintedPath(detail: ObjectDetail): string {
  return localPath(detail) + detail.source.parsed.operations[detail.object.ops.last]!.operator;
}

export function clipSideEffect(detail: ObjectDetail): string {
  if (!detail.hasClip) return '';
  const { first, last } = detail.object.ops;
  const isEvenOdd = detail.source.parsed.operations.slice(first, last).some(({ operator }) => operator === 'W*');
  return `${localPath(detail)}${isEvenOdd ? 'W*' : 'W'} n\n`;
}

/** The path in the coordinates that are in force where it is painted. */
function localPath({ path, before }: ObjectDetail): string {
  if (!path) return '';
  const toLocal = invert(before.ctm);
  const rectangleStarts = new Set(path.rects);
  const segments = path.segments().map(({ operator, points }, index) => ({
    operator,
    points: points.map(given => point(given, toLocal)),
    startsRectangle: rectangleStarts.has(index),
  }));
  let content = '';
  for (let index = 0; index < segments.length;) {
    const { operator, points, startsRectangle } = segments[index]!;
    const rectangle = startsRectangle && asRectangle(segments.slice(index, index + 4).flatMap(corner => corner.points));
    content += rectangle ? `${nums(rectangle)} re\n` : `${nums(points.flat())} ${operator}\n`;
    index += rectangle ? SEGMENTS_OF_RECTANGLE : 1;
  }
  return content;
}

/** The operands of `re`, when the four corners lie along the axes. */
function asRectangle(corners: Point[]): number[] | undefined {
  const [[x0, y0], [x1, y1], [x2, y2], [x3, y3]] = corners as [Point, Point, Point, Point];
  const tolerance = 1e-6 * Math.max(1, ...[x0, y0, x2, y2].map(Math.abs));
  const isNothing = (length: number) => Math.abs(length) <= tolerance;
  if (![y1 - y0, x2 - x1, y3 - y2, x3 - x0].every(isNothing)) return undefined;
  return [x0, y0, ...[x1 - x0, y3 - y0].map(length => (isNothing(length) ? 0 : length))];
}
