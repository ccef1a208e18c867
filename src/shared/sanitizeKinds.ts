// The kinds of hidden information that sanitising counts and removes.

export const SANITIZE_KEYS = [
  'metadata',
  'javascript',
  'embeddedFiles',
  'hiddenLayers',
  'annotations',
  'formActions',
  'links',
  'thumbnails',
] as const;

export type SanitizeKey = (typeof SANITIZE_KEYS)[number];
/** A kind that is absent is kept. */
export type SanitizeOptions = Partial<Record<SanitizeKey, boolean>>;
export type SanitizeCounts = Record<SanitizeKey, number>;

export function emptyCounts(): SanitizeCounts {
  return Object.fromEntries(SANITIZE_KEYS.map(key => [key, 0])) as SanitizeCounts;
}
