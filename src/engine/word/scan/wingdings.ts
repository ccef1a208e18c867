// Writes the tick boxes and marks of Wingdings as the signs that they show: where that font is missing, its letters are empty frames.
import type { WordParagraph } from '../../../shared/word/pageLayout';
import { holdsCentre } from '../../base/boxes';
import { transformRect } from '../../base/geometry';
import type { Glyph, PageModel } from '../../content/model';
import { layoutBasis } from '../../paragraphs/layoutBasis';
import { textRuns } from '../../paragraphs/runs';
import { paragraphText } from '../measures/texts';

const WINGDINGS = /^wingdings(-regular)?$/i;
/** By the letters on whose keys they lie. Bullets are known without. */
const SIGNS: Record<string, string> = {
  l: '●',
  n: '■',
  o: '☐',
  q: '☐',
  r: '☐',
  x: '☒',
  '¡': '○',
  '¨': '☐',
  ü: '✓',
  ý: '☒',
  þ: '☑',
};
const BOX = /[☐☒☑]/;

/** Changes the model, whose forms must be dissolved. Answers the fields without those that a printed box now shows. */
export function writeWingdings(model: PageModel, fields: WordParagraph[]): WordParagraph[] {
  const { userToLayout } = layoutBasis(model);
  const shown = new Set<WordParagraph>();
  for (const run of textRuns(model)) {
    const font = model.fonts.get(run.fontKey);
    const inked = run.glyphs.filter(({ unicode }) => unicode.trim());
    if (!font || !WINGDINGS.test(font.baseName) || run.actualText !== undefined) continue;
    if (!inked.length || !inked.every(signOf)) continue;
    for (const glyph of inked) {
      glyph.unicode = signOf(glyph)!;
      const box = transformRect(glyph.bbox, userToLayout);
      const isOver = (field: WordParagraph) => BOX.test(paragraphText(field)) && holdsCentre(field.bbox, box);
      const field = BOX.test(glyph.unicode) ? fields.find(isOver) : undefined;
      if (!field) continue;
      glyph.unicode = paragraphText(field);
      shown.add(field);
    }
    run.text = run.glyphs.map(({ unicode }) => unicode).join('');
    run.fontKey = `${font.key} as signs`;
    model.fonts.set(run.fontKey, { ...font, key: run.fontKey, baseName: 'ZapfDingbats' });
  }
  return fields.filter(field => !shown.has(field));
}

/** Most files tell the letters of such a font by codes of their own, 0xf000 higher. */
function signOf({ unicode }: Glyph): string | undefined {
  const code = unicode.charCodeAt(0);
  const isLetter = unicode.length === 1 && (code < 0x100 || code >> 8 === 0xf0);
  return isLetter ? SIGNS[String.fromCharCode(code & 0xff)] : undefined;
}
