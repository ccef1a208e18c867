// Which pictures have text behind them: through one with transparency it shows, such as through a seal or a signature.
import { flattenObjects, type DrawnObject, type PageModel, type TextRun } from '../../content/model';

const INVISIBLE = 3;
const isSeen = (object: PageModel['objects'][number]): object is TextRun =>
  object.kind === 'text' && object.renderMode !== INVISIBLE;

/** Made once for a page, since it may have thousands of pictures. */
export function textThrough({ objects }: PageModel): (picture: DrawnObject) => boolean {
  const runs = flattenObjects(objects).filter(isSeen);
  return ({ z, bbox, clipBBox: [left, bottom, right, top] = bbox }) =>
    runs.some(
      run =>
        run.z < z &&
        run.glyphs.some(({ unicode, bbox: [x0, y0, x1, y1] }) => {
          const [x, y] = [(x0 + x1) / 2, (y0 + y1) / 2];
          return unicode !== ' ' && x > left && x < right && y > bottom && y < top;
        }),
    );
}
