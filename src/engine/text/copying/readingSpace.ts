// The space in which letters are copied: layout space, but turned round for a paragraph that reads from right to left. So all
// lines begin at their left, and a glyph's origin lies where its letter begins or, turned round, where it ends.
import { concat, invert, type Matrix } from '../../base/geometry';
import type { TextDirection } from '../../../shared/text/paragraphs';
import type { LayoutBasis } from '../../paragraphs/layoutBasis';

export interface ReadingSpace {
  fromUser: Matrix;
  toUser: Matrix;
  isTurned: boolean;
}

export function readingSpace({ userToLayout }: LayoutBasis, direction: TextDirection): ReadingSpace {
  const isTurned = direction === 'rtl';
  const fromUser = isTurned ? concat(userToLayout, [-1, 0, 0, 1, 0, 0]) : userToLayout;
  return { fromUser, toUser: invert(fromUser), isTurned };
}

/** Both ways: the left and right end of something, in layout space and in reading space. */
export function turnedEnds([left, right]: [left: number, right: number], isTurned: boolean): [left: number, right: number] {
  return isTurned ? [-right, -left] : [left, right];
}
