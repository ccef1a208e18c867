// The values of a page's form fields, as paragraphs.
import type { PDFDocument, PDFPage, PDFWidget } from 'mupdf';
import { attempt } from '../../../mupdf/attempt';
import { destroyAfter } from '../../../mupdf/destroyAfter';
import { clamp } from '../../../shared/clamp';
import type { Alignment } from '../../../shared/text/paragraphs';
import type { Box, WordLine, WordParagraph } from '../../../shared/word/pageLayout';
import { height, holdsCentre, middleY, width } from '../../base/boxes';
import { BLACK } from '../../base/colours';
import { transformRect, type Matrix } from '../../base/geometry';
import { get } from '../../base/pdfObjects';
import { RIGHT_TO_LEFT } from '../../base/scripts';
import { isHiddenOC } from '../../content/hiddenGroups';
import { hiddenLayers } from '../../document/layerVisibility';
import { describeWidget } from '../../forms/describeWidget';
import { actionOf } from '../../forms/fieldTree';
import { USUAL_LEADING } from '../../paragraphs/runs';
import { withLines } from '../layout/paragraphs/lineMeasures';
import { isShown } from './drawnComments';
import type { NextId } from './primitives';
import { wordFont } from './wordFonts';

/** Some programs leave them in a field that nobody has filled in. */
const UNSEEN = /[\0-\x08\x0b\x0c\x0e-\x1f\x7f]/g;

export function readFields(pdf: PDFDocument, page: PDFPage, pageToLayout: Matrix, nextId: NextId, visible: Box): WordParagraph[] {
  const layers = hiddenLayers(pdf);
  function read(widget: PDFWidget): WordParagraph | undefined {
    if (!isShown(widget) || isHiddenOC(get(widget.getObject(), 'OC'), layers)) return undefined;
    const text = shownValue(widget).replace(UNSEEN, '');
    const rect = transformRect(widget.getBounds(), pageToLayout);
    if (!text.trim() || !holdsCentre(visible, rect)) return undefined;
    const { size } = widget.getDefaultAppearance();
    const isMultiline = widget.isText() && widget.isMultiline();
    const value = fieldParagraph(
      text,
      rect,
      size || clamp(0.65 * height(rect), 6, 12),
      nextId(),
      alignmentOf(widget),
      isMultiline,
    );
    const boxes = widget.isText() && widget.isComb() ? widget.getMaxLen() : 0;
    return text.length <= boxes ? inBoxes(value, boxes) : value;
  }
  return (attempt(() => page.getWidgets()) ?? []).flatMap(widget => attempt(() => read(widget)) ?? []);
}

/** The places of the boxes to click that draw a frame of their own, over a printed one that may stand elsewhere. */
export const framedBoxes = (page: PDFPage, pageToLayout: Matrix): Box[] =>
  (attempt(() => page.getWidgets()) ?? [])
    .filter(widget => isShown(widget) && (widget.isCheckbox() || widget.isRadioButton()) && hasFrame(widget))
    .map(widget => transformRect(widget.getBounds(), pageToLayout));

/** Its border has a colour. */
const hasFrame = (widget: PDFWidget) => widget.getObject().get('MK', 'BC').length > 0;

/** Also those that are still empty. */
export const countFields = (page: PDFPage): number =>
  (attempt(() => page.getWidgets()) ?? []).filter(widget => isShown(widget) && !widget.isPushButton()).length;

function shownValue(widget: PDFWidget): string {
  if (widget.isPushButton() || widget.getFieldType() === 'signature') return '';
  if (widget.isCheckbox() || widget.isRadioButton()) return isTicked(widget) ? '☒' : '☐';
  if (widget.isText() && widget.isPassword()) return '';
  // An amount or a date may be stored in another form.
  const drawn = actionOf(widget.getObject(), 'F') ? drawnText(widget) : '';
  if (drawn && !drawn.includes('\ufffd')) return drawn;
  if (widget.isText()) return widget.getValue();
  // A choice is stored under a name that may not be the one that is shown.
  const { values, options = [] } = describeWidget(widget.getObject());
  return values.map(value => options.find(option => option.value === value)?.label ?? value).join(', ');
}

const drawnText = (widget: PDFWidget) =>
  destroyAfter(widget.toDisplayList(), drawn => destroyAfter(drawn.toStructuredText(''), text => text.asText().trim()));

/** All buttons of a field share its value; each has a state of its own. */
function isTicked(widget: PDFWidget): boolean {
  const state = widget.getObject().get('AS');
  if (state.isName()) return state.asName() !== 'Off';
  const value = widget.getValue();
  return value !== '' && value !== 'Off' && (widget.isCheckbox() || !widget.getObject().get('AP', 'N', value).isNull());
}

/** With a box for each letter. */
function inBoxes(value: WordParagraph, boxes: number): WordParagraph {
  const { bbox, align } = value;
  const step = width(bbox) / boxes;
  return withLines(value, line => ({
    ...line,
    runs: line.runs.map(run => {
      const free = boxes - run.text.length;
      const first = { left: 0, justified: 0, centre: Math.floor(free / 2), right: free }[align];
      const xs = Array.from(run.text, (_, index) => bbox[0] + (first + index) * step);
      return { ...run, xs, x0: xs[0]!, x1: xs.at(-1)! + step };
    }),
  }));
}

/** In most forms, amounts end at the right. */
const alignmentOf = (widget: PDFWidget) =>
  (['left', 'centre', 'right'] as const)[widget.getObject().getInheritable('Q').asNumber()];

function fieldParagraph(
  text: string,
  rect: Box,
  size: number,
  id: number,
  align: Alignment = 'left',
  isMultiline = false,
): WordParagraph {
  const [x0, y0, x1] = rect;
  const leading = USUAL_LEADING * size;
  const rtl = RIGHT_TO_LEFT.test(text);
  const look = { ...wordFont(), size, bold: false, rtl };
  const texts = text.split(/\r\n|\r|\n/);
  const isInMiddle = texts.length === 1 && !(isMultiline && height(rect) >= 2 * leading);
  const lines = texts.map((text, index): WordLine => ({
    bbox: [x0, y0 + index * leading, x1, y0 + (index + 1) * leading],
    baseline: isInMiddle ? middleY(rect) + 0.35 * size : y0 + 2 + index * leading + size,
    runs: [{ text, ...look, italic: false, color: BLACK, x0, x1 }],
    rtl,
  }));
  return { type: 'paragraph', id, bbox: rect, lines, ...look, align: rtl ? 'right' : align, leading, field: true };
}
