// Arabic letters have a character for each of their shapes, and some pairs have one of their own.

let forms: Map<string, string> | undefined;

/** The first form of the letters, which is that of a word of its own, as "ﻻ" of "لا". */
export function joinedForm(text: string): string | undefined {
  if (!/^\p{Script=Arabic}/u.test(text)) return undefined;
  if (!forms) {
    forms = new Map();
    for (let codePoint = 0xfefc; codePoint >= 0xfb50; codePoint--) {
      const form = String.fromCodePoint(codePoint);
      forms.set(form.normalize('NFKC'), form);
    }
  }
  return text.length > 1 ? forms.get(text) : undefined;
}
