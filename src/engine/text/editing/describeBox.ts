// What is stored of a text box, so that it is found again as it was written.
import type { Alignment } from '../../../shared/text/paragraphs';
import { directionOf } from '../layout/layoutParagraph';
import type { TextEdit } from '../layout/textEdit';
import type { PageState } from '../pageState';
import { layoutBasis } from '../../paragraphs/layoutBasis';
import { stoodPlaces, storedBoxes, type TextBoxMeta } from '../../paragraphs/storedBoxes';

/** In layout space. */
export interface WrittenBox {
  left: number;
  right: number;
  lastBaseline: number;
  leading: number;
  alignment: Alignment;
  numberStop?: number;
  /** It is as wide as its text. */
  autoWidth: boolean;
}

export function describeBox({ pdf, index, model }: PageState, edit: TextEdit, written: WrittenBox): TextBoxMeta {
  const { paragraph, frame, baseStyle, stored } = edit;
  const { left, right, lastBaseline, leading, alignment, numberStop, autoWidth } = written;
  const { turn } = layoutBasis(model);
  return {
    turn: turn || undefined,
    bbox: [left, frame[1], right, Math.max(frame[3], lastBaseline + 0.3 * baseStyle.size)],
    stood: paragraph && (stoodPlaces(storedBoxes(pdf, index), turn).get(paragraph.id) ?? frame),
    leading,
    hangingIndent: paragraph?.hangingIndent,
    numberStop,
    alignment,
    direction: directionOf(edit),
    text: stored,
    autoWidth,
  };
}
