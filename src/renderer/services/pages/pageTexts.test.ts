import { expect, test } from 'vitest';
import { formatPageRange, friendlyError, rangeError } from './pageTexts';
import { ask, deleteQuestion } from './questions';

test('pages are written as ranges', () => {
  expect([[], [0, 2], [7, 0, 1, 2, 4, 4, 8], [10, 9, 1]].map(formatPageRange)).toEqual(['', '1, 3', '1-3, 5, 8-9', '2, 10-11']);
});

test('a typed range must give a page', () => {
  expect(['', 'even', '2'].map(text => rangeError(text, 1))).toEqual([
    null,
    'Choose at least one page.',
    'Page 2 is outside this document (1-1).',
  ]);
});

test.each([
  ["Error: Error: Error invoking remote method 'read-source': Error: Error: It is gone.", 'It is gone.'],
  ['[{ "code": "too_big" }]', 'That could not be done with these choices. Change them and try again.'],
  ['NOTHING_TO_REMOVE (a warning)', 'There is nothing to remove on these pages.'],
  ['PASSWORD_REQUIRED', 'This file is protected with a password.'],
  ['Error:', 'The pages could not be changed.'],
])('the failure "%s" is told in a sentence', (message, sentence) => {
  expect(friendlyError(new Error(message))).toBe(sentence);
});

test('the delete question lists the pages while that is short', () => {
  const everyOther = Array.from({ length: 30 }, (_, step) => 2 * step);
  expect([[4], [2, 3], everyOther].map(deleteQuestion)).toEqual([
    { title: 'Delete page 5?', detail: 'You can bring it back with Undo (Ctrl+Z).' },
    { title: 'Delete 2 pages?', detail: 'Pages 3-4 will be removed. You can bring them back with Undo (Ctrl+Z).' },
    { title: 'Delete 30 pages?', detail: 'You can bring them back with Undo (Ctrl+Z).' },
  ]);
});

test('a question that is replaced counts as refused', async () => {
  const first = ask({ docId: 'a', title: 'First?', detail: '', action: 'Yes' });
  void ask({ docId: 'a', title: 'Second?', detail: '', action: 'Yes' });
  expect(await first).toBe(false);
});
