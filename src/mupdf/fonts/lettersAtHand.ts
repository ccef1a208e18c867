// Which font programs have the letters of a text: those that come with the app.

export interface Looks {
  /** As a file names the font, though only its first 31 letters. */
  name: string;
  bold: boolean;
  serif: boolean;
}

/**
 * Reads a file that lies below resources/. Whoever starts the library says how, and it must answer at once: MuPDF is drawing the page.
 * Without it, MuPDF draws what it can.
 */
export const fontFiles: { read?: (address: string) => Uint8Array } = {};

const BY_SCRIPT: [letters: RegExp, regular: string, bold?: string][] = [
  [/\p{Script_Extensions=Arabic}/u, 'NotoNaskhArabic-Regular', 'NotoNaskhArabic-Bold'],
  [/\p{Script=Hebrew}/u, 'NotoSansHebrew-Regular'],
  [/\p{Script_Extensions=Devanagari}/u, 'NotoSansDevanagari-Regular'],
  [/\p{Script=Thai}/u, 'NotoSansThai-Regular'],
];

const read = new Map<string, Uint8Array>();

/** The preferred one first. For figures, brackets and Latin words the last. None when no font here has any letter of the text's script. */
export function programsWith(text: string, { bold, serif }: Looks): Uint8Array[] {
  const names = BY_SCRIPT.flatMap(([letters, regular, ofBold]) => (letters.test(text) ? [(bold && ofBold) || regular] : []));
  if (!names.length || !fontFiles.read) return [];
  return [...names, `Liberation${serif ? 'Serif' : 'Sans'}-${bold ? 'Bold' : 'Regular'}`].map(name => {
    const program = read.get(name) ?? fontFiles.read!(`fonts/${name}.ttf`);
    read.set(name, program);
    return program;
  });
}
