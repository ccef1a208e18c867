// What the main process and its drive process say to each other.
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
  message: string;
  code?: string;
  cause?: Failure;
}

export function failureFrom(error: unknown): Failure {
  const { message = String(error), code, cause } = error as NodeJS.ErrnoException;
  return { isForUser: error instanceof SaveError, message, code, cause: cause === undefined ? cause : failureFrom(cause) };
}

export function errorFrom({ isForUser, message, code, cause }: Failure): Error {
  const error = new (isForUser ? SaveError : Error)(message, { cause: cause && errorFrom(cause) });
  return code === undefined ? error : Object.assign(error, { code });
}
