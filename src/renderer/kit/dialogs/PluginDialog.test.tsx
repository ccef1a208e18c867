// @vitest-environment happy-dom
import { act, fireEvent, screen } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { openDialog } from './openDialog';
import { dialogOpen, mountDialogRoot, openSharedDialog } from './sharedDialogs';

const titles = () => screen.queryAllByRole('dialog').map(dialog => dialog.getAttribute('aria-label'));

test("a tool's dialog answers its first closing, and leaves nothing behind", async () => {
  let close!: (value: string) => void;
  const answer = openDialog<string>('Export', given => {
    close = given;
    return null;
  });
  await screen.findByRole('dialog');
  close('first');
  close('second');
  expect([await answer, document.body.innerHTML]).toEqual(['first', '']);
});

test('a double-click on a button opens its dialog, and that once', async () => {
  const answers = [openDialog('Export', () => null), openDialog('Export', () => null)];
  await screen.findByRole('dialog');
  fireEvent.mouseDown(document.querySelector('.backdrop')!, { detail: 2 });
  expect(titles()).toEqual(['Export']);
  fireEvent.mouseDown(document.querySelector('.backdrop')!, { detail: 1 });
  expect([await Promise.all(answers), titles()]).toEqual([[undefined, undefined], []]);
});

test('a dialog whose content fails can still be dismissed', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const answer = openDialog('Export', () => {
    throw new Error('Broken');
  });
  fireEvent.keyDown(await screen.findByText('This dialog could not be shown.'), { key: 'Escape' });
  expect(await answer).toBeUndefined();
});

test('shared dialogs close one by one, and all with the last hold on their root', async () => {
  const [releaseFirst, releaseLast] = [mountDialogRoot(), mountDialogRoot()];
  const lower = openSharedDialog('Lower', () => null);
  const upper = openSharedDialog('Upper', close => <button onClick={close}>Done</button>);
  await openSharedDialog('Upper', () => null); // by a double-click
  fireEvent.click(await screen.findByText('Done'));
  await upper;
  releaseFirst();
  releaseFirst();
  expect([titles(), dialogOpen()]).toEqual([['Lower'], true]);
  act(releaseLast);
  await lower;
  expect([document.body.innerHTML, dialogOpen()]).toEqual(['', false]);
});
