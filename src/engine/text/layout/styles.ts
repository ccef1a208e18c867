// The style of each stretch of an edit's text: as the user set it, or carried over from the letters that stood there.
import type { TextSpan } from '../../../shared/operations/text';
import { commonEnds } from '../../../shared/text/commonEnds';
import { familyOf, spokenFamily } from '../../../shared/text/fontNames';
import type { TextStyle } from '../../../shared/text/paragraphs';
import { colourGap } from '../../base/colours';
import type { PageModel, TextRun } from '../../content/model';
import type { FontInfo } from '../../fonts/types';
import { fontStyle, styleOf, type PageParagraph } from '../../paragraphs/runs';
import { overlaid } from './defaultStyle';
import type { TextEdit } from './textEdit';

export interface StyledText {
  text: string;
  style: TextStyle;
}

export function checkedStyle(style: TextStyle): TextStyle {
  const { size, charSpacing, color, rise = 0 } = style;
  const isColour = color.length === 3 && color.every(channel => channel >= 0 && channel <= 1);
  if (size >= 1 && size <= 512 && Math.abs(charSpacing) <= 100 && Math.abs(rise) <= 512 && isColour) return style;
  throw new Error('Invalid paragraph formatting.');
}

/** Neighbours of the same style are joined, so that their letters are shaped together. */
export function styledTexts(model: PageModel, edit: TextEdit): StyledText[] {
  const isPlain = !edit.style && edit.spans.every(span => !span.style);
  const spans = edit.paragraph && isPlain ? styledSpans(model, edit.paragraph, edit.text) : edit.spans;
  const texts: StyledText[] = [];
  for (const span of spans) {
    const font = model.fonts.get(span.style?.fontKey ?? '');
    const ofFont = font && { family: familyOf(font.baseName), ...fontStyle(font) };
    const style = checkedStyle(overlaid(edit.baseStyle, ofFont, edit.style, span.style));
    const last = texts.at(-1);
    if (last && keyOf(last.style) === keyOf(style)) last.text += span.text;
    else texts.push({ text: span.text, style });
  }
  return texts.map(({ text, style }) => ({ text: text.replace(/\r\n?/g, '\n'), style }));
}

function keyOf({ fontKey, family, size, color, bold, italic, charSpacing, rise = 0, stop }: TextStyle): string {
  return JSON.stringify([fontKey, family, size, color, bold, italic, charSpacing, rise, stop]);
}

function styledSpans(model: PageModel, paragraph: PageParagraph, text: string): TextSpan[] {
  const spans: TextSpan[] = [];
  const sources = sourcesOf(paragraph, text);
  sources.forEach((source, at) => {
    if (at > 0 && source === sources[at - 1]) spans.at(-1)!.text += text[at];
    else spans.push({ text: text[at]!, style: source && { ...styleOf(model, source.run), rise: source.rise } });
  });
  return spans;
}

export interface Source {
  run: TextRun;
  rise: number;
}

/**
 * For each UTF-16 unit of the new text, the run that drew it before. What is new goes with what it replaces, else with
 * the letter before it; so does white space, in which the editor's lines and the paragraph's text differ anyway.
 */
function sourcesOf(paragraph: PageParagraph, text: string): (Source | undefined)[] {
  const oldLetters = paragraph.lines.flatMap(({ pieces, runs, rises }) => {
    const runsById = new Map(runs.map(run => [run.id, run]));
    return pieces.flatMap(piece => {
      const source = { run: runsById.get(piece.runId)!, rise: rises?.[piece.runId] ?? 0 };
      return (piece.text.match(/\S/g) ?? []).map(unit => ({ unit, source }));
    });
  });
  const newLetters = text.replace(/\s/g, '');
  const { prefix, suffix } = commonEnds(oldLetters.map(({ unit }) => unit).join(''), newLetters);
  const changed = prefix + suffix < oldLetters.length ? prefix : Math.max(0, prefix - 1);
  const oldPlace = (place: number) => {
    if (place < prefix) return place;
    return place >= newLetters.length - suffix ? place + oldLetters.length - newLetters.length : changed;
  };
  let lettersMet = 0;
  return text.split('').map(unit => {
    if (/\S/.test(unit)) lettersMet++;
    return oldLetters[oldPlace(Math.max(0, lettersMet - 1))]?.source;
  });
}

/** In points: word processors round the places of their letters by it, and nobody asks for less. */
const SAME_SPACING = 0.04;

/** Whether a stretch that is asked to look so looks like the letters of the run. */
export function isOwnStyle(model: PageModel, asked: Partial<TextStyle>, { run, rise: ownRise }: Source): boolean {
  const own = styleOf(model, run);
  const { fontKey = own.fontKey, size = own.size, color = own.color, charSpacing = own.charSpacing, rise = ownRise } = asked;
  const { bold = own.bold, italic = own.italic, family } = asked;
  return (
    isSameFont(model.fonts.get(fontKey!), model.fonts.get(own.fontKey!)!) &&
    bold === own.bold &&
    italic === own.italic &&
    Math.abs(size - own.size) <= 0.01 &&
    Math.abs(rise - ownRise) <= 0.01 &&
    Math.abs(charSpacing - own.charSpacing) <= SAME_SPACING &&
    colourGap(color, own.color) <= 1 / 254 &&
    (family === undefined || isFamilyOf(model.fonts.get(run.fontKey)!, family))
  );
}

/** Browsers cut one font into parts by its letters' numbers: each is an object of its own, and all have its name. */
export function isSameFont(a: FontInfo | undefined, b: FontInfo): boolean {
  return a?.key === b.key || (a?.baseName === b.baseName && spokenFamily(b.baseName) !== undefined);
}

/** Reading a family's name once more may take another word off it. */
const isFamilyOf = ({ baseName }: FontInfo, family: string) => [family, familyOf(family)].includes(familyOf(baseName));
