// Whether a Word file has its paragraphs where the text editor reads them.
import type { Paragraph } from '../../../src/shared/text/paragraphs';

/** In words: shorter ones are headings, labels and cells. */
const LEAST_TEXT = 15;

export interface Agreement {
  both: string[];
  onlyEditor: string[];
  onlyWord: string[];
}

/** A line that ends on purpose ends a paragraph in Word. */
export function editorParagraphs(paragraphs: readonly Paragraph[]): string[] {
  return paragraphs.flatMap(({ lines }) => {
    const parts = [''];
    for (const { text, softEnd } of lines) {
      parts[parts.length - 1] += `${text} `;
      if (!softEnd) parts.push('');
    }
    return parts;
  });
}

/** Looks at running text only. */
export function compareParagraphs(editor: readonly string[], word: readonly string[]): Agreement {
  const isText = (text: string) => (text.match(/\p{L}{2,}/gu) ?? []).length >= LEAST_TEXT;
  // Word's numbers of notes and items stand elsewhere, and ligatures without a name are read by their shape there.
  const lettersOf = (text: string) =>
    text
      .replace(/^\s*\(?\p{L}[.)]\s/u, '')
      .normalize('NFKC')
      .replace(/[^\p{L}]|[fil]/gu, '');
  const [here, there] = [editor, word].map(texts => new Map(texts.filter(isText).map(text => [lettersOf(text), text])));
  const [onlyEditor, onlyWord] = [
    [here!, there!],
    [there!, here!],
  ].map(([own, other]) => [...own!].flatMap(([letters, text]) => (other!.has(letters) ? [] : text)));
  return { both: [...here!.keys()].filter(letters => there!.has(letters)), onlyEditor: onlyEditor!, onlyWord: onlyWord! };
}
