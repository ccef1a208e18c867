import { expect, test } from 'vitest';
import { errorText } from './errorText';

test.each([
  new Error('The file is read-only.'),
  'Error: The file is read-only.',
  new Error("Error invoking remote method 'save-file': Error: The file is read-only."),
])('%s', error => {
  expect(errorText(error)).toBe('The file is read-only.');
});
