// A page without what its layers hide, for those who offer its objects: nobody should change what they can't see.
import type { PDFObject } from 'mupdf';
import { get, isPresent } from '../base/pdfObjects';
import { isHiddenOC, type Groups } from './hiddenGroups';
import type { ContentObject, PageModel } from './model';
import { getPageDetails, keepPageDetails, lookUp, type ContentSource, type ObjectDetail } from './pageDetails';
import { name } from './syntax/operands';

/** The model itself while nothing on the page is hidden. A form that shows nothing of what it holds is left out too. */
export function shownPart(model: PageModel, layers: Groups): PageModel {
  if (layers.size === 0) return model;
  const details = getPageDetails(model);
  const hidden = new Set([...details.objects.values()].filter(hiddenBy(layers)).map(({ object }) => object));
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

/** What a hidden form holds is not asked about. */
function hiddenBy(layers: Groups): (detail: ObjectDetail) => boolean {
  const answers = new Map<number, boolean>();
  function isHidden(layer: PDFObject): boolean {
    if (!isPresent(layer)) return false;
    const number = layer.asIndirect();
    const answer = answers.get(number) ?? isHiddenOC(layer, layers);
    if (number) answers.set(number, answer);
    return answer;
  }
  const hiddenRanges = new Map<ContentSource, boolean[]>();
  return ({ source, object }) => {
    const isInHiddenMark = hiddenRanges.get(source) ?? underHiddenMarks(source, isHidden);
    hiddenRanges.set(source, isInHiddenMark);
    const isDrawnByName = object.kind === 'image' || object.kind === 'form';
    return isInHiddenMark[object.ops.last]! || (isDrawnByName && isHidden(get(lookUp(source, 'XObject', object.resName), 'OC')));
  };
}

/** For each operation, whether it stands in marked content of a hidden layer. */
function underHiddenMarks(source: ContentSource, isHidden: (layer: PDFObject) => boolean): boolean[] {
  const open: boolean[] = [];
  let hiddenCount = 0;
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
