// An edit as the window asks for it, brought into layout space and joined with what the page knows of its paragraph.
import type { NewTextBox, TextEditRequest } from '../../../shared/operations/text';
import { normaliseFontName } from '../../../shared/text/fontNames';
import type { GrowthRoom } from '../../../shared/text/growth';
import type { TextStyle } from '../../../shared/text/paragraphs';
import { asOneLine, IDEOGRAPH, SOFT_END, withoutSoftEnds } from '../../../shared/text/softEnds';
import { UNSPACED } from '../../../shared/text/unspacedWords';
import { invert, point, transformRect, type Rect } from '../../base/geometry';
import { pick, type PageState } from '../pageState';
import { layoutBasis } from '../../paragraphs/layoutBasis';
import type { PageParagraph } from '../../paragraphs/runs';
import { boxGrowthFrame, growsAlongLine, growthFrame } from '../../paragraphs/growthRoom';
import { defaultStyle, overlaid } from './defaultStyle';

export interface TextEdit extends Pick<TextEditRequest, 'spans' | 'style' | 'width' | 'alignment' | 'leading'> {
  /** None for a new box. */
  paragraph?: PageParagraph;
  /** The spans' texts, joined. Blanks stand at the soft ends of old lines, so that words may flow on. */
  text: string;
  /** The same as it came, with its soft ends; and as it is stored, where those are blanks. */
  typed: string;
  stored: string;
  /** Of text that has no style of its own. */
  baseStyle: TextStyle;
  frame: Rect;
  firstBaseline: number;
  /** When the text grows along its line, instead of wrapping at a width. */
  growth?: GrowthRoom;
  /** No word flows on into another line. */
  keepsLines?: true;
}

/** The same edit with each old line for itself. */
export const lineByLine = (edit: TextEdit): TextEdit => ({
  ...edit,
  typed: edit.typed.replaceAll(SOFT_END, '\n'),
  keepsLines: true,
});

/** Where two words, or the parts of one, would meet without a blank: there the old line still ends. */
const END_IN_WORD = new RegExp(`(?<=[-\\u00ad\\u2010\\u2013\\u2014/]|${IDEOGRAPH.source})${SOFT_END}`, 'gu');

/** Where words meet that have no blanks between them: they flow on. */
const END_BETWEEN_WORDS = new RegExp(`(?<=${UNSPACED.source}\\u200b?)${SOFT_END}(?=${UNSPACED.source})`, 'gu');

export function textEdit(state: PageState, request: TextEditRequest): TextEdit {
  const { paragraphId, box, width, alignment, leading } = request;
  const paragraph = paragraphId === undefined ? undefined : pick(state, paragraphId);
  const typed = request.spans.map(span => span.text).join('');
  // One unit for one, so that places in the text stay.
  const inLines = typed.replace(END_IN_WORD, '\n').replace(END_BETWEEN_WORDS, '\u200b').replaceAll(SOFT_END, ' ');
  const text = paragraph?.boxTag ? asOneLine(typed) : inLines;
  let end = 0;
  const spans = request.spans.map(span => {
    const start = end;
    end += span.text.length;
    return { text: text.slice(start, end), style: span.style && withNamedStyle(span.style) };
  });
  const style = request.style && withNamedStyle(request.style);
  const baseStyle = overlaid(defaultStyle, paragraph?.dominantStyle, style);
  const common = { spans, style, alignment, leading, baseStyle, text, typed, stored: withoutSoftEnds(typed) };
  if (paragraph) return { ...common, paragraph, ...placeOfParagraph(state, paragraph, width) };
  if (box) return { ...common, ...placeOfBox(state, box, baseStyle.size) };
  throw new Error('A paragraph or new text box is required.');
}

/** A family such as "Helvetica-Bold" asks for its style. */
function withNamedStyle<Style extends Partial<TextStyle>>(style: Style): Style {
  const { bold, italic } = normaliseFontName(style.family ?? '');
  return { ...style, ...(bold && { bold }), ...(italic && { italic }) };
}

type Place = Pick<TextEdit, 'frame' | 'firstBaseline' | 'width' | 'growth'>;

function placeOfParagraph({ model, paragraphs }: PageState, paragraph: PageParagraph, width: number | undefined): Place {
  const growth = width === undefined && growsAlongLine(paragraph) ? growthFrame(model, paragraphs, paragraph) : undefined;
  // Empty lines at the top of an own box draw nothing, and are typed again.
  const emptyLines = paragraph.boxTag ? /^\s*/.exec(paragraph.text)![0].split('\n').length - 1 : 0;
  const firstBaseline = paragraph.lines[0]!.layoutBaseline - emptyLines * paragraph.leading;
  return { frame: paragraph.layoutBBox, firstBaseline, width, growth };
}

export function placeOfBox({ model, paragraphs }: PageState, { bbox, baseline, autoWidth }: NewTextBox, size: number): Place {
  const pageToLayout = invert(layoutBasis(model).layoutToPage);
  const frame = transformRect(bbox, pageToLayout);
  const firstBaseline = baseline ? point(baseline, pageToLayout)[1] : frame[1] + size;
  if (autoWidth) return { frame, firstBaseline, growth: boxGrowthFrame(model, paragraphs, frame[0], size) };
  return { frame, firstBaseline, width: frame[2] - frame[0] };
}
