// Draws a text box. MuPDF draws the frame, the callout line and its arrow. Its text would lose tabs and the accents of the first
// line, and other readers would lose the letters whose font it doesn't embed.
import type { PDFAnnotation, PDFObject, PDFPage } from 'mupdf';
import { BASELINE, BOX_PADDING, LINE_HEIGHT, linesOf } from '../../../shared/boxText';
import { BEYOND_STANDARD_FONTS } from '../../../shared/standardLetters';
import { dictionaryAt } from '../../base/dictionaries';
import { concat, invert, transformRect, translate, type Matrix, type Rect } from '../../base/geometry';
import { isPresent, latin } from '../../base/pdfObjects';
import { nums } from '../../edit/contentText';
import { putText } from '../annotations';
import { appearanceOf, redraw } from '../appearance';
import { drawnText } from '../drawnText';
import { shownRect, sizeOf, unitOf, uprightTurn } from '../placement';
import { isStyled, styledLook, withKnownFamilies, withoutStyles } from '../styleString';
import { DEFAULT_TEXT, textLookOf, type TextLook } from '../textLook';
import type { BoxFonts } from './BoxFonts';
import { foreignFrame, putFrameBehind } from './foreignFrame';
import { LineWriter } from './LineWriter';
import { rowsOf } from './setText';

/** The last that MuPDF draws: the clip to the frame's inside, the turn that stands text upright, and the text itself. */
const TEXT_PART = /([-\d. ]+) re\nW\nn\nq\n([-\d. ]+) cm\nBT\n[^]*ET\nQ\s*$/;
const STRINGS = /\((?:[^()\\]|\\[^])*\)/g;
const STROKE = /(?:^|\s)[SsBb]\*?(?=\s|$)/;

/** As `redraw`, for a comment of any type. What another program has drawn around a text stays with `keepsFrame`. */
export function redrawWithText(page: PDFPage, annot: PDFAnnotation, fonts: BoxFonts, keepsFrame = true): void {
  const dictionary = annot.getObject();
  const contents = annot.getType() === 'FreeText' ? annot.getContents() : '';
  if (!contents) return redraw(page, annot);
  if (isFrameless(dictionary)) annot.setBorderWidth(0);
  // Bold words and colours of another program's box are kept while MuPDF has the letters.
  if (isStyled(dictionary) && !BEYOND_STANDARD_FONTS.test(contents))
    return withKnownFamilies(dictionary, () => redraw(page, annot));
  const unit = unitOf(page.getTransform());
  const styled = styledLook(dictionary);
  const frame = keepsFrame ? foreignFrame(dictionary) : undefined;
  const isCentred = frame !== undefined && standsInMiddle(page, annot);
  withoutStyles(dictionary, () => {
    putText(dictionary, 'Contents', '');
    redraw(page, annot);
    putText(dictionary, 'Contents', contents);
    const look = { ...textLookOf(annot, unit), ...styled };
    // A frame that we don't know keeps the text that MuPDF gives it.
    if (!TEXT_PART.test(latin(dictionary.get('AP', 'N')))) return redraw(page, annot);
    addText(annot, contents, look, { unit, fonts, isCentred, isFramed: !frame });
    if (frame) putFrameBehind(dictionary, frame, uprightTurn(page.getTransform()));
  });
}

/** As some programs set the words in a shape. */
function standsInMiddle(page: PDFPage, annot: PDFAnnotation): boolean {
  const [, top, , bottom] = shownRect(annot, page.getTransform());
  const text = drawnText(annot);
  if (!text) return false;
  const [above, below] = [text.top - top, bottom - text.bottom];
  return above > text.size && Math.abs(above - below) < text.size;
}

/** Some programs say nothing of a border and draw none, where the standard has one that is a point wide. */
function isFrameless(dictionary: PDFObject): boolean {
  const appearance = appearanceOf(dictionary);
  if (!appearance || ['BS', 'Border'].some(key => isPresent(dictionary.get(key)))) return false;
  return !STROKE.test(latin(appearance).replace(STRINGS, ''));
}

interface TextPlace {
  unit: number;
  fonts: BoxFonts;
  /** From top to bottom. */
  isCentred: boolean;
  /** Whether the frame that MuPDF has drawn stays. */
  isFramed: boolean;
}

function addText(annot: PDFAnnotation, contents: string, look: TextLook, { unit, fonts, isCentred, isFramed }: TextPlace): void {
  const appearance = annot.getObject().get('AP', 'N');
  const frame = latin(appearance);
  const [, clip = '', turnThere = ''] = TEXT_PART.exec(frame) ?? [];
  const [x, y, across, up] = clip.split(' ').map(Number) as Rect;
  const turn = [...turnThere.split(' ').map(Number).slice(0, 4), 0, 0] as Matrix;
  const [width, height] = sizeOf(transformRect([0, 0, across, up], invert(turn)));
  const corner = transformRect([0, 0, width, height], turn);

  const size = look.size || DEFAULT_TEXT.size;
  const [side, top] = [BOX_PADDING.side / unit, BOX_PADDING.top / unit];
  const room = width - 2 * side;
  // Text that reaches into the padding is not worth another row: other programs measure a little differently, or leave none.
  const setting = { fonts, font: look.font };
  const longest = annot.getBorderWidth() > 0 ? room + side : width;
  const rows = rowsOf(linesOf(contents), size, look.align, longest, setting);
  const spare = height - rows.length * LINE_HEIGHT * size;
  const above = isCentred ? Math.max(top, spare / 2) : top;
  const writer = new LineWriter();
  const text = rows.map(({ line, align }, row) => {
    const start = Math.min(side + (Math.max(0, room - line.width) * align) / 2, Math.max(0, width - line.width));
    return writer.write(line, start, height - above - (BASELINE + row * LINE_HEIGHT) * size);
  });

  writer.enterFonts(dictionaryAt(appearance, 'Resources').put('Font', {}), fonts);
  const placed = nums(concat(turn, translate(x - corner[0], y - corner[1])));
  const colour = nums(look.color);
  const content = `${clip} re\nW\nn\nq\n${placed} cm\n${colour} rg\n${text.join('')}Q\n`;
  appearance.writeStream(isFramed ? frame.replace(TEXT_PART, () => content) : content);
}
