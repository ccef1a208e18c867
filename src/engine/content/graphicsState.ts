// The state that a content stream's operators change.
import type { ResolvedFont } from '../fonts/types';
import { IDENTITY, type Matrix, type Rect } from '../geometry';
import type { RGB } from './model';

export interface GraphicsState {
  /** To the page's user space, also inside a form. */
  ctm: Matrix;
  lineWidth: number;
  lineCap: number;
  lineJoin: number;
  miter: number;
  dash: number[];
  dashPhase: number;

  fill: RGB;
  stroke: RGB;
  fillSpace: string;
  strokeSpace: string;
  /** Content that sets the colour again exactly, where the RGB above may be a guess. */
  fillCommand: string;
  strokeCommand: string;
  fillAlpha: number;
  strokeAlpha: number;

  font?: ResolvedFont;
  /** Begins with "@" when the font was set through the graphics state of that name. */
  fontResName: string;
  size: number;
  charSpacing: number;
  wordSpacing: number;
  /** In percent. */
  hScale: number;
  rise: number;
  leading: number;
  renderMode: number;
  /** The text matrix, and what it was at the start of the line. */
  tm: Matrix;
  lm: Matrix;
  inText: boolean;

  /** The box around the clip, in user space. */
  clip?: Rect;
  /** For each clip in force, outermost first, content that sets it again in user space. */
  clips: readonly string[];
  /** The names of the ExtGState resources that were applied, in order. */
  extStates: readonly string[];
  /** The crop box, while a soft mask is in force. */
  maskBBox?: Rect;
  /** Changes at every operator across which objects can't be reordered. */
  scope: number;
}

export function initial(): GraphicsState {
  return {
    ctm: [...IDENTITY],
    lineWidth: 1,
    lineCap: 0,
    lineJoin: 0,
    miter: 10,
    dash: [],
    dashPhase: 0,
    fill: [0, 0, 0],
    stroke: [0, 0, 0],
    fillSpace: 'DeviceGray',
    strokeSpace: 'DeviceGray',
    fillCommand: '0 g',
    strokeCommand: '0 G',
    fillAlpha: 1,
    strokeAlpha: 1,
    font: undefined,
    fontResName: '',
    size: 0,
    charSpacing: 0,
    wordSpacing: 0,
    hScale: 100,
    rise: 0,
    leading: 0,
    renderMode: 0,
    tm: [...IDENTITY],
    lm: [...IDENTITY],
    inText: false,
    clip: undefined,
    clips: [],
    extStates: [],
    maskBBox: undefined,
    scope: 0,
  };
}

/** The font and the read-only lists stay shared. */
export function copyState(state: GraphicsState): GraphicsState {
  return {
    ...state,
    ctm: [...state.ctm],
    tm: [...state.tm],
    lm: [...state.lm],
    fill: [...state.fill],
    stroke: [...state.stroke],
    dash: [...state.dash],
    clip: state.clip && [...state.clip],
  };
}
