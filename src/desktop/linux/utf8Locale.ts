// Outside a UTF-8 locale, zenity refuses a name such as "Übersicht.pdf", and the browser cannot read that file.
import { preferredLanguages } from './preferredLanguages';
import { runProgram } from './runProgram';

let variables: Promise<NodeJS.ProcessEnv> | undefined;

/** The variables that give a program such a locale; none when the user's own is one. */
export function utf8Locale(): Promise<NodeJS.ProcessEnv> {
  return (variables ??= userHasUtf8().then(hasUtf8 => {
    const languages = preferredLanguages(process.env).map(tag => tag.replace('-', '_'));
    return hasUtf8 ? {} : { LC_ALL: 'C.UTF-8', LANGUAGE: languages.join(':') };
  }));
}

/** The name alone doesn't tell: a locale that isn't installed counts as plain "C". */
async function userHasUtf8(): Promise<boolean> {
  const outcome = await runProgram('locale', ['charmap']).catch(() => undefined);
  return outcome?.output.trim() === 'UTF-8' && !outcome.complaints;
}
