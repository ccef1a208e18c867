// Writes the tick boxes and marks of Wingdings, and what Symbol has under codes of its own, as the signs that they show: where the
// font is missing, its letters are empty frames or nothing.
import { KNOWN_BULLETS } from '../../../shared/bullets';
import { signOfSymbol } from '../../../shared/text/symbolFont';
import type { WordParagraph } from '../../../shared/word/pageLayout';
import { holdsCentre } from '../../base/boxes';
import { distance, transformRect } from '../../base/geometry';
import { stretches } from '../../base/groups';
import type { Glyph, PageModel, TextRun } from '../../content/model';
import { layoutBasis } from '../../paragraphs/layoutBasis';
import { retell, textRuns } from '../../paragraphs/runs';
import { paragraphText } from '../measures/texts';
import { UNREAD } from '../../letters/unknownSigns';

const WINGDINGS = /^wingdings(-regular)?$/i;
/** By the letters on whose keys they lie. */
const SIGNS: Record<string, string> = {
  l: '●',
  n: '■',
  o: '☐',
  q: '☐',
  r: '☐',
  x: '☒',
  // As InDesign calls a bullet.
  y: '•',
  '¡': '○',
  '¨': '☐',
  // Office programs write "-->" so.
  ß: '←',
  à: '→',
  á: '↑',
  â: '↓',
  è: '➔',
  Ø: '➢',
  û: '✗',
  ü: '✓',
  ý: '☒',
  þ: '☑',
};
const WINGDINGS_2 = /^wingdings ?2$/i;
const SIGNS_2: Record<string, string> = { '5': '☐', O: '✗', P: '✓', Q: '☒', R: '☑', S: '☒', T: '☒', '¢': '■', '£': '☐' };
/** A sign that nobody can tell is a box, too, where a field lies over it. */
const BOX = new RegExp(`[☐☒☑□▢❏❑❒${UNREAD}]`);

/** The blank of a font of signs. */
const SIGN_BLANK = '\uf020';

/** Windows draws its boxes to tick with letters of this font, one over the other: the ground, four edges, and the tick. */
const MARLETT = /^marlett$/i;
/** In text sizes. */
const SAME_PLACE = 0.1;
const MARLETT_SIGNS: [letters: RegExp, sign: string][] = [
  [/^(?=.*[c-f]).*b/, '☑'],
  [/[c-f]/, '☐'],
  [/^(?=.*[j-m]).*i/, '◉'],
  [/[j-m]/, '○'],
];

/**
 * Changes the model, whose forms must be dissolved. Answers the fields without those that a printed box, of whatever font, now
 * shows.
 */
export function writeWingdings(model: PageModel, fields: WordParagraph[]): WordParagraph[] {
  const { userToLayout } = layoutBasis(model);
  const shown = new Set<WordParagraph>();
  const runs = textRuns(model);
  joinMarlett(runs, model);
  for (const [index, run] of runs.entries()) {
    const before = runs[index - 1];
    const font = model.fonts.get(run.fontKey);
    for (const glyph of run.glyphs) if (glyph.unicode === SIGN_BLANK) glyph.unicode = ' ';
    run.text = run.text.replaceAll(SIGN_BLANK, ' ');
    const inked = run.glyphs.filter(({ unicode }) => unicode.trim());
    if (!font || run.actualText !== undefined) continue;
    const readIn = READERS.find(([name]) => name.test(font.baseName))?.[1];
    const signOf = (glyph: Glyph) =>
      readIn?.(glyph) ?? signOfSymbol(font.baseName, glyph.unicode) ?? KNOWN_BULLETS[glyph.unicode];
    const isSigns = inked.length > 0 && inked.every(signOf);
    if (isSigns) {
      // InDesign states the letter once more for the blank beside it.
      if (before?.actualText === run.text && !before.text.trim()) before.actualText = undefined;
      for (const glyph of inked) glyph.unicode = signOf(glyph)!;
      showAsSigns(run, model);
    }
    const boxes = fields.length ? inked.filter(({ unicode }) => BOX.test(unicode)) : [];
    for (const glyph of boxes) {
      const box = transformRect(glyph.bbox, userToLayout);
      const field = fields.find(field => BOX.test(paragraphText(field)) && holdsCentre(field.bbox, box));
      if (!field) continue;
      glyph.unicode = paragraphText(field);
      shown.add(field);
    }
    if (isSigns || boxes.length) retell([run]);
  }
  return fields.filter(field => !shown.has(field));
}

function showAsSigns(run: TextRun, { fonts }: PageModel): void {
  const font = fonts.get(run.fontKey)!;
  run.fontKey = `${font.key} as signs`;
  fonts.set(run.fontKey, { ...font, key: run.fontKey, baseName: 'ZapfDingbats' });
}

function joinMarlett(runs: TextRun[], model: PageModel): void {
  const drawn = runs
    .filter(({ fontKey }) => MARLETT.test(model.fonts.get(fontKey)?.baseName ?? ''))
    .flatMap(run => run.glyphs.map(glyph => ({ run, glyph })));
  const areOneSign = (a: Glyph, b: Glyph, { userSize }: TextRun) => distance(a.origin, b.origin) < SAME_PLACE * userSize;
  for (const parts of stretches(drawn, ({ glyph, run }, [first]) => areOneSign(glyph, first!.glyph, run))) {
    const letters = parts.map(({ glyph }) => letterOf(glyph)).join('');
    const sign = parts.length > 1 && MARLETT_SIGNS.find(([pattern]) => pattern.test(letters))?.[1];
    if (!sign) continue;
    parts.forEach(({ glyph }, index) => (glyph.unicode = index ? '' : sign));
    const changed = new Set(parts.map(part => part.run));
    retell(changed);
    for (const run of changed) showAsSigns(run, model);
  }
}

/** Most files tell the letters of such a font by codes of their own, 0xf000 higher. */
const wingdingsIn =
  (signs: Record<string, string>) =>
  (glyph: Glyph): string | undefined =>
    signs[letterOf(glyph)];

function letterOf({ unicode }: Glyph): string {
  const code = unicode.charCodeAt(0);
  const isLetter = unicode.length === 1 && (code < 0x100 || code >> 8 === 0xf0);
  return isLetter ? String.fromCharCode(code & 0xff) : '';
}

const READERS: [name: RegExp, signOf: (glyph: Glyph) => string | undefined][] = [
  [WINGDINGS, wingdingsIn(SIGNS)],
  [WINGDINGS_2, wingdingsIn(SIGNS_2)],
];
