// The faces in which the editor shows text: the document's own, the computer's, and those that come with the app.
import type { PreviewFace } from '../../../../shared/operations/text';
import { ARABIC_FAMILY, fallbackFamily, familyKey, LATIN_FAMILIES } from '../../../../shared/text/fontNames';
import type { TextStyle } from '../../../../shared/text/paragraphs';
import { bundledName, declareBundledFaces, fontLook } from '../../../services/fonts/bundledFaces';
import { familyOfStyle, type SystemFonts } from '../../../services/fonts/SystemFonts';
import { swapKey, type TextSession } from '../session/TextSession';

const LONGEST_WAIT_MILLISECONDS = 3000;

type FontsOfSession = Pick<TextSession, 'faces' | 'fonts' | 'swap' | 'paragraph'>;

const standInFaces = new Map<string, Promise<FontFace | undefined>>();

/** Answers their names by font key. One that can't be loaded is left out. */
export async function addPreviewFaces(programs: PreviewFace[]) {
  const faces: Record<string, string> = {};
  const added: FontFace[] = [];
  for (const program of programs) {
    const isOwn = program.source === 'original';
    const face = await (isOwn ? addFace(program.fontKey, program) : addStandIn(program));
    if (face && isOwn) added.push(face);
    if (face) faces[program.fontKey] = faceName(isOwn ? program.fontKey : program.family);
  }
  return { faces, removeFaces: () => added.forEach(face => document.fonts.delete(face)) };
}

const faceName = (key: string) => `Pellix-PDF-${key.replace(/[^A-Za-z0-9]/g, '-')}`;

async function addFace(key: string, program: PreviewFace): Promise<FontFace | undefined> {
  const face = await new FontFace(faceName(key), program.bytes, fontLook(program)).load().catch(() => undefined);
  if (face) document.fonts.add(face);
  return face;
}

/** It stays for the next editor: a whole font takes long to check, and each change of the window's faces restyles all of it. */
function addStandIn(program: PreviewFace): Promise<FontFace | undefined> {
  const key = [program.family, program.bold, program.italic].join();
  if (!standInFaces.has(key)) standInFaces.set(key, addFace(program.family, program));
  return standInFaces.get(key)!;
}

export function fontStack(style: TextStyle, session: FontsOfSession, system: SystemFonts): string {
  const family = familyOfStyle(style, session.fonts);
  const swap = session.swap?.[swapKey(style)];
  const ownFace = swap?.keepsOwn === false ? undefined : ownFaceFor(style, session);
  const standIns = [system.spelling(family), bundledName(fallbackFamily(family, ''))];
  // A font that stands in for other scripts has Latin letters too, which the edit will not be set in.
  const setsLatin = (name: string) => name === standIns[0] || LATIN_FAMILIES.some(latin => name.endsWith(latin));
  const planned = (swap?.names ?? []).toSorted((a, b) => Number(setsLatin(b)) - Number(setsLatin(a)));
  const names = [ownFace, ...planned, ...standIns, bundledName(ARABIC_FAMILY)].filter(name => name !== undefined);
  return [...new Set(names.map(name => `"${name.replace(/["\\]/g, '')}"`)), 'sans-serif'].join(', ');
}

/** The document's font does not serve for another family or weight, nor an italic one for upright text. */
function ownFaceFor(style: TextStyle, { faces, fonts, paragraph }: FontsOfSession): string | undefined {
  const font = fonts.find(({ key }) => key === style.fontKey);
  const whole = paragraph?.dominantStyle;
  // Letters that are thickened on the page are drawn so here, too.
  const isOwnWeight = font?.bold === style.bold || (whole?.fontKey === font?.key && whole?.bold === style.bold);
  if (!font || !isOwnWeight || (font.italic && !style.italic)) return undefined;
  const { family } = style;
  const isOwnFamily = !family || family === whole?.family || familyKey(family) === familyKey(font.baseName);
  return isOwnFamily ? faces[font.key] : undefined;
}

/** Answers when the faces of all of the session's text are loaded or have failed, and soon enough in any case. */
export async function facesAtHand(session: TextSession, system: SystemFonts): Promise<void> {
  declareBundledFaces();
  const { style, content } = session;
  const styles = [{}, ...new Set(content.marks)].map(marks => ({ ...style, ...marks }));
  // The document's own faces are loaded already, and what stands behind them is fetched when a letter needs it.
  const descriptions = styles
    .filter(shown => session.swap || !ownFaceFor(shown, session))
    .map(shown => {
      const look = fontLook(shown);
      return `${look.style} ${look.weight} 16px ${fontStack(shown, session, system)}`;
    });
  const loads = [...new Set(descriptions)].map(description => document.fonts.load(description, content.text || 'a'));
  await Promise.race([Promise.allSettled(loads), new Promise(resolve => setTimeout(resolve, LONGEST_WAIT_MILLISECONDS))]);
}
