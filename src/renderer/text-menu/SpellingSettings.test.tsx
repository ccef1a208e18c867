// @vitest-environment happy-dom
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, expect, test, vi } from 'vitest';
import type { SpellingPatch, SpellingState } from '../../shared/requests';
import { SpellingSettings } from './SpellingSettings';

const STATE: SpellingState = {
  source: 'bundled',
  enabled: true,
  languages: [
    { code: 'fr', name: 'French', selected: false },
    { code: 'de', name: 'German', selected: true },
  ],
  words: ['Pellix'],
  awaitsRestart: false,
};

// Unmounts the section, so that the next test's search by role finds only its own.
afterEach(cleanup);

async function showSection(state: SpellingState) {
  // Each change stays pending until the test calls its `answer`, so answers can come in any order
  // or not at all.
  const changes: { patch: SpellingPatch; answer(state: SpellingState): void }[] = [];
  const set = (patch: SpellingPatch) => new Promise(answer => changes.push({ patch, answer }));
  vi.stubGlobal('pellix', { spelling: { get: async () => state, set } });
  render(<SpellingSettings />);
  // The section appears only once `get` has answered, so it has to be waited for.
  return { changes, section: await screen.findByRole('region', { name: 'Spelling' }) };
}

test('a change shows at once, and the answer to an earlier one does not undo it', async () => {
  const { changes, section } = await showSection(STATE);
  fireEvent.click(screen.getByLabelText('German'));
  expect(section.textContent).toContain('Tick a language to check spelling. The dictionaries');
  fireEvent.click(screen.getByLabelText('French'));
  fireEvent.click(screen.getByLabelText('Remove Pellix'));
  // The second patch holds only "fr": the tick taken from German already counted, though no answer
  // had come.
  expect(changes.map(({ patch }) => patch)).toEqual([{ languages: [] }, { languages: ['fr'] }, { removeWord: 'Pellix' }]);

  // The first answer still has German ticked and the word in the list. Two changes have followed
  // it, so it is dropped.
  await act(async () => changes[0]!.answer(STATE));
  expect(screen.getByLabelText<HTMLInputElement>('French').checked).toBe(true);
  expect(section.textContent).toContain('None yet.');
  // The third change is the latest, so its answer replaces what is shown, even without an answer
  // to the second.
  await act(async () => changes[2]!.answer({ ...STATE, enabled: false }));
  expect(screen.getByRole<HTMLFieldSetElement>('group', { name: 'Languages' }).disabled).toBe(true);
});

// Each row overrides part of STATE. Both have no languages, so the source alone decides which text
// appears.
test.each<[Partial<SpellingState>, string]>([
  [{ source: 'system', languages: [] }, 'Your Mac checks the spelling'],
  [{ languages: [] }, 'The dictionaries are missing.'],
])('without languages to tick it says why', async (state, text) => {
  expect((await showSection({ ...STATE, ...state })).section.textContent).toContain(text);
});
