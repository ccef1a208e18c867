// The state that a content stream's operators change.
import { IDENTITY, type Matrix, type Rect } from '../base/geometry';
import type { ResolvedFont } from '../fonts/types';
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

  font: ResolvedFont | undefined;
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
  clip: Rect | undefined;
  /** For each clip in force, outermost first, content that sets it again in user space. */
  clips: readonly string[];
  /** The names of the ExtGState resources that were applied, in order. */
  extStates: readonly string[];
  /** The crop box, while a soft mask is in force. */
  maskBBox: Rect | undefined;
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

/**
 * The lists in it stay shared: operators replace them, and nobody changes them in place.
 * Field by field, since a page has a state for nearly every object: spreading so many fields is several times slower.
 */
export function copyState(state: GraphicsState): GraphicsState {
  return {
    ctm: state.ctm,
    lineWidth: state.lineWidth,
    lineCap: state.lineCap,
    lineJoin: state.lineJoin,
    miter: state.miter,
    dash: state.dash,
    dashPhase: state.dashPhase,
    fill: state.fill,
    stroke: state.stroke,
    fillSpace: state.fillSpace,
    strokeSpace: state.strokeSpace,
    fillCommand: state.fillCommand,
    strokeCommand: state.strokeCommand,
    fillAlpha: state.fillAlpha,
    strokeAlpha: state.strokeAlpha,
    font: state.font,
    fontResName: state.fontResName,
    size: state.size,
    charSpacing: state.charSpacing,
    wordSpacing: state.wordSpacing,
    hScale: state.hScale,
    rise: state.rise,
    leading: state.leading,
    renderMode: state.renderMode,
    tm: state.tm,
    lm: state.lm,
    inText: state.inText,
    clip: state.clip,
    clips: state.clips,
    extStates: state.extStates,
    maskBBox: state.maskBBox,
    scope: state.scope,
  };
}

/** Written out, too. What changes most often comes first. */
export function isSameState(a: GraphicsState, b: GraphicsState): boolean {
  return (
    a.scope === b.scope &&
    a.stroke === b.stroke &&
    a.fill === b.fill &&
    a.lineWidth === b.lineWidth &&
    a.ctm === b.ctm &&
    a.tm === b.tm &&
    a.lineCap === b.lineCap &&
    a.lineJoin === b.lineJoin &&
    a.miter === b.miter &&
    a.dash === b.dash &&
    a.dashPhase === b.dashPhase &&
    a.fillSpace === b.fillSpace &&
    a.strokeSpace === b.strokeSpace &&
    a.fillCommand === b.fillCommand &&
    a.strokeCommand === b.strokeCommand &&
    a.fillAlpha === b.fillAlpha &&
    a.strokeAlpha === b.strokeAlpha &&
    a.font === b.font &&
    a.fontResName === b.fontResName &&
    a.size === b.size &&
    a.charSpacing === b.charSpacing &&
    a.wordSpacing === b.wordSpacing &&
    a.hScale === b.hScale &&
    a.rise === b.rise &&
    a.leading === b.leading &&
    a.renderMode === b.renderMode &&
    a.lm === b.lm &&
    a.inText === b.inText &&
    a.clip === b.clip &&
    a.clips === b.clips &&
    a.extStates === b.extStates &&
    a.maskBBox === b.maskBBox
  );
}
