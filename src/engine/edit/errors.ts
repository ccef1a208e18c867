// Why an edit of a page's content is refused. Whoever catches one abandons the change that it happened in.
import type { Capability } from '../../shared/operations/objects';

export class ContentEditError extends Error {
  override name = 'ContentEditError';
}

export class StaleObjectError extends ContentEditError {
  override name = 'StaleObjectError';

  constructor(id: string) {
    super(`Unknown or stale object id: ${id}`);
  }
}

export class UnsupportedEditError extends ContentEditError {
  override name = 'UnsupportedEditError';

  constructor(
    readonly operation: Capability,
    readonly objectId: string,
    reason: string,
  ) {
    super(reason);
  }
}

export class GlyphPositionError extends ContentEditError {
  override name = 'GlyphPositionError';

  constructor() {
    super('Glyphs outside the changed range moved by more than 0.01 pt; abandon the journal operation');
  }
}
