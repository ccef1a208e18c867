// Gives a widget an appearance of its own that shows its value. MuPDF draws the frame, and the text where it does that well.
import type { PDFDocument, PDFObject } from 'mupdf';
import { OUTSIDE_FIELD_FONTS } from '../../../shared/standardLetters';
import { sizeOf, storedRect } from '../../annots/placement';
import { copyEntries, dictionaryAt } from '../../base/dictionaries';
import { get, latin, n, rectOf } from '../../base/pdfObjects';
import { rebuildAppearance } from '../../resources/rebuildAppearance';
import type { FontUse } from '../../text/shaping/layoutLine';
import { describeWidget, onStateOf, turnOf, type WidgetFacts } from '../describeWidget';
import { FIELD_FLAG, inherited, isToggle, type Widget } from '../fieldTree';
import { lineContent, listContent, paragraphsContent, ROW_HEIGHT, USUAL_SIZE, type FieldFrame } from './fieldContent';
import type { FieldFonts } from './FieldFonts';

/** MuPDF lays other letters out as a paragraph, which sinks below the edge of a one-line field and has gaps for many of them. */
export const BEYOND_LATIN_1 = /[^\r\n\x20-\x7e\xa0-\xff]/;

export function drawWidget(pdf: PDFDocument, { dictionary, pageIndex }: Widget, fonts: FieldFonts): void {
  const draw = (shown: Record<string, unknown>) => rebuildAppearance(pdf, dictionary, pdf.findPage(pageIndex), shown);
  const facts = asLaidOut(dictionary);
  if (isToggle(facts.type)) {
    draw({ AS: onStateOf(dictionary).asName() });
    return;
  }
  keepTurn(pdf, dictionary);
  const shown = shownText(facts);
  const drawsItself = facts.type === 'listbox' || BEYOND_LATIN_1.test(shown);
  const FT = facts.type === 'text' ? 'Tx' : 'Ch';
  // The value is plain text; as rich text it would be laid out as a paragraph too.
  const Ff = n(inherited(dictionary, 'Ff')) & ~(FIELD_FLAG.richText | (facts.multiline ? 0 : FIELD_FLAG.multiline));
  const isDrawn = draw({ FT, Ff, DS: null, RV: null, Opt: [], V: pdf.newString(drawsItself ? '' : shown) });
  if (isDrawn && drawsItself) addText(pdf, dictionary, facts, fonts);
}

export function shownText({ type, value, values, password, multiline, options = [] }: WidgetFacts): string {
  if (password) return '*'.repeat([...value].length);
  if (type === 'text') return multiline ? value : value.replace(/[\t\r\n]+/g, ' ');
  return values.map(chosen => options.find(option => option.value === chosen)?.label ?? chosen).join(' ');
}

export function lacksLetters({ dictionary }: Widget): boolean {
  return OUTSIDE_FIELD_FONTS.test(shownText(describeWidget(dictionary)));
}

/** A field for several lines that is too low for two counts as one line, which is centred and so not cut off below. */
function asLaidOut(widget: PDFObject): WidgetFacts {
  const facts = describeWidget(widget);
  const height = sizeOf(storedRect(widget))[turnOf(widget) % 180 ? 0 : 1];
  return height < 1.5 * ROW_HEIGHT * (facts.fontSize || USUAL_SIZE) ? { ...facts, multiline: false } : facts;
}

/** Some makers turn only the appearance, which is about to be replaced. */
function keepTurn(pdf: PDFDocument, widget: PDFObject): void {
  const turn = turnOf(widget);
  const look = get(widget, 'MK');
  if (turn !== n(get(look, 'R'))) widget.put('MK', copyEntries(pdf, look)).put('R', turn);
}

function addText(pdf: PDFDocument, widget: PDFObject, facts: WidgetFacts, fonts: FieldFonts): void {
  const appearance = widget.get('AP', 'N');
  const [width, height] = sizeOf(rectOf(appearance.get('BBox')) ?? [0, 0, 0, 0]);
  const border = n(widget.get('BS', 'W'), n(widget.get('Border', 2), 1));
  const used: FontUse[] = [];
  const fontName = (use: FontUse) => `PellixField${used.includes(use) ? used.indexOf(use) : used.push(use) - 1}`;
  const content = contentOf(widget, facts, { width, height, border, fonts, fontName });
  const fontList = dictionaryAt(dictionaryAt(appearance, 'Resources'), 'Font');
  for (const use of used) fontList.put(fontName(use), fonts.ref(pdf, use));
  // Readers that edit a field replace the marked part of its appearance, in which MuPDF has the frame too.
  const frameContent = latin(appearance).replace(/\/Tx BMC|\bBT\b[^]*\bET\b|\bEMC\b/g, '');
  appearance.writeStream(`q\n${frameContent}\nQ\n/Tx BMC\n${content}\nEMC\n`);
}

function contentOf(widget: PDFObject, facts: WidgetFacts, frame: FieldFrame): string {
  if (facts.type === 'listbox') return listContent(facts, n(inherited(widget, 'TI')), frame);
  return (facts.multiline ? paragraphsContent : lineContent)(shownText(facts), facts, frame);
}
