// The operator loop: applies a source's operations one by one, and descends into the forms that they draw.
import type { PDFObject } from 'mupdf';
import { trapped } from '../../mupdf/library';
import { messageOf } from '../../shared/errorCodes';
import { concat, IDENTITY, transformRect, type Rect } from '../geometry';
import { get, matrixOf, rectOf, s } from '../pdfObjects';
import { parseFormContent } from './contentStreams';
import type { ContentObject } from './model';
import { name, serializeNumber } from './operands';
import { colourOperators } from './operators/colour';
import { markedContentOperators } from './operators/markedContent';
import { addClip, pathOperators } from './operators/paths';
import { drawImage, pictureOperators } from './operators/pictures';
import { stateOperators } from './operators/state';
import { textOperators } from './operators/text';
import { PageTooComplexError } from './PageBudget';
import type { ContentSource } from './pageDetails';
import type { ContentOperation } from './parseContent';
import { OBJECT_OPERATORS, understood } from './vocabulary';
import { Walker, type Step } from './Walker';

/** An understood operator that has none here changes nothing that the model holds. */
const HANDLERS = new Map(
  Object.entries({
    ...stateOperators,
    ...colourOperators,
    ...pathOperators,
    ...textOperators,
    ...markedContentOperators,
    ...pictureOperators,
    Do: drawXObject,
  }),
);

/** An operation that fails costs only itself, and leaves a warning. */
export function walk(walker: Walker): void {
  const { page, source } = walker;
  page.enter(source);
  source.parsed.operations.forEach((operation, index) => {
    const { operator } = operation;
    if (!understood.has(operator)) return page.warn(`Unknown operator: ${operator}`);
    if (OBJECT_OPERATORS.has(operator)) walker.before = walker.copyState();
    try {
      HANDLERS.get(operator)?.(walker, stepOf(operation, index));
    } catch (error) {
      if (error instanceof PageTooComplexError || trapped(error)) throw error;
      page.warn(`${source.tag} operator ${index} (${operator}): ${messageOf(error)}`);
    }
  });
}

function stepOf(operation: ContentOperation, index: number): Step {
  const number = (place: number) => {
    const operand = operation.operands[place];
    return typeof operand === 'number' ? operand : 0;
  };
  return { operation, index, number, name: name(operation.operands[0]) };
}

function drawXObject(walker: Walker, step: Step): void {
  const xobject = walker.resource('XObject', step.name);
  const subtype = s(get(xobject, 'Subtype'));
  if (subtype === 'Image') drawImage(walker, step, xobject);
  else if (subtype === 'Form') drawForm(walker, step, xobject);
  else walker.page.warn(`Unknown XObject ${step.name}`);
}

function drawForm(walker: Walker, step: Step, form: PDFObject): void {
  const { page, source } = walker;
  const ctm = concat(matrixOf(get(form, 'Matrix')) ?? IDENTITY, walker.state.ctm);
  const bbox = transformRect(rectOf(get(form, 'BBox')) ?? [0, 0, 0, 0], ctm);
  const children: ContentObject[] = [];
  const object = walker.record(step, bbox, { kind: 'form', resName: step.name, objNum: form.asIndirect(), children });
  object.ctm = [...ctm];
  if (isBeingDrawn(form, source)) return page.warn(`Cyclic form: ${step.name}`);
  if (source.formPath.length >= page.maxFormDepth) return page.warn(`Form depth limit: ${step.name}`);

  const ownResources = get(form, 'Resources');
  const formSource: ContentSource = {
    ref: form,
    parsed: parseFormContent(form, page.budget),
    resources: ownResources.isDictionary() ? ownResources : source.resources,
    index: 0,
    tag: `${source.tag}/${step.name}@${step.index}`,
    formPath: [...source.formPath, step.name],
    initialCTM: [...ctm],
    parent: { source, op: step.index, name: step.name, ref: form },
  };
  const inner = new Walker(page, formSource, children, walker.copyState(), walker.marked);
  inner.state.ctm = ctm;
  addClip(inner, bbox, rectangleClip(bbox));
  walk(inner);
}

function isBeingDrawn(form: PDFObject, { parent }: ContentSource): boolean {
  return parent !== undefined && (parent.ref.asIndirect() === form.asIndirect() || isBeingDrawn(form, parent.source));
}

function rectangleClip([x0, y0, x1, y1]: Rect): string {
  return `${[x0, y0, x1 - x0, y1 - y0].map(serializeNumber).join(' ')} re W n\n`;
}
