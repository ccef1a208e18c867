// The one plain sentence of a failure that follows "Text was not changed: " and its like.
import { errorText, WENT_WRONG } from '../../../kit/errorText';

export function plainMessage(error: unknown): string {
  const sentence = errorText(error).trim();
  const isPlain = /^\p{Lu}.*[.!?]$/su.test(sentence) && !/\b(Error|undefined|null|NaN)\b/.test(sentence);
  return isPlain ? sentence : WENT_WRONG;
}
