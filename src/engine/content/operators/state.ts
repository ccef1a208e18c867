// Operators that save, restore and change the graphics state.
import type { PDFObject } from 'mupdf';
import { concat, type Matrix } from '../../base/geometry';
import { get, isPresent, n, numbers, s } from '../../base/pdfObjects';
import { copyState, type GraphicsState } from '../graphicsState';
import { readOnce } from '../readOnce';
import type { OperatorHandlers, Step, Walker } from '../Walker';

const NUMBER_ENTRIES = {
  ca: 'fillAlpha',
  CA: 'strokeAlpha',
  LW: 'lineWidth',
  LC: 'lineCap',
  LJ: 'lineJoin',
  ML: 'miter',
} as const;
/** Beyond so many, a name that is applied again leaves its earlier place: the later one overrides all that it set. */
const EXT_STATES_KEPT_WHOLE = 64;

export const stateOperators: OperatorHandlers = {
  q(walker) {
    walker.stack.push(copyState(walker.state));
    walker.newScope();
  },
  Q(walker) {
    const saved = walker.stack.pop();
    if (!saved) return walker.page.warn(`${walker.source.tag}: unmatched Q`);
    const { tm, lm, inText } = walker.state;
    walker.state = Object.assign(saved, { tm, lm, inText });
    walker.newScope();
  },
  cm({ state }, step) {
    const matrix = matrixOperands(step);
    if (matrix) state.ctm = concat(matrix, state.ctm);
  },
  w: ({ state }, step) => (state.lineWidth = step.number(0)),
  J: ({ state }, step) => (state.lineCap = step.number(0)),
  j: ({ state }, step) => (state.lineJoin = step.number(0)),
  M: ({ state }, step) => (state.miter = step.number(0)),
  d({ state }, step) {
    const [pattern] = step.operation.operands;
    state.dash = Array.isArray(pattern) ? pattern.filter(length => typeof length === 'number') : [];
    state.dashPhase = step.number(1);
  },
  gs(walker, { name }) {
    walker.newScope();
    noteExtState(walker, name);
    applyExtState(walker, walker.resource('ExtGState', name), name);
  },
};

/** The last six operands; nothing when there are fewer. */
export function matrixOperands(step: Step): Matrix | undefined {
  const first = step.operation.operands.length - 6;
  return first < 0 ? undefined : ([0, 1, 2, 3, 4, 5].map(place => step.number(first + place)) as Matrix);
}

function noteExtState(walker: Walker, name: string): void {
  const names = walker.state.extStates;
  if (names.at(-1) === name) return;
  const earlier = names.length < EXT_STATES_KEPT_WHOLE ? names : names.filter(other => other !== name);
  walker.state.extStates = walker.appended(earlier, name);
}

/** `changes` are those that need nothing of the page. */
const readExtState = readOnce(entries => {
  const changes: Partial<GraphicsState> = {};
  for (const [key, field] of Object.entries(NUMBER_ENTRIES)) {
    const value = get(entries, key);
    if (value.isNumber()) changes[field] = value.asNumber();
  }
  const dash = get(entries, 'D');
  if (dash.isArray()) {
    changes.dash = numbers(dash.get(0));
    changes.dashPhase = n(dash.get(1));
  }
  const font = get(entries, 'Font');
  if (font.isArray()) changes.size = n(font.get(1));
  const mask = get(entries, 'SMask');
  const endsMask = s(mask) === 'None';
  if (endsMask) changes.maskBBox = undefined;
  return { changes, font: font.isArray() ? font.get(0) : undefined, setsMask: isPresent(mask) && !endsMask };
});

function applyExtState({ state, page, source }: Walker, entries: PDFObject, name: string): void {
  const { changes, font, setsMask } = readExtState(entries);
  Object.assign(state, changes);
  if (font) {
    state.fontResName = `@${name}`;
    state.font = page.useFont(font, state.fontResName, source);
  }
  if (setsMask) {
    state.maskBBox = [...page.wholePage];
    page.warn('Soft mask geometry is conservative');
  }
}
