// Gives a widget an appearance of its own that shows its value. MuPDF draws the frame, and the text where it does that well.
import type { PDFDocument, PDFObject } from 'mupdf';
import { destroyAfter } from '../../mupdf/destroyAfter';
import { mupdf } from '../../mupdf/library';
import { sizeOf } from '../annots/placement';
import { dictionaryAt } from '../base/dictionaries';
import { latin, n, rectOf } from '../base/pdfObjects';
import { rebuildAppearance } from '../resources/rebuildAppearance';
import { addFontSafe } from '../resources/undoSafe';
import { describeWidget, onStateOf, type WidgetFacts } from './describeWidget';
import { FIELD_FONT, listContent, lineContent } from './fieldContent';
import { inherited, isToggle, type Widget } from './fieldTree';

/** MuPDF lays other letters out as a paragraph, which sinks below the edge of a one-line field. */
export const BEYOND_LATIN_1 = /[^\x20-\x7e\xa0-\xff]/;
/** For these MuPDF names fonts that readers bring along. */
const EAST_ASIAN = /[\u2e80-\ud7ff]/;

export function drawWidget(pdf: PDFDocument, { dictionary, pageIndex }: Widget): void {
  const facts = describeWidget(dictionary);
  const draw = (shown: Record<string, unknown>) => rebuildAppearance(pdf, dictionary, pdf.findPage(pageIndex), shown);
  if (isToggle(facts.type)) {
    draw({ AS: onStateOf(dictionary).asName() });
    return;
  }
  const shown = shownText(facts);
  const drawsItself = facts.type === 'listbox' || (!facts.multiline && BEYOND_LATIN_1.test(shown) && !EAST_ASIAN.test(shown));
  const FT = facts.type === 'text' ? 'Tx' : 'Ch';
  if (draw({ FT, Opt: [], V: pdf.newString(drawsItself ? '' : shown) }) && drawsItself) addText(pdf, dictionary, facts);
}

export function shownText({ type, value, values, password, multiline, options = [] }: WidgetFacts): string {
  if (password) return '*'.repeat([...value].length);
  if (type === 'text') return multiline ? value : value.replace(/[\t\r\n]+/g, ' ');
  return values.map(chosen => options.find(option => option.value === chosen)?.label ?? chosen).join(' ');
}

function addText(pdf: PDFDocument, widget: PDFObject, facts: WidgetFacts): void {
  const appearance = widget.get('AP', 'N');
  const [width, height] = sizeOf(rectOf(appearance.get('BBox')) ?? [0, 0, 0, 0]);
  const border = n(widget.get('BS', 'W'), n(widget.get('Border', 2), 1));
  destroyAfter(new mupdf.Font('Helvetica'), font => {
    const frame = { width, height, border, font };
    const content =
      facts.type === 'listbox'
        ? listContent(facts, n(inherited(widget, 'TI')), frame)
        : lineContent(shownText(facts), facts, frame);
    const fonts = dictionaryAt(dictionaryAt(appearance, 'Resources'), 'Font');
    fonts.put(FIELD_FONT, addFontSafe(pdf, font, 'name:Helvetica'));
    // Readers that edit a field replace the marked part of its appearance.
    const frameContent = latin(appearance).replace(/\/Tx BMC[^]*EMC/, '');
    appearance.writeStream(`q\n${frameContent}\nQ\n/Tx BMC\n${content}\nEMC\n`);
  });
}
