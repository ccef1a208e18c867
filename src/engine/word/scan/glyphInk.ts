// Tells where the glyphs of a page leave ink. What their fonts say of themselves is too rough for formulas: sums and large
// brackets hang from the point at which they are drawn.
import type { Font, PDFPage } from 'mupdf';
import { destroyAfter } from '../../../mupdf/destroyAfter';
import { mupdf } from '../../../mupdf/library';
import { NO_STROKE, withListener } from '../../../mupdf/listen';
import type { Box } from '../../../shared/word/pageLayout';
import { bounds, concat, distance, expand, point, transformRect, type Matrix, type Point } from '../../base/geometry';
import { Grid } from '../../base/Grid';

/** In points. */
const SAME_PLACE = 0.5;
/** Large, since the library adds a point on all sides. */
const TRIAL_SIZE = 1000;

/** Answers the inked box of what is drawn at a point. */
export function glyphInk(page: PDFPage, pageToLayout: Matrix): (at: Point) => Box | undefined {
  const drawn = new Grid<{ at: Point; ink: Box }>(16);
  const unitBoxes = new Map<string, Box>();
  function unitBox(font: Font, gid: number): Box {
    const key = `${font.pointer} ${gid}`;
    const known = unitBoxes.get(key);
    if (known) return known;
    const box = destroyAfter(new mupdf.Text(), text => {
      text.showGlyph(font, mupdf.Matrix.scale(TRIAL_SIZE, TRIAL_SIZE), gid, 0);
      return text.getBounds(NO_STROKE, mupdf.Matrix.identity).map(edge => edge / TRIAL_SIZE) as Box;
    });
    unitBoxes.set(key, box);
    return box;
  }

  withListener(
    {
      fillText: (text, toLayout) =>
        text.walk({
          showGlyph(font, matrix, gid) {
            if (gid < 0) return;
            const placed = concat(matrix, toLayout);
            const at = point([0, 0], placed);
            drawn.add(bounds([at]), { at, ink: transformRect(unitBox(font, gid), placed) });
          },
        }),
    },
    device => page.runPageContents(device, pageToLayout),
  );
  return at => drawn.near(expand(bounds([at]), SAME_PLACE)).find(one => distance(one.at, at) <= SAME_PLACE)?.ink;
}
