// This computer's fonts for the letters that the app's own lack, in headers, watermarks and fields of forms.
import type { FontUse } from '../shaping/layoutLine';
import { chooseFont, type FontChoice, type FontWish } from './chooseFont';

export interface StandIn {
  shaped: FontUse;
  plain: FontUse;
}

export const draws = ({ kind, font }: FontUse, character: string) =>
  kind === 'simple' || font.encodeCharacter(character.codePointAt(0)!) > 0;

/**
 * Adds what is missing for these letters of each word. Where no font has all of a word's, each is looked for by itself. The caller
 * destroys the fonts.
 */
export async function addStandIns(
  standIns: StandIn[],
  lackingInWords: Iterable<string>,
  wish: FontWish,
  load: (choice: FontChoice) => Promise<FontUse>,
): Promise<void> {
  const sought = [...new Set(lackingInWords)].flatMap(lacking => (lacking ? [lacking, ...lacking] : []));
  for (const lacking of sought) {
    if (standIns.some(({ plain }) => [...lacking].every(character => draws(plain, character)))) continue;
    // What no font has is told elsewhere.
    const chosen = await chooseFont(undefined, undefined, lacking, wish).catch(() => undefined);
    if (!chosen) continue;
    // Beside words in Helvetica, it stands on the same line.
    const shaped = { ...(await load(chosen)), heights: undefined };
    standIns.push({ shaped, plain: { ...shaped, shape: undefined } });
  }
}
