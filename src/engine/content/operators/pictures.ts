// Images, inline images and shadings.
import type { PDFObject } from 'mupdf';
import { transformRect, type Rect } from '../../base/geometry';
import { elements, get, isPresent, n, rectOf, s } from '../../base/pdfObjects';
import { readOnce } from '../readOnce';
import type { OperatorHandlers, Step, Walker } from '../Walker';

const UNIT_SQUARE: Rect = [0, 0, 1, 1];

export const pictureOperators: OperatorHandlers = {
  BI(walker, step) {
    const pixels = (key: string) => {
      const value = step.operation.inlineImage?.dict.get(key);
      return typeof value === 'number' ? value : 0;
    };
    const bbox = transformRect(UNIT_SQUARE, walker.state.ctm);
    walker.record(step, bbox, { kind: 'inline-image', width: pixels('Width'), height: pixels('Height') });
  },
  sh(walker, step) {
    const { state, page } = walker;
    const ownBox = rectOf(get(walker.resource('Shading', step.name), 'BBox'));
    const bbox: Rect = ownBox ? transformRect(ownBox, state.ctm) : [...(state.clip ?? page.wholePage)];
    walker.record(step, bbox, { kind: 'shading', resName: step.name });
  },
};

const describeImage = readOnce(image => {
  const colorSpace = get(image, 'ColorSpace');
  const filter = get(image, 'Filter');
  return {
    objNum: image.asIndirect(),
    width: n(get(image, 'Width')),
    height: n(get(image, 'Height')),
    bpc: n(get(image, 'BitsPerComponent')),
    colorSpace: colorSpace.isName() ? colorSpace.asName() : colorSpace.toString(),
    filter: (filter.isArray() ? elements(filter) : [filter]).map(s).filter(name => name !== ''),
    hasSMask: isPresent(get(image, 'SMask')),
    isMask: get(image, 'ImageMask').asBoolean(),
  };
});

export function drawImage(walker: Walker, step: Step, image: PDFObject): void {
  const bbox = transformRect(UNIT_SQUARE, walker.state.ctm);
  walker.record(step, bbox, { kind: 'image', resName: step.name, ...describeImage(image) });
}
