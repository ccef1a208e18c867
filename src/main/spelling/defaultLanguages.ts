// The languages that are checked until the user chooses some.

const AMERICAN_SPELLING = ['us', 'ph', 'pr', 'gu', 'vi', 'as', 'mp', 'um'];
const ENGLISH = ['en-GB', 'en-US'];

/** `system` holds the system's preferred languages, as tags ("pt-BR") or as names of locales ("en_US.UTF-8"). */
export function defaultLanguages(system: string[], available: string[]): string[] {
  const isAvailable = (code: string) => available.includes(code);
  const codes = new Set(system.flatMap(codesFor).filter(isAvailable));
  return codes.size ? [...codes] : ENGLISH.filter(isAvailable);
}

function codesFor(tag: string): string[] {
  const [language = '', ...rest] = tag.toLowerCase().split(/[-_.@]/);
  const region = rest.find(piece => piece.length === 2);
  if (language === 'pt') return [!region || region === 'br' ? 'pt-BR' : 'pt-PT'];
  if (language !== 'en') return [language];
  if (!region || region === 'ca') return ENGLISH;
  return [AMERICAN_SPELLING.includes(region) ? 'en-US' : 'en-GB'];
}
