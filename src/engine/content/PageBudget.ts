// Bounds what reading one page may cost. A few bytes can ask for much: twelve forms that each draw the next ten times.
import { TOO_COMPLEX } from '../../shared/errorCodes';

/** Far above what real pages need, and low enough that the worker's memory outlasts each of them. */
const LIMITS = {
  /** Of the page's streams, of a form each time it is drawn, of what inline images unpack to, and of texts made from them. */
  bytes: 256 * 2 ** 20,
  /** Read on trial while the end of an inline image is guessed. */
  lookAheadBytes: 32 * 2 ** 20,
  tokens: 12_000_000,
  /** The names, strings, arrays and dictionaries among them, each of which takes the room of thirty numbers. */
  compoundTokens: 3_000_000,
  operations: 1_500_000,
  objects: 200_000,
  warnings: 1_000_000,
  /** Of the strings that are shown: each may become a glyph. */
  textBytes: 1_500_000,
  /** Of the lists that are copied again and again: clips, applied graphics states, marked content, dashes. */
  listEntries: 50_000_000,
  /** Of the character maps and width tables of the page's fonts. */
  fontEntries: 8_000_000,
};

export class PageTooComplexError extends Error {
  /** A page of a scratch document has no id. */
  constructor(pageId: number | undefined) {
    super(pageId === undefined ? TOO_COMPLEX : `${TOO_COMPLEX}:${pageId}`);
  }
}

export class PageBudget {
  private readonly left = { ...LIMITS };

  constructor(private readonly pageId?: number) {}

  spend(kind: keyof typeof LIMITS, amount = 1): void {
    this.left[kind] -= amount;
    if (this.left[kind] < 0) throw new PageTooComplexError(this.pageId);
  }
}
