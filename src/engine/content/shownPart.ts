// A page without what its layers hide, for those who offer its objects: nobody should change what they can't see.
import type { PDFObject } from 'mupdf';
import { get, isPresent } from '../base/pdfObjects';
import { isHiddenOC, type Groups } from './hiddenGroups';
import type { ContentObject, PageModel } from './model';
import { getPageDetails, keepPageDetails, lookUp, type ContentSource } from './pageDetails';
import { name } from './syntax/operands';

/** The model itself while nothing on the page is hidden. A form that shows nothing of what it holds is left out too. */
export function shownPart(model: PageModel, layers: Groups, covered: ReadonlySet<ContentObject> = new Set()): PageModel {
  if (layers.size === 0 && covered.size === 0) return model;
  const details = getPageDetails(model);
  const isHidden = hiddenBy(layers);
  const hidden = new Set(
    [...details.objects.values()].flatMap(({ source, object }) =>
      covered.has(object) || isHidden(source, object.ops.last) ? object : [],
    ),
  );
  if (hidden.size === 0) return model;

  function shown(objects: readonly ContentObject[]): ContentObject[] {
    return objects.flatMap(object => {
      if (hidden.has(object)) return [];
      if (object.kind !== 'form') return object;
      const children = shown(object.children);
      if (children.length === 0 && object.children.length > 0) return [];
      return children.length === object.children.length ? object : { ...object, children };
    });
  }
  const part = { ...model, objects: shown(model.objects) };
  keepPageDetails(part, details);
  return part;
}

/** Asks whether the layers hide what an operation draws, by itself or with the forms around it. */
export function hiddenBy(layers: Groups): (source: ContentSource, index: number) => boolean {
  const answers = new Map<number, boolean>();
  function isHidden(layer: PDFObject): boolean {
    if (!isPresent(layer)) return false;
    const number = layer.asIndirect();
    const answer = answers.get(number) ?? isHiddenOC(layer, layers);
    if (number) answers.set(number, answer);
    return answer;
  }
  const hiddenRanges = new Map<ContentSource, boolean[]>();
  function hides(source: ContentSource, index: number): boolean {
    const { parent, parsed } = source;
    const isInHiddenMark =
      hiddenRanges.get(source) ?? underHiddenMarks(source, isHidden, parent !== undefined && hides(parent.source, parent.op));
    hiddenRanges.set(source, isInHiddenMark);
    const { operator, operands } = parsed.operations[index]!;
    return isInHiddenMark[index]! || (operator === 'Do' && isHidden(get(lookUp(source, 'XObject', name(operands[0])), 'OC')));
  }
  return hides;
}

/** For each operation, whether it stands in marked content of a hidden layer, or in a form that is hidden whole. */
function underHiddenMarks(source: ContentSource, isHidden: (layer: PDFObject) => boolean, isWhole: boolean): boolean[] {
  const open: boolean[] = [];
  let hiddenCount = Number(isWhole);
  return source.parsed.operations.map(({ operator, operands }) => {
    if (operator === 'BMC' || operator === 'BDC') {
      const hides = operator === 'BDC' && name(operands[0]) === 'OC' && isHidden(lookUp(source, 'Properties', name(operands[1])));
      open.push(hides);
      if (hides) hiddenCount++;
    }
    if (operator === 'EMC' && open.pop()) hiddenCount--;
    return hiddenCount > 0;
  });
}
