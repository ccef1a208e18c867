// Gives a widget an appearance of its own that shows its value. MuPDF draws the frame. Its text would lose accents in low fields,
// the end of a long answer, and letters beyond Latin.
import type { PDFDocument, PDFObject } from 'mupdf';
import { askedSize, hasRoomForRows } from '../../../shared/fieldTextSize';
import { BEYOND_STANDARD_FONTS, inDrawnLetters } from '../../../shared/standardLetters';
import type { BoxFonts } from '../../annots/drawing/BoxFonts';
import { LineWriter } from '../../annots/drawing/LineWriter';
import { isInvisible } from '../../annots/annotations';
import { sizeOf } from '../../annots/placement';
import { copyEntries, dictionaryAt } from '../../base/dictionaries';
import { get, latin, n, nameOf, numbers, rectOf, textOf } from '../../base/pdfObjects';
import { number, nums } from '../../edit/contentText';
import { rebuildAppearance } from '../../resources/rebuildAppearance';
import { describeWidget, fontOf, onStateOf, statesOf, turnedSizeOf, turnOf, type WidgetFacts } from '../describeWidget';
import { actionOf, FIELD_FLAG, inherited, isChoice, isToggle, scriptOf, typeOf, widgetsOf, type Widget } from '../fieldTree';
import { inNumberFormat } from '../simpleCalculation';
import { fitsInLine, fittedSize, lineContent, listContent, paragraphsContent, type FieldFrame } from './fieldContent';

export function drawWidget(pdf: PDFDocument, { dictionary, pageIndex }: Widget, fonts: BoxFonts): void {
  const draw = (shown: Record<string, unknown>) => rebuildAppearance(pdf, dictionary, pdf.findPage(pageIndex), shown);
  const facts = asLaidOut(dictionary);
  if (isToggle(facts.type)) {
    draw({ AS: onStateOf(dictionary) });
    for (const state of statesOf(dictionary))
      mendMark(dictionary.get('AP', 'N').get(state), textOf(get(dictionary, 'MK').get('CA')));
    return;
  }
  keepTurn(pdf, dictionary);
  const drawsText = facts.type === 'text' || isChoice(facts.type);
  const FT = facts.type === 'text' ? 'Tx' : 'Ch';
  // The value is plain text; as rich text it would be laid out as a paragraph too.
  const Ff = n(inherited(dictionary, 'Ff')) & ~(FIELD_FLAG.richText | (facts.multiline ? 0 : FIELD_FLAG.multiline));
  const isDrawn = draw({ FT, Ff, DS: null, RV: null, Opt: [], V: pdf.newString('') });
  if (isDrawn && drawsText) addText(dictionary, facts, fonts);
}

/**
 * MuPDF writes that the font of ticks had the letters of texts: some readers then look for a three in it, and show nothing.
 * It also draws a tick where the field asks for another sign, such as a cross.
 */
function mendMark(state: PDFObject, sign: string): void {
  state.get('Resources', 'Font').forEach(font => {
    if (nameOf(get(font, 'BaseFont')) === 'ZapfDingbats') font.delete('Encoding');
  });
  if (/^\w$/.test(sign)) state.writeStream(latin(state).replace('(3) Tj', `(${sign}) Tj`));
}

/** Some readers show no tick where the dictionary of states is an object of its own, as Preview on the Mac writes it. */
export function holdStatesInPlace(pdf: PDFDocument, widget: PDFObject): void {
  if (!hasStatesApart(widget)) return;
  const appearance = widget.get('AP');
  widget.put('AP', copyEntries(pdf, appearance)).put('N', copyEntries(pdf, appearance.get('N')));
}

function hasStatesApart(widget: PDFObject): boolean {
  const states = widget.get('AP', 'N');
  return states.isIndirect() && states.isDictionary() && !states.isStream();
}

/** For ticks that another program has set. */
export function holdTicksInPlace(pdf: PDFDocument): void {
  // Few forms need it, and telling the type and the state of hundreds of boxes takes longer than this.
  const widgets = widgetsOf(pdf).map(({ dictionary }) => dictionary);
  for (const widget of widgets.filter(hasStatesApart))
    if (isToggle(typeOf(widget)) && describeWidget(widget).checked) holdStatesInPlace(pdf, widget);
}

export function shownText({ type, value, values, password, multiline, options = [] }: WidgetFacts): string {
  if (password) return '*'.repeat([...value].length);
  const chosen = values.map(stored => options.find(option => option.value === stored)?.label ?? stored).join(' ');
  const text = type !== 'text' ? chosen : multiline ? value : value.replace(/[\t\r\n]+/g, ' ');
  return inDrawnLetters(text);
}

/** Whether readers may do better than we: not where only a sign is missing, or a letter from a name that they would spoil. */
export function lacksLetters({ dictionary }: Widget, fonts: BoxFonts): boolean {
  const letters = [...shownText(describeWidget(dictionary))];
  const isLacking = (letter: string) => !fonts.canDraw(letter);
  const drawn = letters.filter(letter => !isLacking(letter)).join('');
  return letters.some(letter => isLacking(letter) && /\p{L}/u.test(letter)) && !BEYOND_STANDARD_FONTS.test(drawn);
}

/** Whether the page shows all of its text, and that at a size which the field asks for. Forms keep sums in fields that nobody sees. */
export function sightOf({ dictionary }: Widget, fonts: BoxFonts): { isWhole: boolean; isAsAsked: boolean } {
  const facts = asLaidOut(dictionary);
  const { fontSize, type } = facts;
  const extent = turnedSizeOf(dictionary);
  const isUnseen = isInvisible(dictionary) || Math.min(...extent) <= 0;
  if (isUnseen || (type !== 'text' && type !== 'combobox')) return { isWhole: true, isAsAsked: true };
  const { size, isWhole } = fittedSize(shownText(facts), facts, frameOf(dictionary, extent, fonts));
  return { isWhole, isAsAsked: !fontSize || (isWhole && size === fontSize) };
}

/** A field for several lines that is too low for two counts as one line, which is centred and so not cut off below. */
function asLaidOut(widget: PDFObject): WidgetFacts {
  const facts = describeWidget(widget);
  const [width, height] = turnedSizeOf(widget);
  const fontSize = askedSize(facts.value, facts, width, height);
  return { ...facts, fontSize, multiline: facts.multiline && hasRoomForRows(height, fontSize) };
}

/** Some makers turn only the appearance, which is about to be replaced. */
function keepTurn(pdf: PDFDocument, widget: PDFObject): void {
  const turn = turnOf(widget);
  const look = get(widget, 'MK');
  if (turn !== n(get(look, 'R'))) widget.put('MK', copyEntries(pdf, look)).put('R', turn);
}

function addText(widget: PDFObject, facts: WidgetFacts, fonts: BoxFonts): void {
  const appearance = widget.get('AP', 'N');
  const frame = frameOf(widget, sizeOf(rectOf(appearance.get('BBox')) ?? [0, 0, 0, 0]), fonts);
  const content = contentOf(widget, facts, frame);
  frame.writer.enterFonts(dictionaryAt(dictionaryAt(appearance, 'Resources'), 'Font'), fonts);
  // Readers that edit a field replace the marked part of its appearance, in which MuPDF has the frame too.
  const frameContent = latin(appearance).replace(/\/Tx BMC|\bBT\b[^]*\bET\b|\bEMC\b/g, '');
  appearance.writeStream(`q\n${withOwnBorder(frameContent, get(widget, 'BS'))}\nQ\n/Tx BMC\n${content}\nEMC\n`);
}

function frameOf(widget: PDFObject, [width, height]: [width: number, height: number], fonts: BoxFonts): FieldFrame {
  const border = n(widget.get('BS', 'W'), n(widget.get('Border', 2), 1));
  const edge = get(widget, 'MK').get('BC').length > 0 ? border : 0;
  return { width, height, border, edge, fonts, font: fontOf(widget), writer: new LineWriter() };
}

/** MuPDF draws a solid box for every style. */
function withOwnBorder(frame: string, border: PDFObject): string {
  const style = nameOf(get(border, 'S'));
  const dashes = numbers(get(border, 'D'));
  return frame.replace(/([-\d.]+) ([-\d.]+) ([-\d.]+) [-\d.]+ re\ns\b/, (box, left: string, bottom: string, width: string) => {
    if (style === 'U') return `${left} ${bottom} m ${number(Number(left) + Number(width))} ${bottom} l\nS`;
    return style === 'D' ? `[${nums(dashes.some(length => length > 0) ? dashes : [3])}] 0 d\n${box}` : box;
  });
}

function contentOf(widget: PDFObject, facts: WidgetFacts, frame: FieldFrame): string {
  if (facts.type === 'listbox') return listContent(facts, n(inherited(widget, 'TI')), frame);
  if (facts.multiline) return paragraphsContent(shownText(facts), facts, frame);
  return lineContent(inOwnFormat(shownText(facts), widget, facts, frame), facts, frame);
}

/** An amount as the field asks for it, unless it would then lose digits at the field's edge. */
function inOwnFormat(text: string, widget: PDFObject, facts: WidgetFacts, frame: FieldFrame): string {
  const formatted = facts.type === 'text' ? inNumberFormat(text, scriptOf(actionOf(widget, 'F'))) : text;
  return formatted !== text && fitsInLine(formatted, facts, frame) ? formatted : text;
}
