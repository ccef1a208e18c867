// Tells where the glyphs of a page leave ink. What their fonts say of themselves is too rough for formulas: sums and large
// brackets hang from the point at which they are drawn.
import type { PDFPage } from 'mupdf';
import { destroyAfter } from '../../../mupdf/destroyAfter';
import { GlyphRuler } from '../../../mupdf/drawing/glyphInk';
import { withListener } from '../../../mupdf/drawing/listen';
import type { Box } from '../../../shared/word/pageLayout';
import { bounds, concat, distance, expand, point, transformRect, type Matrix, type Point } from '../../base/geometry';
import { Grid } from '../../base/Grid';

/** In points. */
const SAME_PLACE = 0.5;

/** Answers the inked box of what is drawn at a point. */
export function glyphInk(page: PDFPage, pageToLayout: Matrix): (at: Point) => Box | undefined {
  const drawn = new Grid<{ at: Point; ink: Box }>(16);
  destroyAfter(new GlyphRuler(), ruler =>
    withListener(
      {
        fillText: (text, toLayout) =>
          text.walk({
            showGlyph(font, matrix, gid) {
              if (gid < 0) return;
              const placed = concat(matrix, toLayout);
              const at = point([0, 0], placed);
              const box = ruler.statedBox(font, gid);
              if (box) drawn.add(bounds([at]), { at, ink: transformRect(box, placed) });
            },
          }),
      },
      device => page.runPageContents(device, pageToLayout),
    ),
  );
  return at => drawn.near(expand(bounds([at]), SAME_PLACE)).find(one => distance(one.at, at) <= SAME_PLACE)?.ink;
}
