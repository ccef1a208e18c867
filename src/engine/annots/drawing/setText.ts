// Sets text as rows of glyphs for a box: a text box, or a field of a form.
import { wrapLine } from '../../../shared/boxText';
import { inDrawnLetters, OUTSIDE_FIELD_FONTS } from '../../../shared/standardLetters';
import { rtlText } from '../../edit/writing/insertText';
import { layoutLine, type LineLayout } from '../../text/shaping/layoutLine';
import type { BoxFonts } from './BoxFonts';

export interface TextSetting {
  fonts: BoxFonts;
  /** The resource name of the standard font that the box asks for, such as "Helv". */
  font: string;
}

export interface Row {
  line: LineLayout;
  /** 0 left, 1 centre, 2 right. */
  align: number;
}

const GRAPHEMES = new Intl.Segmenter();
const UNUSUAL = new RegExp(OUTSIDE_FIELD_FONTS, 'gu');

/** Lays out parts of `line`, in its direction and in the fonts of `whole`. Letters that no font has are left out. */
export function layoutsFor(line: string, { fonts, font }: TextSetting, whole = line): (part: string, size: number) => LineLayout {
  const lineFonts = fonts.forText(inDrawnLetters(whole), font);
  const direction = rtlText(line) ? 'rtl' : 'ltr';
  return (part, size) => {
    const text = inDrawnLetters(part)
      .replace(UNUSUAL, letter => (fonts.canDraw(letter) ? letter : ''))
      .replace(/[\t\r\n]/g, ' ');
    return layoutLine(lineFonts, text, { size, direction });
  };
}

/** Text that runs from right to left begins at the right, as it did while it was typed. */
export function alignOf(line: string, align: number): number {
  return align === 0 && rtlText(line) ? 2 : align;
}

/** From left to right, each with the signs that stand on it or, as Burmese vowels, can't stand alone. */
export function lettersOf(line: string, { fonts, font }: TextSetting): string[] {
  const letters = new Map<number, string>();
  let last = 0;
  for (const { index, segment } of GRAPHEMES.segment(line)) {
    if (!/^\p{M}/u.test(segment)) last = index;
    letters.set(last, (letters.get(last) ?? '') + segment);
  }
  const { visualOrder } = fonts.forText(line, font).bidi.analyse(line, rtlText(line) ? 'rtl' : 'ltr');
  return visualOrder(0, line.length).flatMap(index => letters.get(index) ?? []);
}

export function rowsOf(lines: string[], size: number, align: number, room: number, setting: TextSetting): Row[] {
  const whole = lines.join('\n');
  return lines.flatMap(line => {
    const layout = layoutsFor(line, setting, whole);
    const parts = wrapLine(line, part => layout(part, size).width <= room);
    return parts.map(part => ({ line: layout(part, size), align: alignOf(line, align) }));
  });
}
