// How a file is to be made smaller, and which of such wishes can't be met.

export interface ReduceSettings {
  /** Images that are drawn above this resolution are brought down to `targetDpi`. */
  thresholdDpi: number;
  targetDpi: number;
  jpegQuality: number;
  /** Images that are no JPEG may become one. */
  convertLossless: boolean;
  grayscale: boolean;
  subsetFonts: boolean;
  removeMetadata: boolean;
  removeThumbnails: boolean;
  removeAttachments: boolean;
}

export const TARGET_DPI = { min: 36, max: 1200 };
export const THRESHOLD_DPI = { min: 36, max: 2400 };
export const JPEG_QUALITY = { min: 10, max: 100 };

const isWithin = (value: number, { min, max }: { min: number; max: number }) => value >= min && value <= max;

export function settingsProblem({ thresholdDpi, targetDpi, jpegQuality }: ReduceSettings): string | null {
  if (!isWithin(targetDpi, TARGET_DPI)) return 'Choose a target resolution between 36 and 1200 dpi.';
  if (!isWithin(thresholdDpi, { ...THRESHOLD_DPI, min: targetDpi }))
    return 'The threshold must be at least the target resolution.';
  if (!isWithin(jpegQuality, JPEG_QUALITY)) return 'Choose a JPEG quality between 10 and 100.';
  return null;
}
