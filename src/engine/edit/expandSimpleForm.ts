// Writes the content of a form that draws only paths in the place of its Do, so that its shapes can be edited one by one.
import type { PDFDocument, PDFObject } from 'mupdf';
import { attempt } from '../../mupdf/attempt';
import { IDENTITY, type Matrix, type Rect } from '../base/geometry';
import { latinText } from '../base/latinText';
import { entries, get, isPresent, matrixOf, nameOf, rectOf, streamBytes } from '../base/pdfObjects';
import { balanceOfOperations } from '../content/changing/contentBalance';
import type { PageModel } from '../content/model';
import type { ContentSource, ObjectDetail } from '../content/pageDetails';
import { readOnce } from '../content/readOnce';
import { parseContent, type ContentOperation } from '../content/syntax/parseContent';
import { PATH_CONSTRUCTION, PATH_OPERATORS, PATH_PAINTING } from '../content/syntax/vocabulary';
import { validMatrix, validRect } from './argumentChecks';
import { nums } from './contentText';
import { UnsupportedEditError } from './errors';
import { detailOf, EditSession, type ContentEditOptions, type ContentEditResult } from './session/EditSession';

/**
 * What a form needs to be drawn without its Do: the decoded content as text, and the placing,
 * clipping and layer that the Do would have applied by itself.
 */
interface SimpleForm {
  content: string;
  matrix: Matrix;
  box: Rect;
  layer: PDFObject;
}
/** The sentence that says why not. */
type Refusal = string;

const HOLDS_MORE = 'This group holds more than plain shapes, such as text or pictures, so it can only be changed as a whole.';
/**
 * Refused even in a form without resources: gs, cs, CS, scn and SCN can take a name, which would
 * be looked up among the page's resources once the content stands there.
 */
const RESOURCE_OPERATORS = ['gs', 'cs', 'CS', 'sc', 'SC', 'scn', 'SCN'];

/** A page may draw thousands of forms, and each is asked about: by name for a resource dictionary, and by source. */
const formsIn = readOnce(() => new Map<string, SimpleForm | Refusal>());
/**
 * Keyed weakly by source, so the flags are worked out once for each and go when the source does.
 */
const pendingPathsIn = new WeakMap<ContentSource, boolean[]>();

export function expandSimpleForm(
  doc: PDFDocument,
  pageIndex: number,
  id: string,
  options: ContentEditOptions = {},
): ContentEditResult {
  const session = new EditSession(doc, pageIndex, [id], 'move', options.model);
  const target = session.targets[0]!;
  const form = simpleFormSpec(target);
  if (typeof form === 'string') throw new UnsupportedEditError('replace', id, form);
  const [x0, y0, x1, y1] = form.box;
  // Repeats what Do does: save the state, apply the matrix, clip to the box, draw, restore. The cm
  // has to come before the re, because the box is given in the form's own space. As re takes a
  // width and a height, a box of 10 20 110 70 becomes `10 20 100 50 re`. The line break after the
  // content ends a comment that may stand last in it.
  const content = `\nq\n${nums(form.matrix)} cm\n${nums([x0, y0, x1 - x0, y1 - y0])} re W n\n${form.content}\nn\nQ\n`;
  // The layer hangs on the form object, which is no longer invoked here, so the content has to be
  // put into that layer itself to stay switchable.
  session.replace(target, isPresent(form.layer) ? session.resource(target.source).inLayer(form.layer, content) : content);
  session.dropUndrawn();
  return session.finish();
}

/**
 * Asks the same test that expandSimpleForm runs before it writes, so null means that the form
 * itself is no obstacle.
 */
export function simpleFormExpansionReason(model: PageModel, id: string): Refusal | null {
  const form = simpleFormSpec(detailOf(model, id));
  return typeof form === 'string' ? form : null;
}

/**
 * Two kinds of answers meet here. Whether a path is pending depends on the place of the Do and is
 * looked up for every object; what the form holds is the same wherever it is drawn, so it is kept
 * by resource name, refusals included.
 */
function simpleFormSpec({ source, object }: ObjectDetail): SimpleForm | Refusal {
  if (!pendingPathsIn.has(source)) pendingPathsIn.set(source, pendingPaths(source.parsed.operations));
  if (object.kind !== 'form') return 'Expected a Form XObject';
  // PDF allows no q or cm between the building of a path and its painting, and the n of the
  // inserted clip would end the page's own path.
  if (pendingPathsIn.get(source)![object.ops.first]) return 'A page path is active at this form invocation';
  const known = formsIn(source.resources);
  const form = known.get(object.resName) ?? readForm(get(get(source.resources, 'XObject'), object.resName));
  known.set(object.resName, form);
  return form;
}

/** For each operation, whether a path is under construction behind it. */
function pendingPaths(operations: ContentOperation[]): boolean[] {
  let isPending = false;
  return operations.map(({ operator }) => {
    // The flag tells the state after the operator: `m l S` gives true, true, false. A Do changes
    // nothing, so its own entry tells what came before it.
    if (PATH_CONSTRUCTION.includes(operator)) isPending = true;
    if (PATH_PAINTING.includes(operator)) isPending = false;
    return isPending;
  });
}

function readForm(form: PDFObject): SimpleForm | Refusal {
  const resources = get(form, 'Resources');
  const givenBox = get(form, 'BBox');
  const givenMatrix = get(form, 'Matrix');
  if (nameOf(get(form, 'Subtype')) !== 'Form') return 'Selected object is not a Form XObject';
  if (isPresent(get(form, 'Group')))
    return 'This group blends its contents with one another, so it can only be changed as a whole.';
  if (isPresent(resources) && !resources.isDictionary()) return 'Form resources are malformed';
  // Missing and empty resources both pass. With any entry the content might use a name that means
  // something else, or nothing, on the page.
  if (entries(resources).length > 0) return HOLDS_MORE;
  if (givenBox.length !== 4) return 'Form bounding box is unavailable';
  const box = rectOf(givenBox)!;
  if (!passes(() => validRect(box))) return 'Form bounding box is invalid';
  const matrix = matrixOf(givenMatrix) ?? IDENTITY;
  // A missing matrix counts as the identity. One that is present but not six numbers long is
  // refused, so that it can't slip through as the identity.
  if ((isPresent(givenMatrix) && givenMatrix.length !== 6) || !passes(() => validMatrix(matrix))) return 'Form matrix is invalid';
  const bytes = streamBytes(form);
  return contentRefusal(bytes) ?? { content: latinText(bytes), matrix, box, layer: get(form, 'OC') };
}

function passes(check: () => void): boolean {
  // The checks return nothing and throw on failure, so true is handed back to tell a pass from a
  // failed attempt.
  const checkAndAgree = () => {
    check();
    return true;
  };
  return attempt(checkAndAgree) ?? false;
}

function contentRefusal(bytes: Uint8Array): Refusal | undefined {
  const { operations, warnings } = parseContent(bytes);
  if (warnings.length > 0) return 'Malformed form content cannot be expanded safely';
  if (operations.some(({ operator }) => !PATH_OPERATORS.has(operator) || RESOURCE_OPERATORS.includes(operator)))
    return HOLDS_MORE;
  const { guards, depth } = balanceOfOperations(operations);
  // A surplus Q would undo the added q too early, and take the clip and matrix with it. A q left
  // open would use up the closing Q, and the form's state would leak into the page.
  if (guards > 0 || depth !== 0) return 'Form graphics state is unbalanced';
  // Content without operations has no last flag and is accepted.
  return pendingPaths(operations).at(-1) ? 'Form ends with an unfinished path' : undefined;
}
