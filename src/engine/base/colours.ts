// Questions about colours.
import type { Colour } from '../../shared/word/pageLayout';

/** The largest difference in one channel. */
export function colourGap(a: readonly number[], b: readonly number[]): number {
  return Math.max(...a.map((channel, index) => Math.abs(channel - b[index]!)));
}

export const BLACK: Colour = [0, 0, 0];

export const isWhite = (colour: Colour) => colour.every(channel => channel > 0.97);
export const sameColour = (a: Colour, b: Colour) => colourGap(a, b) < 0.02;

/** By the contrast ratio of WCAG 2. */
export function unreadableOnWhite([red, green, blue]: Colour): boolean {
  const linear = (channel: number) => (channel <= 0.03928 ? channel / 12.92 : ((channel + 0.055) / 1.055) ** 2.4);
  const luminance = 0.2126 * linear(red) + 0.7152 * linear(green) + 0.0722 * linear(blue);
  return 1.05 / (luminance + 0.05) < 2;
}
