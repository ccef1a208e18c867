// The fonts that come with the app, as faces of the window.
import { bundledFonts } from '../../../shared/text/fontNames';

export const bundledName = (family: string) => `Pellix ${family}`;

export function fontLook({ bold, italic }: { bold: boolean; italic: boolean }) {
  return { weight: bold ? '700' : '400', style: italic ? 'italic' : 'normal' };
}

let areDeclared = false;

/** A file is fetched only when text needs it. */
export function declareBundledFaces(): void {
  if (areDeclared || !document.fonts) return;
  areDeclared = true;
  for (const font of bundledFonts)
    document.fonts.add(new FontFace(bundledName(font.family), `url("${font.address}")`, fontLook(font)));
}
