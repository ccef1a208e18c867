// Some programs draw a picture, or a whole slide's background, as a shape filled with one tile of a pattern.
// Such a fill is drawn as a form instead, which looks the same and can be redacted like any other.
import type { PDFDocument, PDFObject } from 'mupdf';
import { attempt } from '../../../mupdf/attempt';
import { deleteEntries } from '../../base/dictionaries';
import { concat, IDENTITY, invert, transformRect, translate, type Matrix, type Rect } from '../../base/geometry';
import { get, identityOf, matrixOf, n, rectOf, streamBytes } from '../../base/pdfObjects';
import { lookUp, type ObjectDetail } from '../../content/pageDetails';
import { serializeNumber } from '../../content/syntax/operands';
import { intersects, type Patch } from '../areas';
import { streamLike } from '../streams';
import { replaceOperation, type ContentRewrite } from './ContentRewrite';
import { holdsContent, patternOf } from './paints';

/** A pattern with more is a texture: what lies under a mark shows beside it too. */
const MOST_TILES = 4;
/** In tiles: one that reaches this little into the shape doesn't show. */
const SLACK = 0.001;
const COLOURED = 1;
const PATTERN_KEYS = ['PatternType', 'PaintType', 'TilingType', 'XStep', 'YStep', 'Matrix'];
/** A tile begins with the state in which a page does. */
const FIRST_STATE = '0 g 0 G 1 w 0 J 0 j [] 0 d';

/** A shape that is filled with a pattern. */
interface PatternFill {
  rewrite: ContentRewrite;
  detail: ObjectDetail;
  pattern: PDFObject;
}

/** Also the page's other fills with a pattern that lies under a mark: each of them would keep the whole tile in the file. */
export function unfoldPatterns(pdf: PDFDocument, rewrites: ContentRewrite[], patches: Patch[], userToPage: Matrix): void {
  const fills = rewrites.flatMap(patternFills);
  const isMarked = ({ detail }: PatternFill) =>
    patches.some(patch => intersects(patch.box, transformRect(shownBox(detail), userToPage)));
  const marked = new Map(fills.filter(isMarked).map(fill => [identityOf(fill.pattern), fill]));
  for (const [identity, { pattern, detail }] of marked) {
    if (n(get(pattern, 'PaintType')) !== COLOURED || !holdsContent(pattern, detail.source.resources)) continue;
    const forms = new Map<boolean, PDFObject>();
    const formFor = (isTranslucent: boolean) => {
      if (!forms.has(isTranslucent)) forms.set(isTranslucent, asForm(pdf, pattern, isTranslucent));
      return forms.get(isTranslucent)!;
    };
    for (const fill of fills) if (identityOf(fill.pattern) === identity) unfold(fill, formFor);
  }
}

function patternFills(rewrite: ContentRewrite): PatternFill[] {
  return [...rewrite.objects.values()].flatMap(detail => {
    const { object, before, source, hasClip } = detail;
    const patternName = object.kind === 'path' && !object.paint.stroke && !hasClip && patternOf(before.fillCommand);
    return patternName ? { rewrite, detail, pattern: lookUp(source, 'Pattern', patternName) } : [];
  });
}

function shownBox({ object }: ObjectDetail): Rect {
  return object.clipBBox ?? object.bbox;
}

function unfold({ rewrite, detail, pattern }: PatternFill, formFor: (isTranslucent: boolean) => PDFObject): void {
  const { object } = detail;
  const places = attempt(() => tilePlaces(pattern, shownBox(detail), detail));
  if (!places?.length || object.kind !== 'path') return;
  const formName = rewrite.add(formFor(object.opacity.fill < 1));
  const tiles = places.map(place => `q ${place.map(serializeNumber).join(' ')} cm ${formName} Do Q`);
  const first = rewrite.operations[object.ops.first]!;
  replaceOperation(
    first,
    `q ${first.operands.map(operand => serializeNumber(Number(operand) || 0)).join(' ')} ${first.operator}`,
  );
  rewrite.repaint(object.ops.last, `${object.paint.evenOdd ? 'W*' : 'W'} n ${FIRST_STATE} ${tiles.join(' ')} Q`);
}

/** The matrix of each tile that shows, from the space in which the shape is drawn. None when they are too many. */
function tilePlaces(pattern: PDFObject, shown: Rect, { object, source }: ObjectDetail): Matrix[] {
  const toUser = concat(matrixOf(get(pattern, 'Matrix')) ?? IDENTITY, source.initialCTM);
  const [left, bottom, right, top] = transformRect(shown, invert(toUser));
  const [x0, y0, x1, y1] = transformRect(rectOf(get(pattern, 'BBox')) ?? [0, 0, 0, 0], IDENTITY);
  const across = offsets(left - x1, right - x0, Math.abs(n(get(pattern, 'XStep'))));
  const up = offsets(bottom - y1, top - y0, Math.abs(n(get(pattern, 'YStep'))));
  const toShape = concat(toUser, invert(object.ctm));
  return across.length * up.length > MOST_TILES ? [] : across.flatMap(x => up.map(y => concat(translate(x, y), toShape)));
}

/** The multiples of `step` between two numbers; none when they are too many. */
function offsets(from: number, to: number, step: number): number[] {
  const first = Math.ceil(from / step + SLACK);
  const count = Math.floor(to / step - SLACK) - first + 1;
  return count <= MOST_TILES ? Array.from({ length: count }, (_, index) => (first + index) * step) : [];
}

function asForm(pdf: PDFDocument, pattern: PDFObject, isTranslucent: boolean): PDFObject {
  const form = streamLike(pdf, pattern, streamBytes(pattern));
  deleteEntries(form, key => PATTERN_KEYS.includes(key));
  form.put('Type', 'XObject');
  form.put('Subtype', 'Form');
  if (isTranslucent) form.put('Group', { S: 'Transparency' });
  return form;
}
