// The user's languages, from the locale's environment variables.

/** "de_AT.UTF-8" becomes "de-AT". The most wanted comes first. */
export function preferredLanguages({ LANGUAGE = '', LC_ALL, LC_MESSAGES, LANG }: NodeJS.ProcessEnv): string[] {
  const locales = [...LANGUAGE.split(':'), LC_ALL || LC_MESSAGES || LANG || ''];
  const tags = locales.flatMap(locale => /^[a-z]{2,3}(_[A-Z]{2})?\b/.exec(locale)?.[0].replace('_', '-') ?? []);
  return [...new Set(tags)];
}
