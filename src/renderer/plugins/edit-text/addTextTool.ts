// The tool that makes a new text box: a click for one that grows with its text, a drag for one of a fixed width.
import type { NewTextBox } from '../../../shared/operations/text';
import type { Matrix, Point, Rect } from '../../../shared/pageSpaces';
import { inverse, transformPoint, transformRect, uToP } from '../../geometry';
import type { PageGeometry, PageTool } from '../../host/types';
import { isClick } from '../../kit/presses';
import { KeysAhead } from '../../viewer/edit-overlay/KeysAhead';
import { isOnPage } from '../../viewer/edit-overlay/selectionItems';
import { openForKeys } from './session/openForKeys';
import type { TextEditing } from './TextEditing';

export const ADD_TEXT = 'edit-text.add';
/** In points. */
const CLICK_WIDTH = 5;
const AUTOMATIC_WIDTH = 180;
const LEAST_SIDE = 20;

function boxBetween(from: Point<'shown'>, to: Point<'shown'>, layoutToPage: Matrix<'layout', 'shown'>): NewTextBox {
  const [x0, y0] = transformPoint(inverse(layoutToPage), from);
  const [x1, y1] = transformPoint(inverse(layoutToPage), to);
  const autoWidth = Math.abs(x1 - x0) < CLICK_WIDTH;
  const [left, top] = autoWidth ? [x0, y0] : [Math.min(x0, x1), Math.min(y0, y1)];
  const width = autoWidth ? AUTOMATIC_WIDTH : Math.max(LEAST_SIDE, Math.abs(x1 - x0));
  const box: Rect<'layout'> = [left, top, left + width, Math.max(top + LEAST_SIDE, y0, y1)];
  return { bbox: transformRect(layoutToPage, box), autoWidth };
}

export function addTextTool(editing: TextEditing): PageTool {
  let drawing: { page: PageGeometry; start: Point<'page'> } | undefined;
  return {
    id: ADD_TEXT,
    cursor: 'text',
    onPointerDown: (page, start) => (drawing = { page, start }),
    async onPointerUp(page, releasedAt) {
      const start = drawing && isOnPage(drawing.page, page) ? drawing.start : undefined;
      drawing = undefined;
      if (!start) return;
      const end = isClick() ? start : releasedAt;
      editing.context.tools.activate(null);
      const keys = new KeysAhead(page);
      await keys.turn;
      await openForKeys(keys, async () => {
        const { openNewBox } = await import('./session/openSession');
        return openNewBox(editing, page, keys, layoutToPage => boxBetween(uToP(page, start), uToP(page, end), layoutToPage));
      });
    },
  };
}
