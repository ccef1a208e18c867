// Gives a drawing other colours and leaves its lines alone. MuPDF would draw them anew: straight, sharp-cornered or dashed where
// another program has bent, rounded or joined them.
import type { PDFAnnotation, PDFObject } from 'mupdf';
import type { AnnotationPatch, RGB } from '../../../shared/operations/annots';
import { copyEntries, ownList } from '../../base/dictionaries';
import { latinBytes } from '../../base/latinText';
import { get, nameOf, numbers, streamBytes } from '../../base/pdfObjects';
import { parseContent, serializeContent } from '../../content/syntax/parseContent';
import { nums } from '../../edit/contentText';
import { appearanceOf } from '../appearance';
import { checkedColour } from '../checks';

const AREAS = ['Square', 'Circle', 'Polygon'];
const LINES = ['Line', 'PolyLine'];
const SETS_COLOUR = /^(?:g|rg|k|scn?)$/i;
/** Appearances have fewer decimals than the entries. */
const TOLERANCE = 0.005;
const DEEPEST = 3;

interface ColourChange {
  old: number[];
  /** Nothing for a colour that stays. */
  new?: RGB;
  isFound?: boolean;
}

/** A line's ends are filled with its colour, and nobody chooses another for them. */
export function withLineEnds(annot: PDFAnnotation, patch: AnnotationPatch): AnnotationPatch {
  const [line, ends] = coloursOf(annot);
  const isFollowed = patch.color !== undefined && LINES.includes(annot.getType()) && isSame(line, ends);
  return isFollowed ? { ...patch, interiorColor: patch.color } : patch;
}

/** False when more is to change than colours, or when the drawing doesn't show those that its entries name. */
export function recolourDrawing(annot: PDFAnnotation, { color, interiorColor, ...others }: AnnotationPatch): boolean {
  const isDrawing = [...AREAS, ...LINES, 'Ink'].includes(annot.getType());
  const hasMore = Object.values(others).some(value => value !== undefined);
  const appearance = appearanceOf(annot.getObject());
  if (!isDrawing || hasMore || color === null || interiorColor === null || !appearance) return false;
  const [old, oldFill] = coloursOf(annot);
  const line: ColourChange = { old, new: color && checkedColour(color) };
  const fill: ColourChange = { old: oldFill, new: interiorColor && checkedColour(interiorColor) };
  const recoloured = copyWith(appearance, [line, fill]);
  if (!recoloured || [line, fill].some(change => change.new && !change.isFound)) return false;
  annot.getObject().put('AP', { N: recoloured });
  if (line.new) annot.getObject().put('C', line.new);
  if (fill.new) annot.getObject().put('IC', fill.new);
  return true;
}

/** Of the lines, and of what they enclose. */
function coloursOf(annot: PDFAnnotation): [number[], number[]] {
  return [numbers(get(annot.getObject(), 'C')), numbers(get(annot.getObject(), 'IC'))];
}

function isSame(one: number[], other: number[]): boolean {
  return one.length > 0 && one.length === other.length && one.every((part, at) => Math.abs(part - other[at]!) < TOLERANCE);
}

/** The old form stays as it is, since others may show it too. Nothing for one that can't be read. */
function copyWith(form: PDFObject, changes: [line: ColourChange, fill: ColourChange], depth = 0): PDFObject | undefined {
  const content = parseContent(streamBytes(form));
  if (content.warnings.length > 0 || depth > DEEPEST) return undefined;
  for (const operation of content.operations.filter(({ operator }) => SETS_COLOUR.test(operator))) {
    const colour = operation.operands.filter(operand => typeof operand === 'number');
    const isFill = operation.operator === operation.operator.toLowerCase();
    const same = changes.filter(({ old }) => isSame(old, colour));
    for (const change of same) change.isFound = true;
    const { new: wanted } = (isFill ? same.at(-1) : same.find(change => change === changes[0])) ?? {};
    if (wanted) operation.replacement = latinBytes(`${nums(wanted)} ${isFill ? 'rg' : 'RG'}`);
  }

  const pdf = form._doc;
  const isKept = (key: string) => !['Length', 'Filter', 'DecodeParms'].includes(key);
  const copy = pdf.addStream(serializeContent(content), copyEntries(pdf, form, isKept));
  const inner: [name: string, form: PDFObject][] = [];
  form.get('Resources', 'XObject').forEach((object, name) => {
    if (nameOf(get(object, 'Subtype')) === 'Form') inner.push([String(name), object]);
  });
  if (inner.length === 0) return copy;
  const list = ownList(pdf, copy.put('Resources', copyEntries(pdf, form.get('Resources'))), 'XObject');
  for (const [name, object] of inner) list.put(name, copyWith(object, changes, depth + 1) ?? object);
  return copy;
}
