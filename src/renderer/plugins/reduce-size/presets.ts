// The three ready-made ways to make a file smaller.
import type { ReduceSettings } from '../../../shared/reduceSettings';

/**
 * What every preset does alike. Settings in which presets differ belong in their images.
 */
const COMMON = { grayscale: false, subsetFonts: true, removeMetadata: false, removeThumbnails: true, removeAttachments: false };

/**
 * The hints name the same dpi figures as the numbers below them, in words of their own, so the two
 * have to be changed together.
 */
export const PRESETS = {
  'High quality': {
    hint: 'Keeps print quality. Images above 450 dpi go to 300 dpi.',
    images: { thresholdDpi: 450, targetDpi: 300, jpegQuality: 90, convertLossless: false },
  },
  Balanced: {
    hint: 'Good on screen and for office printing. Images above 200 dpi go to 150 dpi.',
    images: { thresholdDpi: 200, targetDpi: 150, jpegQuality: 72, convertLossless: true },
  },
  Smallest: {
    hint: 'For email and upload limits. Images above 120 dpi go to 100 dpi.',
    images: { thresholdDpi: 120, targetDpi: 100, jpegQuality: 60, convertLossless: true },
  },
};

export type Preset = keyof typeof PRESETS;

/**
 * Builds a new object at each call, so a caller's changes don't reach the presets. Balanced gives
 * 200, 150 and 72 with convertLossless on, plus COMMON.
 */
export function settingsOf(preset: Preset): ReduceSettings {
  return { ...COMMON, ...PRESETS[preset].images };
}
