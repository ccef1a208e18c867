// The style of text that has none of its own, and what is laid over it.
import type { TextStyle } from '../../../shared/text/paragraphs';

export const defaultStyle: TextStyle = {
  family: 'Carlito',
  size: 12,
  color: [0, 0, 0],
  bold: false,
  italic: false,
  charSpacing: 0,
};

/** Later styles win, wherever they say something. */
export function overlaid(base: TextStyle, ...styles: (Partial<TextStyle> | undefined)[]): TextStyle {
  const said = styles.flatMap(style => Object.entries(style ?? {})).filter(([, value]) => value !== undefined);
  return { ...base, ...Object.fromEntries(said) };
}
