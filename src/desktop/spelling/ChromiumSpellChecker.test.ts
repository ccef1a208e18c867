import { expect, test, vi } from 'vitest';
import { putFiles, textIn } from '../../../test/support/folderContent';
import { temporaryFolder } from '../../../test/support/temporaryFolder';
import { dictionariesFolder, threadScript } from '../../main/programFolder';
import { ChromiumSpellChecker } from './ChromiumSpellChecker';
import { Suggester } from './Suggester';

const WORDS = 'Default/Custom Dictionary.txt';
const FILES = { thread: threadScript('hunspell'), wordLists: dictionariesFolder };
const suggester = new Suggester(FILES);

function checkerFor(languages: string[], words = '') {
  const profile = temporaryFolder();
  putFiles(profile, { 'Dictionaries/en-US-10-2.bdic': '', 'Dictionaries/de-DE-3-0.bdic': '', [WORDS]: words });
  const checker = new ChromiumSpellChecker(() => profile, suggester);
  checker.setLanguages(languages);
  checker.setEnabled(true);
  return { checker, profile };
}

test('the browser is never given a language whose dictionary it would fetch, and finds English under either name', () => {
  const { checker, profile } = checkerFor(['de', 'fr']);
  const onDownload = vi.fn();
  checker.on('download-begins', onDownload);
  expect(checker.preferencesAtStart()).toMatchObject({ 'spellcheck.dictionaries': ['de'] });
  expect(onDownload.mock.calls).toEqual([['fr']]);
  expect(textIn(profile, 'Dictionaries/en-US-10-1.bdic')).toBe('');
});

test("the word list is the browser's own file, and takes only what the browser would keep", async () => {
  const { checker, profile } = checkerFor([], 'old\nchecksum_v1 = 0123');
  const added = ['neu', 'old', 'two\nlines', 'ä'.repeat(50)].map(word => checker.addWord(word));
  expect(added).toEqual([true, false, false, false]);
  expect(textIn(profile, WORDS)).toBe('old\nneu\n');
});

test.each<[string, (checker: ChromiumSpellChecker) => unknown, boolean]>([
  ['an added word', checker => checker.addWord('new'), false],
  ['switching off', checker => checker.setEnabled(false), false],
  ['another order of the languages', checker => checker.setLanguages(['en-US', 'de']), false],
  ['other languages', checker => checker.setLanguages(['de']), true],
  ['taking back a word of the last run', checker => checker.removeWord('old'), true],
])('whether %s waits for the next start', (_, change, waits) => {
  const { checker } = checkerFor(['de', 'en-US'], 'old\n');
  checker.preferencesAtStart();
  change(checker);
  expect(checker.awaitsRestart()).toBe(waits);
});

test.each([
  { word: 'recieve', languages: ['en-US'], best: ['receive'] },
  { word: 'Huas', languages: ['en-US', 'de'], best: [expect.any(String), 'Haus'] },
  { word: 'ksiązka', languages: ['pl'], best: ['książka'] },
  { word: 'книгамми', languages: ['en-US', 'ru'], best: ['книгами'] },
  { word: 'Pelix', languages: ['en-US'], best: ['Pellix'] },
  { word: 'Pellix', languages: ['en-US'], best: null },
  { word: 'isn’t', languages: ['en-US'], best: null },
  { word: 'ﬁnal', languages: ['en-US'], best: null },
  { word: 'Straße', languages: ['en-US', 'de'], best: null },
  { word: 'книгамми', languages: ['en-US'], best: null },
])('suggestions for $word in $languages', async ({ word, languages, best }) => {
  const suggestions = await suggester.ask({ word, languages, accepted: ['Pellix'] });
  expect(suggestions && suggestions.slice(0, best?.length)).toEqual(best);
});

test('a thread that fails answers all the same, and is replaced', async () => {
  const suggester = new Suggester(FILES);
  vi.spyOn(console, 'error').mockImplementation(() => {});
  expect(await suggester.ask({ word: 'recieve', languages: ['xx'], accepted: [] })).toBeNull();
  expect(await suggester.ask({ word: 'recieve', languages: ['en-US'], accepted: [] })).toContain('receive');
});
