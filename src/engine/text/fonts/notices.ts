// Tells the user, in one sentence for each wanted family, that another font had to stand in.
import { familyKey, spokenFamily } from '../../../shared/text/fontNames';
import { systemFonts } from './catalogue';
import type { FontChoice, FontSubstitution } from './chooseFont';

function substituteNotice(used: string, { of, lacking }: FontSubstitution): string | undefined {
  if (familyKey(of) === familyKey(used)) return undefined;
  const name = spokenFamily(of);
  const subject = name ? `The font ${name}` : "This document's own font";
  if (lacking) return `${subject} does not have these letters. They use ${used}.`;
  const isHere = systemFonts().some(({ family }) => familyKey(family) === familyKey(of));
  const lack = name ? `is not on this computer${isHere ? ' in this style' : ''}` : 'cannot be used for new text';
  return `${subject} ${lack}. This text now uses ${used}.`;
}

/** Of the families that serve one wish, only the one that sets the most letters is named. */
export function noticesFor(uses: readonly { text: string; font: FontChoice }[]): string[] {
  const wishes = new Map<string, { of: string; served: Map<string, { score: number; lacking: boolean }> }>();
  // A line's end has a font as well, which nobody sees.
  const seen = uses.filter(({ text }) => text.trim() !== '');
  for (const { text, font } of seen) {
    const of = font.instead?.of ?? font.family;
    const wish = wishes.get(familyKey(of)) ?? { of, served: new Map() };
    wishes.set(familyKey(of), wish);
    const { score, lacking } = wish.served.get(font.family) ?? { score: 0, lacking: false };
    const weight = 1000 * (text.match(/\p{L}/gu)?.length ?? 0) + (text.match(/\S/gu)?.length ?? 0);
    wish.served.set(font.family, { score: score + weight, lacking: lacking || font.instead?.lacking === true });
  }
  const substitutions = [...wishes.values()].map(({ of, served }) => {
    const [used, { lacking }] = [...served].sort(([, a], [, b]) => b.score - a.score)[0]!;
    return substituteNotice(used, { of, lacking });
  });
  return [...new Set([...seen.map(({ font }) => font.note), ...substitutions])].filter(notice => notice !== undefined);
}
