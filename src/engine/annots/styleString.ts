// The style of a text box as many programs write it beside the default appearance: `DS` for the whole box, `RC` for its words.
import type { PDFObject } from 'mupdf';
import type { RGB } from '../../shared/operations/annots';
import { get, isPresent, textOf } from '../base/pdfObjects';
import { nearestStandard } from '../resources/standardFonts';
import { putText } from './annotations';

const KEYS = ['DS', 'RC'];

/** Values by property, as in `font: Arial 12pt; color:#FF0000`. */
type Style = Map<string, string>;

export interface StyleChange {
  /** By which every size grows, so that headings stay larger. */
  scale?: number;
  color?: RGB;
  /** 0 left, 1 centre, 2 right. */
  align?: number;
}

/** Between declarations, and not at the end of an entity such as `&quot;`. */
const SEMICOLON = /(?<!&#?\w{1,8});/;
const STYLE_ATTRIBUTE = /(\sstyle\s*=\s*)(["'])([^]*?)\2/g;
const SIZE = /\b(\d[\d.]{0,9})pt/g;
/** What a `font` says beside its family. */
const BESIDE_FAMILY = /(?:^|\s)(?:normal|bold|italic|oblique|[1-9]00|[\d.]{1,9}(?:pt|px|em|%)(?:\/\S+)?)(?=\s|$)/gi;
const ALIGNMENTS = ['left', 'center', 'right'];

export const isStyled = (box: PDFObject) => KEYS.some(key => isPresent(box.get(key)));

/** What the box's own style says; nothing where it is silent. `font` is a resource name such as "TiRo". */
export function styledLook(box: PDFObject): { font?: string; size?: number; color?: RGB; align?: number } {
  const style = wholeStyle(box);
  const value = (property: string) => style.get(property) ?? '';
  const family = firstOf(value('font-family')) || familyIn(value('font'));
  const manner = `${value('font')} ${value('font-weight')} ${value('font-style')}`.replace(/\b[789]00\b/, 'bold');
  const colour = /^#([\da-f]{2})([\da-f]{2})([\da-f]{2})/i.exec(value('color'))?.slice(1);
  const align = ALIGNMENTS.indexOf(value('text-align'));
  const size = parseFloat(value('font-size') || (value('font').match(SIZE)?.[0] ?? ''));
  return {
    ...(family && { font: nearestStandard(family, manner).resource }),
    ...(size > 0 && { size }),
    ...(colour && { color: colour.map(digits => parseInt(digits, 16) / 255) as RGB }),
    ...(align >= 0 && { align }),
  };
}

/** For before its words change: readers prefer their rich form, which says the old ones. */
export function dropRichWords(box: PDFObject): void {
  if (isPresent(get(box, 'DS'))) putText(box, 'DS', written(wholeStyle(box)));
  box.delete('RC');
}

/** With what the words say, where all are of one style: many programs leave the box's own at what it was when it was empty. */
function wholeStyle(box: PDFObject): Style {
  const style = styleOf(textOf(get(box, 'DS')));
  const words = textOf(get(box, 'RC'));
  const [start] = /^(?:\s*<[^>]*>)*/.exec(words)!;
  if (words.slice(start.length).search(STYLE_ATTRIBUTE) >= 0) return style;
  const ofWords = [...start.matchAll(STYLE_ATTRIBUTE)].flatMap(([, , , text]) => [...styleOf(text!.replace(/&\w+;/g, "'"))]);
  return new Map([...style, ...ofWords]);
}

export function restyle(box: PDFObject, { scale = 1, color, align }: StyleChange): void {
  const hex = color
    ?.map(part =>
      Math.round(255 * part)
        .toString(16)
        .padStart(2, '0'),
    )
    .join('');
  const named = { color: hex && `#${hex}`, 'text-align': align === undefined ? undefined : ALIGNMENTS[align] };
  changeStyles(box, (style, isWhole) => {
    for (const property of ['font', 'font-size', 'line-height'])
      change(style, property, value => value.replace(SIZE, size => `${Number((parseFloat(size) * scale).toFixed(2))}pt`));
    for (const [property, value] of Object.entries(named))
      if (value && (isWhole || style.has(property))) style.set(property, value);
  });
}

/** MuPDF sets what it doesn't know with serifs. The styles are as before when `draw` has ended. */
export function withKnownFamilies(box: PDFObject, draw: () => void): void {
  const known = (family: string) => (family ? nearestStandard(family).family : '');
  keepingStyles(box, () => {
    changeStyles(box, style => {
      change(style, 'font-family', value => known(firstOf(value)));
      change(style, 'font', value => [...(value.match(BESIDE_FAMILY) ?? []), known(familyIn(value))].join(' '));
    });
    draw();
  });
}

/** The same for what MuPDF is to draw without them. */
export function withoutStyles(box: PDFObject, draw: () => void): void {
  keepingStyles(box, () => {
    for (const key of KEYS) box.delete(key);
    draw();
  });
}

function keepingStyles(box: PDFObject, work: () => void): void {
  const own = KEYS.map(key => [key, box.get(key)] as const);
  work();
  for (const [key, value] of own) if (isPresent(value)) box.put(key, value);
}

function familyIn(font: string): string {
  return firstOf(font.replace(BESIDE_FAMILY, ' '));
}

/** Of several families, without quotation marks. */
function firstOf(families: string): string {
  return families
    .split(',')[0]!
    .replace(/&\w+;|["']/g, '')
    .trim();
}

function change(style: Style, property: string, changed: (value: string) => string): void {
  const value = style.get(property);
  if (value !== undefined) style.set(property, changed(value));
}

/** `isWhole` tells the style of the box from those of its words. */
function changeStyles(box: PDFObject, edit: (style: Style, isWhole: boolean) => void): void {
  const edited = (text: string, isWhole: boolean) => {
    const style = styleOf(text);
    edit(style, isWhole);
    return written(style);
  };
  const [whole, words] = KEYS.map(key => textOf(get(box, key))) as [string, string];
  if (whole) putText(box, 'DS', edited(whole, true));
  const inWords = (_: string, start: string, quote: string, text: string) => start + quote + edited(text, false) + quote;
  if (words) putText(box, 'RC', words.replace(STYLE_ATTRIBUTE, inWords));
}

const written = (style: Style) => [...style].map(([property, value]) => `${property}:${value}`).join(';');

function styleOf(text: string): Style {
  const declarations = text.split(SEMICOLON).map(declaration => /^\s*([\w-]+)\s*:\s*([^]*?)\s*$/.exec(declaration));
  return new Map(declarations.flatMap(found => (found ? [[found[1]!.toLowerCase(), found[2]!] as const] : [])));
}
