// Changes which words the browser marks. It reads its preferences and its word list only at its start; a document can do more.
import type { SpellingMarks } from '../shared/bridgeMessages';

/** The document's own word list. It takes marks away and brings them back at once. */
interface DocumentDictionary {
  addWords(words: string[]): void;
  removeWords(words: string[]): void;
}

let added: string[] = [];
let hiding: CSSStyleSheet | undefined;

export function setSpellingMarks({ shown, addedWords }: SpellingMarks): void {
  hiding ??= adoptHidingSheet();
  hiding.disabled = shown;

  // In a browser without it, added words lose their marks at the next start.
  const dictionary = Reflect.get(document, 'spellCheckCustomDictionary') as DocumentDictionary | undefined;
  dictionary?.removeWords(added.filter(word => !addedWords.includes(word)));
  dictionary?.addWords(addedWords.filter(word => !added.includes(word)));
  added = addedWords;
}

function adoptHidingSheet(): CSSStyleSheet {
  const sheet = new CSSStyleSheet();
  sheet.replaceSync('::spelling-error { text-decoration: none }');
  document.adoptedStyleSheets.push(sheet);
  return sheet;
}
