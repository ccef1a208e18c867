import { expect, test } from 'vitest';
import { NO_MEMORY } from '../../shared/errorCodes';
import { errorText, WENT_WRONG } from './errorText';

test.each([
  new Error('The file is read-only.'),
  'Error: The file is read-only.',
  new Error("Error invoking remote method 'save-file': Error: The file is read-only."),
])('%s', error => {
  expect(errorText(error)).toBe('The file is read-only.');
});

test.each([
  new Error('ENCRYPTION_DECISION_REQUIRED'),
  new Error('DAMAGED_FILE: no objects found'),
  new TypeError("Cannot read properties of undefined (reading 'id')"),
  new DOMException('The source image could not be decoded.', 'InvalidStateError'),
])('%s is not shown', error => {
  expect(errorText(error)).toBe(WENT_WRONG);
});

test('lack of memory in the window itself is named', () => {
  expect(errorText(new RangeError('Array buffer allocation failed'))).toBe(NO_MEMORY);
});
