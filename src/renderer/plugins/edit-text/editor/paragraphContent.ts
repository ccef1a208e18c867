// A paragraph as the editor's content: its lines, and the style of each run that draws a piece of them.
import type { PageFont } from '../../../../shared/operations/text';
import { familyOf } from '../../../../shared/text/fontNames';
import { hasSimulatedItalic } from '../../../../shared/text/ownBoxes';
import type { Paragraph, ParagraphLine, TextStyle } from '../../../../shared/text/paragraphs';
import { SOFT_END } from '../../../../shared/text/softEnds';
import { joined, NO_MARKS, plainText, sliced, type Marks, type StyledText } from './styledText';

/** Our own boxes have their text as it was typed; any other paragraph has the ends of its lines. */
export function paragraphContent(paragraph: Paragraph, fonts: PageFont[]): StyledText {
  const lines = paragraph.lines.map((line, index) =>
    lineContent(index === 0 ? withNumberStop(line, paragraph) : line, paragraph, fonts),
  );
  if (paragraph.boxTag) return typedText(paragraph.text, joined(lines));
  return joined(
    lines.flatMap((line, index) => {
      if (index === lines.length - 1) return line;
      if (!paragraph.lines[index]!.softEnd) return [line, plainText('\n', line.marks.at(-1))];
      // The end stands for the blank as well: beside it, the caret would stop twice at one place.
      return [sliced(line, 0, line.text.replace(/ +$/, '').length), plainText(SOFT_END, line.marks.at(-1))];
    }),
  );
}

/** The space behind an item's number leads to where its text starts. */
function withNumberStop(line: ParagraphLine, { numberStop, layoutBBox }: Paragraph): ParagraphLine {
  if (!numberStop || !line.text.includes(' ')) return line;
  const fromLineStart = numberStop - (line.layoutBBox[0] - layoutBBox[0]);
  return { ...line, stops: { [line.text.indexOf(' ')]: fromLineStart, ...line.stops } };
}

function lineContent({ stops = {}, ...line }: ParagraphLine, { dominantStyle }: Paragraph, fonts: PageFont[]): StyledText {
  const { text, marks } = joined(
    line.pieces.map(piece => plainText(piece.text.replace(/[\r\n]/g, ' '), marksOf(line, piece.runId, dominantStyle, fonts))),
  );
  // The space that ends a line often has a font or size of its own, which nobody sees until they type behind it.
  const end = text.trimEnd().length;
  if (end > 0) marks.fill(marks[end - 1]!, end);
  return { text, marks: marks.map((own, offset) => (offset in stops ? { ...own, stop: stops[offset] } : own)) };
}

/** Letter by letter it looks like what is drawn, which has no other letters, but not its line breaks and double blanks. */
function typedText(text: string, drawn: StyledText): StyledText {
  const looks = drawn.marks.filter((_, index) => drawn.text[index]!.trim());
  let letters = 0;
  return {
    text,
    marks: Array.from(
      { length: text.length },
      (_, index) => looks[text[index]!.trim() ? letters++ : letters - 1] ?? looks[0] ?? NO_MARKS,
    ),
  };
}

/** A run that looks like the paragraph as a whole needs none. */
function marksOf(line: ParagraphLine, runId: string, whole: TextStyle, fonts: PageFont[]): Marks {
  const run = line.runs.find(({ id }) => id === runId);
  if (!run) return NO_MARKS;
  const font = fonts.find(({ key }) => key === run.fontKey);
  const rise = line.rises?.[runId];
  const style: TextStyle = {
    fontKey: run.fontKey,
    family: font ? familyOf(font.baseName) : whole.family,
    size: run.userSize,
    color: run.fill,
    bold: Boolean(font?.bold || run.isThickened),
    italic: Boolean(font?.italic) || hasSimulatedItalic(run),
    charSpacing: run.charSpacing * run.userScale[0],
    ...(rise ? { rise } : {}),
  };
  const lengths = ({ size, charSpacing, color }: TextStyle) => [size, charSpacing, ...color];
  const isAlike = lengths(style).every((value, index) => Math.abs(value - lengths(whole)[index]!) < 1e-3);
  const isSameFace = (['fontKey', 'bold', 'italic'] as const).every(field => style[field] === whole[field]);
  return isAlike && !rise && isSameFace ? NO_MARKS : style;
}
