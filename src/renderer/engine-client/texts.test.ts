import { expect, test } from 'vitest';
import { errorText } from '../kit/errorText';
import { EngineRestartedError, errorOfReply, pageNotShown, UNEXPLAINED_TEXT, wasCancelled } from './errors';
import { changeName, reopenedText } from './reopenedText';

test.each([
  { text: 'failed: PAGE_TOO_COMPLEX:12 (a warning)', found: { reason: 'too-complex', pageId: 12, code: 'PAGE_TOO_COMPLEX' } },
  { text: 'PAGE_NOT_SHOWN:7 cannot decode jpx', found: { reason: 'undecodable', pageId: 7, code: 'PAGE_NOT_SHOWN' } },
  { text: 'PAGE_NOT_SHOWN', found: { reason: 'undecodable', pageId: undefined, code: 'PAGE_NOT_SHOWN' } },
  { text: 'Zoom is out of range.', found: null },
])('the page error in "$text"', ({ text, found }) => {
  const error = pageNotShown(new Error(text));
  expect(error && { reason: error.reason, pageId: error.pageId, code: error.code }).toEqual(found);
  expect(pageNotShown(error)).toBe(error);
});

test('a plain error reads as its sentence, and a cancel is known with warnings behind it', () => {
  expect(`${new EngineRestartedError()}`).toBe('Pellix PDF had to reopen this file. Please try that again.');
  expect(wasCancelled(new Error('CANCELLED (a warning)'))).toBe(true);
});

test.each([
  { methods: [], undoLost: false, text: '' },
  {
    methods: [],
    undoLost: true,
    text: 'Pellix PDF had to reopen this file. Your changes are kept; Undo starts fresh from here.',
  },
  {
    methods: ['core.redo'],
    undoLost: false,
    text: 'Pellix PDF had to reopen this file. Not applied: an Undo or Redo. Please make that change again.',
  },
  {
    methods: ['annots.create', 'pages.rotate', 'annots.delete', 'erase.area'],
    undoLost: true,
    text: 'Pellix PDF had to reopen this file. Not applied: a comment (2), a change to the pages, a change. Please make those changes again. Undo starts fresh from here.',
  },
])('the notice for $methods, undo lost: $undoLost', ({ methods, undoLost, text }) => {
  expect(reopenedText({ notApplied: methods.map(changeName), undoLost })).toBe(text);
});

test.each([
  ['cannot find page 7 in page tree (format error: cycle)', UNEXPLAINED_TEXT],
  ["Cannot read properties of undefined (reading 'get')", UNEXPLAINED_TEXT],
  ['The box is outside the page. (unknown font (F1); ... repeated 2 times...)', 'The box is outside the page.'],
  ['Singular matrix', UNEXPLAINED_TEXT],
  ['Invalid array length (a warning)', UNEXPLAINED_TEXT],
  ['Unknown or stale object id: 3.1', 'The page has changed. Select the object again.'],
  ['my scan.pdf has no pages.', 'my scan.pdf has no pages.'],
])('of the failure %j the user reads %j', (reply, sentence) => {
  expect(errorText(errorOfReply(reply))).toBe(sentence);
});
