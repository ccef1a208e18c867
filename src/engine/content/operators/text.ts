// Operators that set the text state, move the text position and show text.
import { withLigatures } from '../../../mupdf/text/letters/texLigatures';
import { concat, expand, IDENTITY, point, transformRect, translate, union, type Matrix } from '../../base/geometry';
import type { DecodedCode, ResolvedFont } from '../../fonts/types';
import type { GraphicsState } from '../graphicsState';
import type { Glyph } from '../model';
import { hasType } from '../syntax/operands';
import type { OperatorHandlers, Step, Walker } from '../Walker';
import { matrixOperands } from './state';

/** How far a glyph's centre may lie from its baseline, in sizes of its font. */
const FURTHEST_REACH = 2;

export const textOperators: OperatorHandlers = {
  BT(walker) {
    walker.newScope();
    walker.state.inText = true;
    startLine(walker.state, IDENTITY);
  },
  ET(walker) {
    walker.state.inText = false;
    walker.newScope();
  },
  Tf(walker, step) {
    const { state, page, source } = walker;
    state.fontResName = step.name;
    state.size = step.number(1);
    state.font = page.useFont(walker.resource('Font', step.name), step.name, source);
  },
  Tc: ({ state }, step) => (state.charSpacing = step.number(0)),
  Tw: ({ state }, step) => (state.wordSpacing = step.number(0)),
  Tz: ({ state }, step) => (state.hScale = step.number(0)),
  TL: ({ state }, step) => (state.leading = step.number(0)),
  Ts: ({ state }, step) => (state.rise = step.number(0)),
  Tr: ({ state }, step) => (state.renderMode = step.number(0)),

  Tm({ state }, step) {
    const matrix = matrixOperands(step);
    if (matrix) startLine(state, matrix);
  },
  Td: ({ state }, step) => moveLine(state, step.number(0), step.number(1)),
  TD({ state }, step) {
    state.leading = 0 - step.number(1);
    moveLine(state, step.number(0), step.number(1));
  },
  'T*': ({ state }) => nextLine(state),

  Tj: showText,
  TJ: showText,
  "'"(walker, step) {
    nextLine(walker.state);
    showText(walker, step);
  },
  '"'(walker, step) {
    walker.state.wordSpacing = step.number(0);
    walker.state.charSpacing = step.number(1);
    nextLine(walker.state);
    showText(walker, step);
  },
};

function startLine(state: GraphicsState, matrix: Matrix): void {
  state.lm = [...matrix];
  state.tm = [...matrix];
}

function moveLine(state: GraphicsState, tx: number, ty: number): void {
  startLine(state, concat(translate(tx, ty), state.lm));
}

function nextLine(state: GraphicsState): void {
  moveLine(state, 0, -state.leading);
}

function showText(walker: Walker, step: Step): void {
  const { state } = walker;
  const { font } = state;
  if (!font) return walker.page.warn(`${walker.source.tag}: text without a font`);
  const textMatrix: Matrix = [...state.tm];
  const toUser = concat(textMatrix, state.ctm);
  const userScale: [number, number] = [Math.hypot(toUser[0], toUser[1]), Math.hypot(toUser[2], toUser[3])];
  const glyphs = passesOver(walker, font, step) ? [] : placeGlyphs(walker, font, step);
  readLigatures(glyphs);
  const bbox = glyphs.length > 0 ? glyphBounds(glyphs) : transformRect([0, 0, 0, 0], toUser);
  walker.record(step, bbox, {
    kind: 'text',
    fontKey: font.info.key,
    fontResName: state.fontResName,
    size: state.size,
    userSize: Math.abs(state.size) * userScale[1],
    userScale,
    textMatrix,
    charSpacing: state.charSpacing,
    wordSpacing: state.wordSpacing,
    hScale: state.hScale,
    rise: state.rise,
    leading: state.leading,
    renderMode: state.renderMode,
    fill: state.fill,
    stroke: state.stroke,
    text: glyphText(glyphs),
    ...walker.marked?.actual,
    glyphs,
    editable: font.editable && glyphs.every(glyph => glyph.unicode !== ''),
  });
}

/** Of those that follow each other in one run. */
export function readLigatures(glyphs: Glyph[]): void {
  withLigatures(glyphs.map(glyph => glyph.unicode)).forEach((text, index) => (glyphs[index]!.unicode = text));
}

export const glyphText = (glyphs: Glyph[]) => glyphs.map(glyph => glyph.unicode).join('');
export const glyphBounds = (glyphs: Glyph[]) => glyphs.reduce((box, glyph) => union(box, glyph.bbox), glyphs[0]!.bbox);

function shownElements({ operation }: Step) {
  const shown = operation.operands.at(-1);
  return operation.operator === 'TJ' && Array.isArray(shown) ? shown : [shown];
}

/** Whether nobody needs the run's glyphs. The text position has then been moved to its end. */
function passesOver({ state, page }: Walker, font: ResolvedFont, step: Step): boolean {
  const { needsGlyphs } = page.options;
  if (!needsGlyphs || font.info.wmode === 1 || font.info.subtype === 'Type3') return false;
  const stretch = state.hScale / 100;
  let [x, left, right] = [0, 0, 0];
  const advanceBy = (distance: number) => {
    x += distance * stretch;
    left = Math.min(left, x);
    right = Math.max(right, x);
  };
  for (const element of shownElements(step)) {
    if (typeof element === 'number') advanceBy((-element / 1000) * state.size);
    if (!hasType(element, 'string')) continue;
    for (const decoded of font.decode(element.bytes)) {
      advanceBy((font.width(decoded.code) / 1000) * state.size);
      advanceBy(spacingAfter(state, decoded));
    }
  }
  const box = expand([left, state.rise, right, state.rise], FURTHEST_REACH * Math.abs(state.size));
  if (needsGlyphs(transformRect(box, concat(concat(state.tm, state.ctm), page.model.userToPage)))) return false;
  state.tm = concat(translate(x, 0), state.tm);
  return true;
}

function spacingAfter(state: GraphicsState, { code, byteLength }: DecodedCode): number {
  return state.charSpacing + (code === 32 && byteLength === 1 ? state.wordSpacing : 0);
}

/** Moves the text position through the strings and numbers that the operation shows. */
function placeGlyphs({ state, page }: Walker, font: ResolvedFont, step: Step): Glyph[] {
  const isVertical = font.info.wmode === 1;
  const advanceBy = (distance: number) => {
    state.tm = concat(isVertical ? translate(0, distance) : translate(distance, 0), state.tm);
  };
  const glyphs: Glyph[] = [];
  for (const element of shownElements(step)) {
    if (typeof element === 'number') advanceBy((-element / 1000) * state.size * (isVertical ? 1 : state.hScale / 100));
    if (!hasType(element, 'string')) continue;
    page.budget.spend('textBytes', element.bytes.length);
    for (const decoded of font.decode(element.bytes)) {
      const glyph = placeGlyph(state, font, decoded);
      glyphs.push(glyph);
      advanceBy(glyph.advance);
    }
  }
  return glyphs;
}

function placeGlyph(state: GraphicsState, font: ResolvedFont, decoded: DecodedCode): Glyph {
  const { code, unicode, byteLength } = decoded;
  const inTextSpace = (thousandths: number) => (thousandths / 1000) * state.size;
  const stretch = state.hScale / 100;
  const width = inTextSpace(font.width(code));
  const spacing = spacingAfter(state, decoded);
  const vertical = font.info.wmode === 1 ? font.vertical(code) : undefined;
  const x = vertical ? -inTextSpace(vertical.x) * stretch : 0;
  const y = vertical ? state.rise - inTextSpace(vertical.y) : state.rise;
  const toUser = concat(state.tm, state.ctm);
  return {
    code,
    unicode,
    byteLength,
    origin: point([x, y], toUser),
    bbox: transformRect([x, y + inTextSpace(font.info.descent), x + width * stretch, y + inTextSpace(font.info.ascent)], toUser),
    advance: vertical ? inTextSpace(vertical.advance) + spacing : (width + spacing) * stretch,
    textMatrix: [...state.tm],
  };
}
