// Says in a user's words why text can't be changed.
import type { OperationHandler } from '../document/operations';
import { ContentEditError } from '../edit/errors';

const UNSAFE = 'This text is stored in a way that cannot be changed safely.';
const DAMAGED = 'This part of the file is damaged, so its text cannot be changed safely.';
const OUTLINED = 'This text is drawn as an outline or used as a cut-out, so it can only take small corrections in its own font.';
const SEE_THROUGH =
  'This text is see-through or blended with what is under it, so it can only take small corrections in its own font.';
export const ONE_PIECE = 'This text is stored as one piece with other text on the page, so it cannot be changed by itself.';
const UNKNOWN_OPERATOR =
  'This part of the file uses drawing instructions this app does not know, so its text cannot be changed safely.';

/** By the reason of the page model, or the message of a failure. */
const SENTENCES = new Map([
  [
    'Unsupported font, Type3 glyph procedure or unmapped code',
    'Some letters of this text cannot be read from the file, so it cannot be changed.',
  ],
  ['Malformed content cannot be safely edited', DAMAGED],
  ['Unterminated text object', DAMAGED],
  [
    'Text clipping takes effect at ET; edit the complete clipping block',
    'This text is part of a cut-out shape on the page, so it cannot be changed safely.',
  ],
  ['Stroked and clipping text cannot be reflowed', OUTLINED],
  ['Transparent or masked text cannot be reflowed', SEE_THROUGH],
  ['Text inside a transparency group cannot be reflowed', SEE_THROUGH],
  ['Text with a blending mode cannot be reflowed', SEE_THROUGH],
  [
    'Text spans have different clipping or rendering states',
    'Parts of this text are drawn in different ways, so it can only take small corrections in its own font.',
  ],
  ['Edit the complete logical text span', ONE_PIECE],
  ['Invalid paragraph formatting.', 'The size, colour or spacing chosen for this text cannot be used.'],
  ['Invalid paragraph dimensions.', 'The box chosen for this text is too small or too large.'],
  ['Scratch-page object mapping failed.', 'Something went wrong inside the program.'],
]);

const sentenceFor = (message: string) => (message.startsWith('Unknown operator') ? UNKNOWN_OPERATOR : SENTENCES.get(message));

export function plainReason(reason = ''): string {
  return sentenceFor(reason) ?? UNSAFE;
}

/** The same handler, whose failures a user can read. */
export function plainly<Args, Result>(handler: OperationHandler<Args, Result>): OperationHandler<Args, Result> {
  return async (context, args, request) => {
    try {
      return await handler(context, args, request);
    } catch (error) {
      const isWorded = error instanceof ContentEditError || (error instanceof Error && sentenceFor(error.message));
      throw isWorded ? new Error(plainReason(error.message), { cause: error }) : error;
    }
  };
}
