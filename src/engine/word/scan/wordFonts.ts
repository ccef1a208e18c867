// The family that a Word file names for a PDF font, and how high Word sets its lines.
import { spokenFamily } from '../../../shared/text/fontNames';
import type { FontInfo } from '../../fonts/types';

export type FontFacts = Pick<FontInfo, 'baseName' | 'serif' | 'fixedPitch' | 'ascent' | 'descent'>;

const STANDS_FOR = {
  Arial: 'helvetica helveticaneue arial arialmt liberationsans arimo nimbussans nimbussansl freesans',
  'Times New Roman': 'times timesroman timesnewroman liberationserif tinos nimbusroman nimbusromanno9l freeserif',
  'Courier New': 'courier couriernew liberationmono cousine nimbusmono nimbusmonops freemono',
  Calibri: 'carlito',
  Cambria: 'caladea',
  Symbol: 'symbol',
  'Segoe UI Symbol': 'zapfdingbats dingbats',
};
const WORD_FONTS = new Map(Object.entries(STANDS_FOR).flatMap(([family, keys]) => keys.split(' ').map(key => [key, family])));

// prettier-ignore
const LINE_HEIGHT = new Map(Object.entries({
  arial: 1.15, timesnewroman: 1.15, couriernew: 1.133, calibri: 1.221, cambria: 1.172, dejavusans: 1.165, dejavuserif: 1.165,
  dejavusansmono: 1.165, notosans: 1.362, notoserif: 1.362, verdana: 1.215, georgia: 1.136, tahoma: 1.207, segoeui: 1.33,
  trebuchetms: 1.161, garamond: 1.12, cairo: 1.875,
}));

/** TeX's own fonts, which no word processor has. */
const TEX_FONTS: [name: RegExp, family: string][] = [
  [/^(NimbusMonL|LMMono|(CM|SF)[A-Z]*TT\d+$)/, 'Courier New'],
  [/^(NimbusSanL|LMSans|(CM|SF)S[SX][A-Z]*\d+$)/, 'Arial'],
  [/^(NimbusRomNo9L|LMRoman|LMMath|(CM|SF)[A-Z]+\d+$)/, 'Times New Roman'],
];
/** What some producers leave behind the name of a family. */
const STYLE_ENDING = /( (Identity [HV]|Bold|Semibold|Regular|Italic|It))+$/;

const keyOf = (family: string) => family.toLowerCase().replace(/[\s_-]+/g, '');

export function wordFont(facts?: FontFacts): { font: string; lineHeight: number } {
  // The font of recognised text has no look of its own.
  const font = facts && !/glyphless/i.test(facts.baseName) ? wordFamily(facts) : 'Arial';
  return { font, lineHeight: LINE_HEIGHT.get(keyOf(font)) ?? ownLineHeight(facts) };
}

function wordFamily({ baseName, fixedPitch, serif }: FontFacts): string {
  const standIn = TEX_FONTS.find(([name]) => name.test(baseName))?.[1];
  const family = standIn ?? (baseName && spokenFamily(baseName)?.replace(STYLE_ENDING, ''));
  if (family) return WORD_FONTS.get(keyOf(family)) ?? family;
  if (fixedPitch) return 'Courier New';
  return serif ? 'Times New Roman' : 'Arial';
}

function ownLineHeight(facts?: FontFacts): number {
  const own = facts ? (facts.ascent - facts.descent) / 1000 : 0;
  return own >= 0.9 && own <= 2.4 ? own : 1.17;
}
