// The operator loop: applies a source's operations one by one, and descends into the forms that they draw.
import type { PDFObject } from 'mupdf';
import { trapped } from '../../mupdf/library';
import { messageOf } from '../../shared/errorCodes';
import { concat, IDENTITY, transformRect, type Matrix, type Rect } from '../base/geometry';
import { get, matrixOf, rectOf, s } from '../base/pdfObjects';
import { parseFormContent } from './contentStreams';
import { maskOf } from './drawings';
import { copyState, initial } from './graphicsState';
import type { ContentObject } from './model';
import { colourOperators } from './operators/colour';
import { markedContentOperators } from './operators/markedContent';
import { addClip, pathOperators } from './operators/paths';
import { drawImage, pictureOperators } from './operators/pictures';
import { stateOperators } from './operators/state';
import { textOperators } from './operators/text';
import { PageTooComplexError } from './PageBudget';
import { placeOf, type ContentSource } from './pageDetails';
import { readOnce } from './readOnce';
import { serializeNumber } from './syntax/operands';
import { OBJECT_OPERATORS, understood } from './syntax/vocabulary';
import { Step, Walker } from './Walker';

const NO_BOX: Rect = [0, 0, 0, 0];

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
    gs: setGraphicsState,
  }),
);

/** An operation that fails costs only itself, and leaves a warning. */
export function walk(walker: Walker): void {
  const { page, source } = walker;
  page.enter(source);
  source.parsed.operations.forEach((operation, index) => {
    const { operator } = operation;
    if (!understood.has(operator)) return page.warn(`Unknown operator: ${operator}`);
    if (OBJECT_OPERATORS.has(operator)) walker.before = walker.keepState();
    try {
      HANDLERS.get(operator)?.(walker, new Step(operation, index));
    } catch (error) {
      if (error instanceof PageTooComplexError || trapped(error)) throw error;
      page.warn(`${source.tag} operator ${index} (${operator}): ${messageOf(error)}`);
    }
  });
}

const subtypeOf = readOnce(xobject => s(get(xobject, 'Subtype')));

const describeForm = readOnce(form => {
  const resources = get(form, 'Resources');
  return {
    objNum: form.asIndirect(),
    matrix: matrixOf(get(form, 'Matrix')) ?? IDENTITY,
    box: rectOf(get(form, 'BBox')) ?? NO_BOX,
    ownResources: resources.isDictionary() ? resources : undefined,
  };
});

function drawXObject(walker: Walker, step: Step): void {
  const xobject = walker.resource('XObject', step.name);
  const subtype = subtypeOf(xobject);
  if (subtype === 'Image') drawImage(walker, step, xobject);
  else if (subtype === 'Form') drawForm(walker, step, xobject);
  else walker.page.warn(`Unknown XObject ${step.name}`);
}

function drawForm(walker: Walker, step: Step, form: PDFObject): void {
  const { objNum, matrix, box } = describeForm(form);
  const ctm = concat(matrix, walker.state.ctm);
  const bbox = transformRect(box, ctm);
  const children: ContentObject[] = [];
  const object = walker.record(step, bbox, { kind: 'form', resName: step.name, objNum, children });
  object.ctm = ctm;
  const source = sourceOfForm(walker, step, form, ctm);
  if (!source) return;
  const inner = new Walker(walker.page, source, children, copyState(walker.state), walker.marked);
  inner.state.ctm = ctm;
  addClip(inner, bbox, rectangleClip(bbox));
  walk(inner);
}

function setGraphicsState(walker: Walker, step: Step): void {
  stateOperators.gs!(walker, step);
  const mask = walker.page.options.entersMasks && maskOf(walker.resource('ExtGState', step.name));
  if (!mask || !mask.isStream()) return;
  const ctm = concat(describeForm(mask).matrix, walker.state.ctm);
  const source = sourceOfForm(walker, step, mask, ctm);
  if (source) walk(new Walker(walker.page, { ...source, isInMask: true }, [], { ...initial(), ctm }));
}

/** Nothing for a form that lies in itself, or too deep. */
function sourceOfForm({ page, source }: Walker, step: Step, form: PDFObject, ctm: Matrix): ContentSource | undefined {
  const { objNum, ownResources } = describeForm(form);
  if (isBeingDrawn(objNum, source)) return void page.warn(`Cyclic form: ${step.name}`);
  if (source.formPath.length >= page.maxFormDepth) return void page.warn(`Form depth limit: ${step.name}`);
  return {
    ref: form,
    parsed: parseFormContent(form, page.budget),
    resources: ownResources ?? source.resources,
    index: 0,
    tag: `${placeOf(source, step.name)}@${step.index}`,
    formPath: [...source.formPath, step.name],
    initialCTM: [...ctm],
    parent: { source, op: step.index, name: step.name, ref: form },
    isInMask: source.isInMask,
  };
}

function isBeingDrawn(objNum: number, { parent }: ContentSource): boolean {
  return parent !== undefined && (describeForm(parent.ref).objNum === objNum || isBeingDrawn(objNum, parent.source));
}

function rectangleClip([x0, y0, x1, y1]: Rect): string {
  return `${[x0, y0, x1 - x0, y1 - y0].map(serializeNumber).join(' ')} re W n\n`;
}
