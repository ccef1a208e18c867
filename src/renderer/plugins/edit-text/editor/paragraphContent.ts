// A paragraph as the editor's content: its lines, and the style of each run that draws a piece of them.
import { clamp } from '../../../../shared/clamp';
import type { PageFont } from '../../../../shared/operations/text';
import { familyOf } from '../../../../shared/text/fontNames';
import { hasSimulatedItalic } from '../../../../shared/text/ownBoxes';
import type { Paragraph, ParagraphLine, TextStyle } from '../../../../shared/text/paragraphs';
import { joined, NO_MARKS, plainText, type Marks, type StyledText } from './styledText';

/** The paragraph's lines, and a gap for each empty line that was typed into one of our own boxes: those draw nothing. */
export function editorLines({ lines, boxTag, text, leading }: Paragraph): (ParagraphLine | undefined)[] {
  if (!boxTag) return lines;
  return lines.flatMap((line, index) => {
    const above = lines[index - 1];
    const steps = above
      ? Math.round((line.layoutBaseline - above.layoutBaseline) / leading)
      : /^\s*/.exec(text)![0].split('\n').length;
    const gaps = clamp(steps - 1, 0, text.split('\n').length - 1) || 0;
    return [...new Array<undefined>(gaps).fill(undefined), line];
  });
}

export function paragraphContent(paragraph: Paragraph, fonts: PageFont[]): StyledText {
  function lineContent({ stops = {}, ...line }: ParagraphLine): StyledText {
    const { text, marks } = joined(
      line.pieces.map(piece =>
        plainText(piece.text.replace(/[\r\n]/g, ' '), marksOf(line, piece.runId, paragraph.dominantStyle, fonts)),
      ),
    );
    // The space that ends a line often has a font or size of its own, which nobody sees until they type behind it.
    const end = text.trimEnd().length;
    if (end > 0) marks.fill(marks[end - 1]!, end);
    return { text, marks: marks.map((own, offset) => (offset in stops ? { ...own, stop: stops[offset] } : own)) };
  }
  return joined(
    editorLines(paragraph).flatMap((line, index) => [plainText(index > 0 ? '\n' : ''), line ? lineContent(line) : plainText('')]),
  );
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
    bold: font?.bold ?? false,
    italic: Boolean(font?.italic) || hasSimulatedItalic(run),
    charSpacing: run.charSpacing * run.userScale[0],
    ...(rise ? { rise } : {}),
  };
  const lengths = ({ size, charSpacing, color }: TextStyle) => [size, charSpacing, ...color];
  const isAlike = lengths(style).every((value, index) => Math.abs(value - lengths(whole)[index]!) < 1e-3);
  return isAlike && !rise && style.fontKey === whole.fontKey && style.italic === whole.italic ? NO_MARKS : style;
}
