// A paragraph as the editor's content: its lines, and the style of each run that draws a piece of them.
import type { PageFont } from '../../../../shared/operations/text';
import { familyOf } from '../../../../shared/text/fontNames';
import { hasSimulatedItalic } from '../../../../shared/text/ownBoxes';
import type { Paragraph, ParagraphLine, TextStyle } from '../../../../shared/text/paragraphs';
import { joined, NO_MARKS, plainText, type Marks, type StyledText } from './styledText';

export function paragraphContent({ lines, dominantStyle }: Paragraph, fonts: PageFont[]): StyledText {
  const pieces = (line: ParagraphLine) =>
    line.pieces.map(({ text, runId }) => plainText(text.replace(/[\r\n]/g, ' '), marksOf(line, runId, dominantStyle, fonts)));
  return joined(lines.flatMap((line, index) => (index > 0 ? [plainText('\n'), ...pieces(line)] : pieces(line))));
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
