// The failures of file work that carry a message for the user.

export class SaveError extends Error {
  override name = 'SaveError';
}

/** The drive may come back, so nothing is known of the file. */
export class SilentDriveError extends SaveError {
  constructor(place: string) {
    super(`The drive ${place} does not answer.`);
  }
}
