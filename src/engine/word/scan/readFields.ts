// The values of a page's form fields, as paragraphs.
import type { PDFPage, PDFWidget } from 'mupdf';
import { attempt } from '../../../mupdf/attempt';
import { clamp } from '../../../shared/clamp';
import type { Box, WordLine, WordParagraph } from '../../../shared/word/pageLayout';
import { transformRect, type Matrix } from '../../base/geometry';
import { RIGHT_TO_LEFT } from '../../text/scripts';
import { height, holdsCentre, middleY } from '../measures/boxes';
import { BLACK } from '../measures/colours';
import type { NextId } from './primitives';
import { wordFont } from './wordFonts';

const HIDDEN = 2;

export function readFields(page: PDFPage, pageToLayout: Matrix, nextId: NextId, visible: Box): WordParagraph[] {
  function read(widget: PDFWidget): WordParagraph | undefined {
    const text = shownValue(widget);
    const rect = transformRect(widget.getBounds(), pageToLayout);
    if (!text.trim() || !holdsCentre(visible, rect)) return undefined;
    const { size } = widget.getDefaultAppearance();
    return fieldParagraph(text, rect, size > 0 ? size : clamp(0.65 * height(rect), 6, 12), nextId());
  }
  return (attempt(() => page.getWidgets()) ?? []).flatMap(widget => attempt(() => read(widget)) ?? []);
}

function shownValue(widget: PDFWidget): string {
  if (widget.isPushButton() || widget.getFieldType() === 'signature' || widget.getFlags() & HIDDEN) return '';
  if (widget.isCheckbox() || widget.isRadioButton()) return isTicked(widget) ? '☒' : '☐';
  return widget.isText() && widget.isPassword() ? '' : widget.getValue();
}

/** All buttons of a field share its value; each has a state of its own. */
function isTicked(widget: PDFWidget): boolean {
  const state = widget.getObject().get('AS');
  if (state.isName()) return state.asName() !== 'Off';
  const value = widget.getValue();
  return value !== '' && value !== 'Off' && (widget.isCheckbox() || !widget.getObject().get('AP', 'N', value).isNull());
}

function fieldParagraph(text: string, rect: Box, size: number, id: number): WordParagraph {
  const [x0, y0, x1] = rect;
  const leading = 1.2 * size;
  const rtl = RIGHT_TO_LEFT.test(text);
  const look = { ...wordFont(), size, bold: false, rtl };
  const texts = text.split(/\r\n|\r|\n/);
  const lines = texts.map((text, index): WordLine => ({
    bbox: [x0, y0 + index * leading, x1, y0 + (index + 1) * leading],
    baseline: texts.length === 1 ? middleY(rect) + 0.35 * size : y0 + 2 + index * leading + size,
    runs: [{ text, ...look, italic: false, color: BLACK, x0, x1 }],
    rtl,
  }));
  return { type: 'paragraph', id, bbox: rect, lines, ...look, align: rtl ? 'right' : 'left', leading, field: true };
}
