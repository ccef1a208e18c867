// Cuts an edit's text into stretches of one style, script and bidirectional level, and chooses a font for each.
import type { PDFDocument } from 'mupdf';
import { WITH_SIGNS_AROUND } from '../../../shared/text/indic';
import type { TextStyle } from '../../../shared/text/paragraphs';
import type { PageModel } from '../../content/model';
import { chooseFont, type FontChoice } from '../fonts/chooseFont';
import { CJK } from '../../base/scripts';
import { hasSerifs } from '../shaping/drawnStyles';
import { loadShaper } from '../shaping/shape';
import type { StyledText } from './styles';

export interface Segment {
  text: string;
  /** Where it begins in the whole text. */
  start: number;
  style: TextStyle;
  level: number;
  font: FontChoice;
}
type Stretch = Omit<Segment, 'font'>;
const SIGN = /[\p{P}\p{S}]/gu;
const SIGN_APART = /([\p{P}\p{S}])/u;

type Script = 'arabic' | 'cjk' | 'withSigns' | 'other';

export async function segmentsOf(
  pdf: PDFDocument,
  model: PageModel,
  texts: StyledText[],
  levels: Uint8Array,
): Promise<Segment[]> {
  const shaper = await loadShaper();
  const choose = ({ text, style }: Stretch) => {
    const info = model.fonts.get(style.fontKey ?? '');
    return chooseFont(pdf, info, text.replaceAll('\n', ''), { ...style, serif: info && hasSerifs(pdf, model, info) });
  };

  const fonts = new Map<Stretch, FontChoice>();
  const stretches: Stretch[] = [];
  for (const stretch of stretchesOf(texts, levels)) {
    if (!/\p{L}/u.test(stretch.text)) stretches.push(stretch);
    else {
      const font = await choose(stretch).catch(error => {
        const words = stretch.text.replace(SIGN, '');
        if (words === stretch.text) throw error;
        return choose({ ...stretch, text: words });
      });
      for (const part of withSignsApart(stretch, sign => !shaper.supports(font.program, sign))) {
        stretches.push(part);
        if (/\p{L}/u.test(part.text)) fonts.set(part, font);
      }
    }
  }

  // Digits, signs and spaces take the font of the words around them where they can.
  for (const [index, stretch] of stretches.entries()) {
    if (fonts.has(stretch)) continue;
    const isKin = (other: Stretch) => fonts.has(other) && haveSameWish(other.style, stretch.style);
    const neighbours = [stretches.slice(0, index).findLast(isKin), stretches.slice(index).find(isKin)];
    const borrowed = neighbours
      .map(other => other && fonts.get(other))
      .find(font => font && shaper.supports(font.program, stretch.text));
    fonts.set(stretch, borrowed ?? (await choose(stretch)));
  }
  return stretches.map(stretch => ({ ...stretch, font: fonts.get(stretch)! }));
}

/** Fonts for Arabic may have no brackets. */
function withSignsApart(stretch: Stretch, isLacking: (sign: string) => boolean): Stretch[] {
  const lacking = new Set(stretch.text.match(SIGN)?.filter(isLacking));
  if (!lacking.size) return [stretch];
  const parts: Stretch[] = [];
  let start = stretch.start;
  for (const text of stretch.text.split(SIGN_APART)) {
    const last = parts.at(-1);
    if (last && lacking.has(text) === lacking.has(last.text.slice(-text.length))) last.text += text;
    else if (text) parts.push({ ...stretch, text, start });
    start += text.length;
  }
  return parts;
}

function haveSameWish(a: TextStyle, b: TextStyle): boolean {
  return a.fontKey === b.fontKey && a.family === b.family && a.bold === b.bold && a.italic === b.italic;
}

function stretchesOf(texts: StyledText[], levels: Uint8Array): Stretch[] {
  const segmenter = new Intl.Segmenter();
  const clusters = texts.flatMap(({ text, style }) =>
    Array.from(segmenter.segment(text), ({ segment }) => ({ text: segment, style })),
  );
  const stretches: Stretch[] = [];
  let script = clusters.map(({ text }) => scriptOf(text)).find(Boolean);
  let start = 0;
  for (const { text, style } of clusters) {
    const last = stretches.at(-1);
    const level = levels[start]!;
    const ownScript = scriptOf(text) ?? (script === 'arabic' && /[!-~]/.test(text) ? 'other' : script);
    if (last?.style === style && last.level === level && ownScript === script) last.text += text;
    else stretches.push({ text, start, style, level });
    script = ownScript;
    start += text.length;
  }
  return stretches;
}

/** None for signs and spaces, which go with the text before them, but for the keyboard's, which many Arabic fonts lack. */
function scriptOf(cluster: string): Script | undefined {
  if (/\p{Script_Extensions=Arabic}/u.test(cluster)) return 'arabic';
  if (CJK.test(cluster)) return 'cjk';
  if (WITH_SIGNS_AROUND.test(cluster)) return 'withSigns';
  return /[\p{L}\p{N}]/u.test(cluster) ? 'other' : undefined;
}
