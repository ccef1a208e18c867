// The measures of paper, upright, in points.
import type { PageSize } from './operations/pages';

/** To a hundredth. */
function millimetres(width: number, height: number): PageSize {
  // Multiplying by 7200 instead of 72 gives hundredths to round: 210 mm comes to 59527.56, and so
  // to 595.28 points.
  const points = (value: number) => Math.round((value * 7200) / 25.4) / 100;
  return [points(width), points(height)];
}

/**
 * `satisfies` checks the sizes but keeps the keys, which `PaperName` needs.
 */
export const PAPER = {
  A3: millimetres(297, 420),
  A4: millimetres(210, 297),
  A5: millimetres(148, 210),
  Letter: [612, 792],
  Legal: [612, 1008],
  Tabloid: [792, 1224],
} satisfies Record<string, PageSize>;
export type PaperName = keyof typeof PAPER;
