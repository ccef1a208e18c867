// Sets colours, borders and the look of a text box. Whoever calls it has the annotation drawn anew afterwards.
import type { AnnotColor, PDFAnnotation } from 'mupdf';
import { TEXT_SIZES, type AnnotationStyle, type RGB } from '../../shared/operations/annots';
import { checkedColour, clamped } from './checks';
import { restyle } from './styleString';
import { DEFAULT_TEXT, putTextLook, textLookOf } from './textLook';

// prettier-ignore
const STYLE_FIELDS: (keyof AnnotationStyle)[] = [
  'color', 'interiorColor', 'opacity', 'borderWidth', 'borderStyle', 'borderEffect', 'lineEndings', 'icon', 'fontSize', 'textColor', 'align',
];

/**
 * A null colour counts as a style too, since it asks for the colour to be taken away. Dash lengths
 * alone do not count: applyBorder reads them only along with a border style.
 */
export function hasStyle(style: AnnotationStyle): boolean {
  return STYLE_FIELDS.some(field => style[field] !== undefined);
}

/** Lengths are points as shown; `unit` is how many of them make one of the page's own. */
export function applyStyle(annot: PDFAnnotation, style: AnnotationStyle, unit: number): void {
  const { color, interiorColor, opacity, borderEffect, lineEndings, icon } = style;
  if (color !== undefined) annot.setColor(colourOrNone(color));
  // MuPDF offers several of these properties for certain subtypes only, hence the has...
  // questions. A field that the subtype lacks is passed over without an error, so one style can
  // serve different kinds of comment.
  if (interiorColor !== undefined && annot.hasInteriorColor()) annot.setInteriorColor(colourOrNone(interiorColor));
  if (opacity !== undefined) annot.setOpacity(clamped(opacity, 0.05, 1, 'Invalid opacity.'));
  if (annot.hasBorder()) applyBorder(annot, style, unit);
  if (borderEffect !== undefined && annot.hasBorderEffect()) {
    annot.setBorderEffect(borderEffect);
    if (borderEffect === 'Cloudy') annot.setBorderEffectIntensity(1);
  }
  if (icon !== undefined && annot.hasIcon()) annot.setIcon(icon);
  // A text box has its line ending on the callout, so applyTextStyle takes `lineEndings` there and
  // this branch leaves it alone.
  if (annot.getType() === 'FreeText') applyTextStyle(annot, style, unit);
  else if (lineEndings && annot.hasLineEndingStyles()) annot.setLineEndingStyles(lineEndings.start, lineEndings.end);
}

/**
 * Null becomes the empty list, which is how a PDF says that there is no colour; a real colour must
 * have three parts.
 */
function colourOrNone(colour: RGB | null): AnnotColor {
  return colour === null ? [] : checkedColour(colour);
}

function applyBorder(annot: PDFAnnotation, { borderWidth, borderStyle, dashes }: AnnotationStyle, unit: number): void {
  // Limited as shown, then stored in the page's own unit: with a unit of 2, a width of 3 is stored
  // as 1.5.
  if (borderWidth !== undefined) annot.setBorderWidth(clamped(borderWidth, 0, 48, 'Invalid border width.') / unit);
  if (borderStyle === undefined) return;
  annot.setBorderStyle(borderStyle);
  if (borderStyle !== 'Dashed') return annot.clearBorderDash();
  // Read back after the width was set above, so a new width already counts. A shown width of 2
  // gives dashes of 6 and gaps of 4; thinner than 1 gives 3 and 2, and at 48 the limit below cuts
  // both 144 and 96 to at most 100.
  const width = Math.max(1, annot.getBorderWidth() * unit);
  const pattern = dashes?.length ? dashes : [3 * width, 2 * width];
  annot.setBorderDashPattern(pattern.map(length => clamped(length, 0.5, 100, 'Invalid border width.') / unit));
}

function applyTextStyle(annot: PDFAnnotation, { lineEndings, fontSize, textColor, align }: AnnotationStyle, unit: number): void {
  const dictionary = annot.getObject();
  if (lineEndings) annot.setCalloutStyle(lineEndings.end);
  if (fontSize !== undefined || textColor !== undefined) {
    const current = textLookOf(annot, unit);
    const wanted = fontSize ?? current.size * unit;
    // A size of 0 cannot be scaled, so the default size takes its place before the limits apply.
    // `wanted` is in shown points, while `size` and `current.size` are in the page's unit.
    const size = clamped(wanted === 0 ? DEFAULT_TEXT.size : wanted, TEXT_SIZES.min, TEXT_SIZES.max, 'Invalid font size.') / unit;
    const color = textColor && checkedColour(textColor);
    putTextLook(dictionary, { font: current.font, size, color: color ?? current.color });
    // The rich text follows in proportion: from 12 to 18 the scale is 1.5. With an old size of 0
    // there is no ratio, and the scale stays 1.
    restyle(dictionary, { scale: current.size > 0 ? size / current.size : 1, color });
  }
  if (align !== undefined) {
    dictionary.put('Q', align);
    restyle(dictionary, { align });
  }
}
