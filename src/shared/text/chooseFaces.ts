// Which of the computer's faces some text may need, in an edit or where a file only names its font.
import type { FontEntry } from '../files';
import { OUTSIDE_OUR_FONTS } from '../standardLetters';
import { ARABIC_FAMILY, familyKey, LATIN_FAMILIES, type FontName } from './fontNames';

const JAPANESE_NAMES = '(MS|Kozuka|Hiragino) P?(Gothic|Mincho)';
/** Noto's fonts, and most others, are called after their scripts. */
const NAMED_SCRIPTS =
  'Devanagari Bengali Gurmukhi Gujarati Oriya Tamil Telugu Kannada Malayalam Sinhala Lao Myanmar Khmer Armenian Georgian Ethiopic ' +
  'Tibetan Cherokee Canadian_Aboriginal';
const FAMILIES_BY_SCRIPT: [letters: RegExp, families: RegExp][] = [
  [/[\u3040-\u30ff]/, new RegExp(`Noto (Sans|Serif) CJK JP|Yu Gothic|Meiryo|${JAPANESE_NAMES}`, 'i')],
  [/[\uac00-\ud7af]/, /Noto (Sans|Serif) CJK KR|Malgun Gothic/i],
  [/[\u3400-\u9fff]/, /Noto (Sans|Serif) CJK [ST]C|YaHei|SimSun|WenQuanYi|Droid Sans Fallback/i],
  [/\p{Script=Thai}/u, /Thai|Loma|Garuda|Norasi|Sarabun|Tahoma/i],
  ...NAMED_SCRIPTS.split(' ').map((name): [RegExp, RegExp] => [
    new RegExp(`\\p{Script=${name}}`, 'u'),
    new RegExp(name.replace('_', ' '), 'i'),
  ]),
];
const FAMILIES_A_SCRIPT = 2;
/** They have the letters of many scripts, and signs. */
const BROAD_FAMILIES = ['DejaVu Sans', 'FreeSans'];
/** Those that Debian brings along draw a tone mark into the vowel below it: "\u0e17\u0e35\u0e48" reads as another word. */
export const MISPLACES_MARKS = /Noto Looped/i;

/** `listed` holds the faces of each family by its key. */
export function chooseFaces(listed: Map<string, FontEntry[]>, text: string, requests: FontName[]): FontEntry[] {
  const all = [...listed.values()].map(faces => faces[0]!.family);
  const installed = all.toSorted((a, b) => Number(MISPLACES_MARKS.test(a)) - Number(MISPLACES_MARKS.test(b)));
  const isServed = (letter: string) =>
    FAMILIES_BY_SCRIPT.some(([letters, names]) => letters.test(letter) && installed.some(family => names.test(family)));
  const families = [
    ...requests.map(request => request.family),
    ...(/[\u0600-\u06ff]/.test(text) ? [ARABIC_FAMILY, 'Noto Sans Arabic'] : []),
    ...FAMILIES_BY_SCRIPT.flatMap(([letters, names]) =>
      letters.test(text) ? installed.filter(family => names.test(family)).slice(0, FAMILIES_A_SCRIPT) : [],
    ),
    ...([...text].some(letter => OUTSIDE_OUR_FONTS.test(letter) && !isServed(letter)) ? BROAD_FAMILIES : []),
    ...LATIN_FAMILIES,
  ];
  return facesOf(listed, families, requests);
}

/** Of each of the families, a face for the weight and slant of each request. */
export function facesOf(listed: Map<string, FontEntry[]>, families: string[], requests: FontName[]): FontEntry[] {
  const chosen = [...new Set(families)].flatMap(family => {
    const faces = listed.get(familyKey(family));
    return faces ? requests.map(request => faceFor(faces, request)) : [];
  });
  return [...new Set(chosen)];
}

function faceFor(faces: FontEntry[], { bold, italic }: FontName): FontEntry {
  const fits = ({ style }: FontEntry) => /bold|black|demi/i.test(style) === bold && /italic|oblique/i.test(style) === italic;
  return faces.find(fits) ?? faces.find(face => /regular|normal|book/i.test(face.style)) ?? faces[0]!;
}
