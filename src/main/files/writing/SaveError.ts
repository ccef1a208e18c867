// The failures of file work that carry a message for the user.
import type { SaveFailure } from '../../../shared/files';

interface Options extends ErrorOptions {
  reason?: SaveFailure['reason'];
}

export class SaveError extends Error {
  override name = 'SaveError';
  /** For code, which never reads the message: a better sentence must not change what happens. */
  readonly reason: SaveFailure['reason'] | undefined;

  constructor(message?: string, { reason, ...options }: Options = {}) {
    super(message, options);
    this.reason = reason;
  }
}

/** The drive may come back, so nothing is known of the file. */
export class SilentDriveError extends SaveError {
  constructor(place: string) {
    super(`The drive ${place} does not answer.`, { reason: 'folder' });
  }
}
