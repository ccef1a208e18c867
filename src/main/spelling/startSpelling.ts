// Spelling's part of the start. All of it comes before the browser, which reads its languages and its word list only once.
import { join } from 'node:path';
import type { Desktop } from '../../desktop/types';
import { dictionariesFolder } from '../programFolder';
import { Spelling } from './Spelling';

export async function startSpelling(
  { app, profile, network, spellChecker }: Desktop,
  networkAttempts: string[],
): Promise<Spelling> {
  // Without it the browser doesn't check the text of a field that the page, and not the user, has focused.
  network.appendSwitch('enable-features', 'UnrestrictSpellingAndGrammarForTesting');
  const spelling = new Spelling({
    bundleDir: dictionariesFolder,
    runtimeVersion: app.runtimeVersion,
    profileDir: profile.folder(),
    settingsFile: join(app.userData, 'spelling.json'),
    platform: app.platform,
    systemLanguages: () => app.preferredLanguages(),
    moveProfile: folder => profile.move(folder),
    onFetchAttempt: language => networkAttempts.push(`spelling-dictionary:${language}`),
  });
  await spelling.prepare();
  spelling.attach(spellChecker);
  app.on('will-quit', () => spelling.beforeQuit());
  return spelling;
}
