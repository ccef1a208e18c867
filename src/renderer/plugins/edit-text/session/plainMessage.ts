// The one plain sentence of a failure that follows "Text was not changed: " and its like.
import { errorText } from '../../../kit/errorText';

export function plainMessage(error: unknown): string {
  // The engine appends its notes in brackets.
  const sentence = errorText(error)
    .trim()
    .replace(/\. \(.*\)$/s, '.');
  const isPlain = /^\p{Lu}.*[.!?]$/su.test(sentence) && !/\b(Error|undefined|null|NaN)\b/.test(sentence);
  return isPlain ? sentence : 'Something went wrong inside the program.';
}
