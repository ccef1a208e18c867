// A single line grows along itself instead of wrapping: which of its ends stays put, and in which frame it is set.
import type { Alignment, TextDirection } from './paragraphs';

/** All are x in layout space. */
export interface GrowthRoom {
  /** The line as it is now. */
  from: number;
  to: number;
  /** How far it may reach. */
  left: number;
  right: number;
  /** Where the text beside it ends on its left, and begins on its right. */
  textLeft?: number;
  textRight?: number;
}

export type GrowthAnchor = 'left' | 'right' | 'centre';

export interface GrowthBox {
  left: number;
  width: number;
  /** The x that stays put. */
  at: number;
}

export function growthAnchor(alignment: Alignment | undefined, direction: TextDirection): GrowthAnchor {
  if (alignment && alignment !== 'justified') return alignment;
  return direction === 'rtl' ? 'right' : 'left';
}

/** The widest frame in which a line that is aligned by the anchor keeps its anchored point. */
export function growthBox({ from, to, left, right }: GrowthRoom, anchor: GrowthAnchor): GrowthBox {
  if (anchor === 'left') return { left: from, width: right - from, at: from };
  if (anchor === 'right') return { left, width: to - left, at: to };
  const at = (from + to) / 2;
  const reach = Math.min(at - left, right - at);
  return { left: at - reach, width: 2 * reach, at };
}
