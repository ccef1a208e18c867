// Finds the grounds that are painted between or after a paragraph's lines, as office programs shade the lines of a cell:
// a letter that an earlier line draws would vanish under them.
import { transformRect, type Matrix, type Point, type Rect } from '../../base/geometry';
import { flattenObjects, type ContentObject, type PageModel, type TextRun } from '../../content/model';
import { seenBox } from '../../content/seenBox';
import { isLetter } from '../../paragraphs/runs';

/** In points: the border of a cell hides no letter. */
const THICKEST_RULE = 3;

interface Ground {
  z: number;
  box: Rect;
}

export class LaterGrounds {
  private readonly grounds: Ground[];

  /** `reached` is where letters will stand, in user space. `movesOf` tells of a path's id how it goes along with its words. */
  constructor(model: PageModel, own: readonly TextRun[], reached: Rect, movesOf: (id: string) => readonly Matrix[] | undefined) {
    const first = Math.min(...own.map(run => run.z));
    this.grounds = flattenObjects(model.objects)
      .filter(object => object.z > first && isOpaque(object))
      .map(object => ({ id: object.id, z: object.z, box: seenBox(model, object) }))
      .filter(({ box: [left, bottom, right, top] }) => Math.min(right - left, top - bottom) > THICKEST_RULE)
      // What covers old letters as well, as a scan does, says nothing about new ones.
      .filter(ground => meet(ground.box, reached) && !own.some(run => run.z < ground.z && hasLetterIn(run, ground.box)))
      .flatMap(({ id, z, box }) => movesOf(id)?.map(move => ({ z, box: transformRect(box, move) })) ?? { z, box });
  }

  hide(run: TextRun, place: Point): boolean {
    return this.grounds.some(({ z, box }) => z > run.z && holds(box, place));
  }
}

function isOpaque(object: ContentObject): boolean {
  if (object.kind === 'text' || object.kind === 'form' || object.opacity.fill < 1) return false;
  return object.kind === 'path' ? object.paint.fill : object.kind !== 'image' || !(object.hasSMask || object.isMask);
}

const holds = ([left, top, right, bottom]: Rect, [x, y]: Point) => x >= left && x <= right && y >= top && y <= bottom;
const meet = (a: Rect, b: Rect) => a[0] < b[2] && a[2] > b[0] && a[1] < b[3] && a[3] > b[1];

function hasLetterIn({ glyphs }: TextRun, box: Rect): boolean {
  return glyphs.some(
    glyph => isLetter(glyph) && holds(box, [(glyph.bbox[0] + glyph.bbox[2]) / 2, (glyph.bbox[1] + glyph.bbox[3]) / 2]),
  );
}
