// Text on its way to and from the clipboard. Of pasted markup only the text, bold, italic, size and colour get in.
import type { TextStyle } from '../../../../shared/text/paragraphs';
import { asOneLine, withoutSoftEnds } from '../../../../shared/text/softEnds';
import { hexToRgb, rgbToHex } from '../../../kit/colors';
import { fontLook } from '../../../services/fonts/bundledFaces';
import { joined, plainText, sliced, spansOf, type Marks, type StyledText } from './styledText';

const UNSEEN = 'script, style, template, noscript, title, svg, object, iframe, select, textarea, [hidden]';
const BLOCKS = 'p, div, li, tr, h1, h2, h3, h4, h5, h6, pre, blockquote, section, article, dt, dd';
/**
 * Letters with their accents apart, as some programs and file names store them: fonts have them whole. The letters of other scripts
 * would become others.
 */
const IN_PARTS =
  /[\p{Script=Latin}\p{Script=Greek}\p{Script=Cyrillic}\p{Script=Hiragana}\p{Script=Katakana}]\p{M}+|\p{Script=Hangul}+/gu;
const POINTS_A_UNIT: Record<string, number> = { pt: 1, px: 0.75 };

/** `around` are the marks of the place where it goes. */
export function pastedText(transfer: DataTransfer, around: Marks): StyledText {
  const markup = transfer.getData('text/html');
  const styled = markup ? readMarkup(markup, around) : undefined;
  return styled?.text ? styled : plainText(printable(transfer.getData('text/plain')), around);
}

/** Other programs know nothing of soft ends. */
function asOthersRead({ text, marks }: StyledText): StyledText {
  const line = asOneLine(text);
  return { text: withoutSoftEnds(text), marks: marks.filter((_, index) => line[index] === text[index] || line[index] === ' ') };
}

/** Sizes go in points: the browser would copy them in the pixels of the present zoom. */
export function copyText(transfer: DataTransfer, copied: StyledText, style: TextStyle): void {
  const content = asOthersRead(copied);
  const pieces = spansOf(content).map(span => {
    const shown = { ...style, ...span.style };
    const look = fontLook(shown);
    const piece = Object.assign(document.createElement('span'), { textContent: span.text });
    Object.assign(piece.style, { fontWeight: look.weight, fontStyle: look.style, fontSize: `${shown.size}pt` });
    Object.assign(piece.style, { color: rgbToHex(shown.color), whiteSpace: 'pre-wrap' });
    return piece.outerHTML;
  });
  transfer.setData('text/plain', content.text);
  transfer.setData('text/html', pieces.join(''));
}

function printable(text: string): string {
  return text
    .replace(/\r\n?/g, '\n')
    .replaceAll('\t', ' ')
    .replace(/[^\P{Cc}\n]|[\u00ad\u200b]/gu, '')
    .replace(IN_PARTS, letters => letters.normalize('NFC'));
}

/** The parsed document runs and loads nothing, and none of its nodes enters the window. */
function readMarkup(markup: string, around: Marks): StyledText {
  const parts: StyledText[] = [];
  const endsWith = (ending: RegExp) => ending.test(parts.at(-1)?.text ?? '\n');
  const endLine = () => endsWith(/\n$/) || parts.push(plainText('\n', around));

  function walk(node: Node, marks: Marks, keepsSpace: boolean): void {
    if (node instanceof Text) {
      const collapsed = node.data.replace(/[ \t\r\n]+/g, ' ').replace(/^ /, endsWith(/[ \n]$/) ? '' : ' ');
      const text = printable(keepsSpace ? node.data : collapsed);
      if (text) parts.push(plainText(text, marks));
    }
    if (!(node instanceof Element) || node.matches(UNSEEN)) return;
    const style = inlineStyle(node);
    const inner = { ...marks, ...marksOf(node, style) };
    const isBlock = node.matches(BLOCKS) && !isWholeCell(node);
    if (node.matches('br')) parts.push(plainText('\n', marks));
    if (node.matches('td + td, th + *')) parts.push(plainText(' ', marks));
    if (isBlock) endLine();
    for (const child of node.childNodes)
      walk(child, inner, keepsSpace || node.matches('pre') || style.whiteSpace.startsWith('pre'));
    if (isBlock) endLine();
  }

  walk(new DOMParser().parseFromString(markup, 'text/html').body, around, false);
  const whole = joined(parts);
  return sliced(whole, 0, whole.text.replace(/\n+$/, '').length);
}

/** Word processors wrap the text of a cell in a paragraph, and the cells of a row share a line. */
function isWholeCell({ parentElement, textContent }: Element): boolean {
  return parentElement!.matches('td, th') && parentElement!.textContent.trim() === textContent.trim();
}

function inlineStyle(element: Element): CSSStyleDeclaration {
  const { style } = document.createElement('span');
  style.cssText = element.getAttribute('style') ?? '';
  style.color ||= element.getAttribute('color') ?? '';
  return style;
}

function marksOf(element: Element, { fontWeight, fontStyle, fontSize, color }: CSSStyleDeclaration): Marks {
  const marks: Marks = {};
  if (fontWeight) marks.bold = fontWeight.startsWith('bold') || Number(fontWeight) >= 600;
  else if (element.matches('b, strong')) marks.bold = true;
  if (fontStyle) marks.italic = /italic|oblique/.test(fontStyle);
  else if (element.matches('i, em')) marks.italic = true;
  const size = parseFloat(fontSize) * (POINTS_A_UNIT[fontSize.slice(-2)] ?? NaN);
  if (size >= 1 && size <= 500) marks.size = size;
  const hex = color && asHex(color);
  if (hex) marks.color = hexToRgb(hex);
  return marks;
}

/** A canvas knows every way to write a colour. Nothing for one that is not opaque, or no colour of its own. */
function asHex(color: string): string | undefined {
  const context = new OffscreenCanvas(1, 1).getContext('2d')!;
  context.fillStyle = 'transparent';
  context.fillStyle = color;
  return /^#[0-9a-f]{6}$/.exec(context.fillStyle)?.[0];
}
