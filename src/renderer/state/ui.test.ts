import { expect, onTestFinished, test, vi } from 'vitest';
import type { Journal } from '../../shared/documents';
import { closeNotice, followNotices, notify, renewNotices, request, takeBackToast, toast, toastInTurn, useUI } from './ui';

const DONE: Journal = { steps: ['Redact'], position: 1 };
const UNDONE = { steps: ['Redact'], position: 0, isNewStep: false };

test('a newer toast gets its own seven seconds', () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  toast('First');
  vi.advanceTimersByTime(5000);
  toast('Second');
  vi.advanceTimersByTime(6999);
  expect(useUI.getState().toast).toBe('Second');
  vi.advanceTimersByTime(1);
  expect(useUI.getState().toast).toBe('');
});

test('news from the background waits until the answer on the line has had its time', () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  toast('Redacted 1 area, but check page 3.');
  toastInTurn('No copies are kept.');
  vi.advanceTimersByTime(6999);
  expect(useUI.getState().toast).toBe('Redacted 1 area, but check page 3.');
  vi.advanceTimersByTime(1);
  expect(useUI.getState().toast).toBe('No copies are kept.');
  vi.advanceTimersByTime(7000);
  expect(useUI.getState().toast).toBe('');
});

test('a hint that no longer holds goes, but not the message that came after it', () => {
  toast('Draw a box.');
  takeBackToast('Draw a box.');
  expect(useUI.getState().toast).toBe('');
  toast('Saved.');
  takeBackToast('Draw a box.');
  expect(useUI.getState().toast).toBe('Saved.');
});

test('a notice stays beside every toast until it is closed', () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const notice = { docId: 'a', text: 'The name still stands in 1 bookmark.' };
  notify('a', notice.text);
  toast('Saved.');
  vi.advanceTimersByTime(60_000);
  expect(useUI.getState()).toMatchObject({ toast: '', notices: [notice] });
  closeNotice('a', notice.text);
  expect(useUI.getState().notices).toEqual([]);
});

test.each([
  { why: 'while its step is undone, it is away', then: [{ steps: ['Redact', 'Add note'], position: 0 }], shown: [true] },
  { why: 'a Redo brings it back', then: [UNDONE, { ...DONE, isNewStep: false }], shown: [false] },
  { why: 'it goes with a step that another has replaced', then: [{ steps: ['Add note'], position: 1 }], shown: [] },
  { why: 'also by one of the same name', then: [UNDONE, DONE], shown: [] },
  { why: 'it stays when a save has made the step permanent', then: [{ steps: [], position: 0 }], shown: [undefined] },
])('a notice of an undo step: $why', ({ then, shown }) => {
  notify('a', 'Redacted 1 area.', DONE);
  onTestFinished(() => closeNotice('a', 'Redacted 1 area.'));
  for (const { isNewStep = true, ...journal } of then as (Journal & { isNewStep?: boolean })[]) {
    followNotices('a', { journal }, isNewStep);
  }
  expect(useUI.getState().notices.map(({ isUndone }) => isUndone)).toEqual(shown);
});

const SANITIZED: Journal = { steps: ['Redact', 'Sanitize'], position: 2 };
const AT_REDACT = { steps: ['Redact', 'Sanitize'], position: 1, isNewStep: false };

test.each([
  { why: 'says what is left', then: [], shown: ['In a bookmark.'] },
  { why: 'goes when nothing is', left: '', then: [], shown: [] },
  { why: 'says all again once the later step is undone', then: [AT_REDACT], shown: ['In two places.'] },
  { why: 'and less with a Redo', then: [AT_REDACT, { ...SANITIZED, isNewStep: false }], shown: ['In a bookmark.'] },
  { why: 'or all for good', then: [AT_REDACT, SANITIZED], shown: ['In two places.'] },
  { why: 'goes with its own step', then: [{ ...SANITIZED, position: 0, isNewStep: false }], shown: [] },
  { why: 'says what is left after a save, too', then: [{ steps: [], position: 0 }], shown: ['In a bookmark.'] },
])('a notice of which a later step has ended a part $why', async ({ left = 'In a bookmark.', then, shown }) => {
  onTestFinished(() => useUI.setState({ notices: [] }));
  notify('a', 'In two places.', DONE, async () => left);
  await renewNotices('a', SANITIZED);
  for (const { isNewStep = true, ...journal } of then as (Journal & { isNewStep?: boolean })[]) {
    followNotices('a', { journal }, isNewStep);
  }
  expect(useUI.getState().notices.flatMap(({ text, isUndone }) => (isUndone ? [] : text))).toEqual(shown);
});

test('what two steps have told alike holds until both are undone', () => {
  onTestFinished(() => useUI.setState({ notices: [] }));
  const steps = ['Redact', 'Redact'];
  notify('a', 'See the attached file.', DONE);
  notify('a', 'See the attached file.', { steps, position: 2 });
  const shown = [1, 0].map(position => {
    followNotices('a', { journal: { steps, position } }, false);
    return useUI.getState().notices.some(({ isUndone }) => !isUndone);
  });
  expect(shown).toEqual([true, false]);
});

test('a notice that is closed while it is asked stays away, and one that can’t be asked stays', async () => {
  onTestFinished(() => useUI.setState({ notices: [] }));
  notify('a', 'Closed.', DONE, async text => {
    closeNotice('a', text);
    return 'Back.';
  });
  notify('a', 'Unknown.', DONE, () => Promise.reject(new Error('The engine has ended.')));
  notify('a', 'In two places.', DONE, async () => 'In a bookmark.');
  await renewNotices('a', SANITIZED);
  expect(useUI.getState().notices.flatMap(({ text, isUndone }) => (isUndone ? [] : text))).toEqual([
    'Unknown.',
    'In a bookmark.',
  ]);
});

test('a second question answers the first with nothing, and a late answer to that leaves it standing', async () => {
  const first = request('prompt', 'First?');
  const replaced = useUI.getState().request!;
  const second = request('prompt', 'Second?');
  replaced.resolve('late');
  useUI.getState().request!.resolve('text');
  expect([await first, await second, useUI.getState().request]).toEqual([null, 'text', null]);
});
