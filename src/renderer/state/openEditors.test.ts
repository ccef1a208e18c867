import { expect, test } from 'vitest';
import type { EngineCall } from '../../shared/engineOperations';
import { commitDrafts, holdDraft, holdEdit, takeText, endEditors, unsentChanges } from './openEditors';

test('a save leaves an editor open, what follows ends it, and neither overtakes the other', async () => {
  const done: string[] = [];
  const step = (name: string) => async () => {
    await Promise.resolve();
    done.push(name);
  };
  const release = holdEdit('a', step('ended'), { save: step('saved') });
  holdEdit('b', step('of another document'));
  // The second save takes what was typed since the first.
  expect(await Promise.all([takeText('a'), takeText('a'), endEditors('a'), endEditors('a')])).toEqual([true, true, true, true]);
  expect(done).toEqual(['saved', 'saved', 'ended']);
  release();
  holdEdit('a', () => false);
  expect(await takeText('a')).toBe(false);
});

test('a copy is told of all that is being typed, drafts included, and a save is not told of drafts', async () => {
  const typed = (text: string): EngineCall[] => [
    { method: 'metadata.set', args: { docId: 'c', info: { Title: text } } as never },
  ];
  const sent: string[] = [];
  holdEdit('c', () => {}, { unsent: () => typed('a box') });
  holdEdit('c', () => {}, { unsent: () => Promise.reject(new Error('No.')) });
  holdEdit('c', () => {});
  holdDraft('c', () => void sent.push('a reply'), { unsent: async () => typed('a reply') });
  expect(await unsentChanges('c')).toEqual([...typed('a box'), ...typed('a reply')]);
  await takeText('c');
  expect(sent).toEqual([]);
  await commitDrafts('c');
  expect(sent).toEqual(['a reply']);
});
