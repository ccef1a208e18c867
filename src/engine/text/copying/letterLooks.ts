// Which old letter each letter of an edited text takes after, and in what it is to look different.
import type { TextStyle } from '../../../shared/text/paragraphs';
import { colourGap } from '../../base/colours';
import type { PageModel, RGB } from '../../content/model';
import type { FontInfo } from '../../fonts/types';
import { styleOf, type PageParagraph } from '../../paragraphs/runs';
import type { FontWish } from '../fonts/chooseFont';
import { overlaid } from '../layout/defaultStyle';
import { checkedStyle, isOwnStyle, type Source } from '../layout/styles';
import type { TextEdit } from '../layout/textEdit';
import type { OldLetter, OldLine } from './oldLetters';
import type { TypedLetter } from './typedLetters';

export interface LetterLook {
  /** For an old letter itself, else one beside it. */
  like: OldLetter;
  /** How many times as large it is. */
  scale: number;
  /** In points: how much further apart from the next, and how much higher it stands. */
  tracking: number;
  lift: number;
  color?: RGB;
  /** When it is to have another font than its run. */
  font?: { info: FontInfo; wish: FontWish };
}

export function letterLooks(
  model: PageModel,
  edit: TextEdit,
  { lines: pageLines }: PageParagraph,
  lines: readonly OldLine[],
  typed: readonly TypedLetter[],
): LetterLook[] {
  const spanStyles = edit.spans.flatMap(span => Array.from({ length: span.text.length }, () => span.style));
  const sourceOf = ({ glyphs, line }: OldLetter): Source => {
    const { run } = glyphs[0]!;
    return { run, rise: pageLines[line]!.rises?.[run.id] ?? 0 };
  };
  const old = lines.flatMap(line => line.letters);
  const indexOf = new Map(old.map((letter, index) => [letter, index]));
  /** For each letter, the next one that is an old one. */
  const nextOld = new Array<OldLetter | undefined>(typed.length);
  for (let index = typed.length - 1; index >= 0; index--) nextOld[index] = typed[index]!.old ?? nextOld[index + 1];
  let before = -1;
  return typed.map((letter, index) => {
    const spanStyle = spanStyles[letter.at];
    const asked = edit.style || spanStyle ? withoutGaps({ ...edit.style, ...withoutGaps(spanStyle) }) : undefined;
    if (letter.old) {
      before = indexOf.get(letter.old)!;
      return lookFrom(model, letter.old, sourceOf(letter.old), asked);
    }
    const next = nextOld[index];
    const replaced = old[before + 1] === next ? undefined : old[before + 1];
    const candidates = [replaced, old[before], next].filter(candidate => candidate !== undefined);
    // Without a word on its style, a new letter is no footnote's mark.
    const wanted = asked && overlaid(edit.baseStyle, { rise: 0, ...asked });
    const fits = (candidate: OldLetter) =>
      wanted ? isOwnStyle(model, wanted, sourceOf(candidate)) : sourceOf(candidate).rise === 0;
    // Nor is it one of the small capitals beside it.
    const isUsualSize = (candidate: OldLetter) =>
      wanted !== undefined || Math.abs(sourceOf(candidate).run.userSize - edit.baseStyle.size) < 0.01;
    // Between a formula and the text, it belongs to the text.
    const isUsualFont = (candidate: OldLetter) =>
      wanted !== undefined || sourceOf(candidate).run.fontKey === edit.baseStyle.fontKey;
    const like =
      candidates.find(candidate => fits(candidate) && isUsualSize(candidate) && isUsualFont(candidate)) ??
      candidates.find(candidate => fits(candidate) && isUsualSize(candidate)) ??
      candidates.find(fits) ??
      old.find(fits) ??
      candidates[0]!;
    return lookFrom(model, like, sourceOf(like), wanted);
  });
}

function withoutGaps(style: Partial<TextStyle> = {}): Partial<TextStyle> {
  return Object.fromEntries(Object.entries(style).filter(([, value]) => value !== undefined));
}

function lookFrom(model: PageModel, like: OldLetter, source: Source, asked: Partial<TextStyle> | undefined): LetterLook {
  const plain = { like, scale: 1, tracking: 0, lift: 0 };
  if (!asked || isOwnStyle(model, asked, source)) return plain;
  const own = { ...styleOf(model, source.run), rise: source.rise };
  const wanted = checkedStyle(overlaid(own, asked));
  const { bold, italic, family, fontKey } = asked;
  const takesFont = !isOwnStyle(model, withoutGaps({ bold, italic, family, fontKey }), source);
  const info = model.fonts.get(wanted.fontKey ?? '') ?? model.fonts.get(source.run.fontKey)!;
  return {
    ...plain,
    scale: Math.abs(wanted.size - own.size) > 0.01 ? wanted.size / own.size : 1,
    tracking: Math.abs(wanted.charSpacing - own.charSpacing) > 0.001 ? wanted.charSpacing - own.charSpacing : 0,
    lift: Math.abs((wanted.rise ?? 0) - own.rise) > 0.01 ? (wanted.rise ?? 0) - own.rise : 0,
    ...(colourGap(wanted.color, own.color) > 1 / 254 && { color: wanted.color }),
    ...(takesFont && { font: { info, wish: { bold: wanted.bold, italic: wanted.italic, family } } }),
  };
}
