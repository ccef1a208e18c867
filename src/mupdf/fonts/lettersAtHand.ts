// Finds the letters of a font that a file only names: in the same font, if this computer has it, in those that come with the app, and then
// in any other one.
import { attempt } from '../attempt';
import { GlyphStore } from './GlyphStore';

export interface Looks {
  /** As a file names the font, though only its first 31 letters. */
  name: string;
  bold: boolean;
  serif: boolean;
}

/**
 * Whoever starts the library says how fonts are read. The answer must come at once: MuPDF is drawing the page. Without it, MuPDF draws
 * what it can.
 */
export const fontFiles: {
  /** `address` lies below resources/, or is one of those that `installed` has answered. */
  read?: (address: string) => Uint8Array;
  /** This computer's font of that name, and others that may have the letters. */
  installed?: (name: string, letters: string) => { named: string[]; others: string[] };
} = {};

const BY_SCRIPT: [letters: RegExp, family: string][] = [
  [/\p{Script_Extensions=Arabic}/u, 'NotoNaskhArabic'],
  [/\p{Script=Hebrew}/u, 'NotoSansHebrew'],
  [/\p{Script_Extensions=Devanagari}/u, 'NotoSansDevanagari'],
  [/\p{Script=Thai}/u, 'NotoSansThai'],
];

const programs = new Map<string, Uint8Array>();

function open(address: string): GlyphStore[] {
  const store = attempt(() => {
    const program = programs.get(address) ?? fontFiles.read!(address);
    programs.set(address, program);
    return GlyphStore.of(program);
  });
  return store ? [store] : [];
}

/** Each letter is in the first that has it. `rare` are those that MuPDF lacks; figures, brackets and Latin words may stand beside them. */
export function storesWith(rare: readonly string[], { name, bold, serif }: Looks): GlyphStore[] {
  if (!fontFiles.read) return [];
  const text = rare.join('');
  const style = bold ? 'Bold' : 'Regular';
  const addressOf = (family: string) => `fonts/${family}-${style}.ttf`;
  const ours = BY_SCRIPT.flatMap(([letters, family]) => (letters.test(text) ? [addressOf(family)] : []));
  const installed = attempt(() => fontFiles.installed?.(name, text)) ?? { named: [], others: [] };
  const stores: GlyphStore[] = [];
  let lacking = rare.map(letter => letter.codePointAt(0)!);
  for (const address of [...installed.named, ...ours, ...installed.others]) {
    if (!lacking.length) break;
    for (const store of open(address)) {
      const left = lacking.filter(letter => !store.glyphOf(letter));
      if (left.length < lacking.length) stores.push(store);
      else store.destroy();
      lacking = left;
    }
  }
  if (stores.length) stores.push(...open(addressOf(serif ? 'LiberationSerif' : 'LiberationSans')));
  return stores;
}
