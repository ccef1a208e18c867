// What the main process and its drive process say to each other.
import type { SaveFailure } from '../../../shared/files';
import { SaveError } from '../writing/SaveError';

export interface DriveCall {
  id: number;
  work: string;
  args: unknown[];
}
export interface DriveAnswer {
  id: number;
  value?: unknown;
  failure?: Failure;
}

/** An error would lose its class and its code on the way. */
interface Failure {
  isForUser: boolean;
  reason?: SaveFailure['reason'];
  message: string;
  code?: string;
  cause?: Failure;
}

export function failureFrom(error: unknown): Failure {
  const { message = String(error), code, cause } = error as NodeJS.ErrnoException;
  const isForUser = error instanceof SaveError;
  const reason = isForUser ? error.reason : undefined;
  return { isForUser, reason, message, code, cause: cause === undefined ? cause : failureFrom(cause) };
}

export function errorFrom({ isForUser, reason, message, code, cause: failure }: Failure): Error {
  const cause = failure && errorFrom(failure);
  const error = isForUser ? new SaveError(message, { reason, cause }) : new Error(message, { cause });
  return code === undefined ? error : Object.assign(error, { code });
}
