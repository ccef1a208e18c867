// Bullets of symbol fonts. Such a font gives its signs private codes, which no other font can show. Of TeX's drawn fonts only
// the places are known, which read as control characters.

export const KNOWN_BULLETS: Record<string, string> = {
  '\uf0b7': '•',
  '\uf0a7': '▪',
  '\uf0d8': '➢',
  '\uf076': '❖',
  '\uf0fc': '✓',
  '\uf06e': '■',
};
const PRIVATE = /[\x80-\x9f\ue000-\uf8ff]/;

/** What a reader sees, or a round bullet where that isn't known. Other signs stay as they are. */
export function shownBullet(sign: string): string {
  return KNOWN_BULLETS[sign] ?? (PRIVATE.test(sign) ? '•' : sign);
}
