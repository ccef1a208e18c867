// What Edit mode draws over a page: outlines, the frame with its handles, the rubber band and the guides.
import { memo } from 'react';
import type { Matrix, Rect } from '../../../shared/pageSpaces';
import { multiply, pageSize, pctRect, transformRect } from '../../geometry';
import type { PageGeometry, SelectionItem } from '../../host/types';
import type { SnapGuide } from './gestures';
import { host } from '../../state/host';
import { itemsOf } from './editSteps';
import { handles, handleStyle } from './handles';

/** The time to draw a path grows much faster than its length. */
const OUTLINES_A_PATH = 50;

interface BoxProps {
  page: PageGeometry;
  box: Rect<'page'>;
}

export function PageBox({ page, box, className, provider }: BoxProps & { className: string; provider?: string }) {
  return <div className={className} data-provider={provider} style={pctRect(page, transformRect(page.pageToView, box))} />;
}

/** One drawing for all of them, since there may be thousands. A move only shifts it, and draws nothing anew. */
export function ItemOutlines({ page, items, matrix }: { page: PageGeometry; items: SelectionItem[]; matrix: Matrix<'page'> }) {
  const [width, height] = pageSize(page);
  const [a, b, c, d, e, f] = multiply(page.pageToView, matrix);
  const isMove = matrix.slice(0, 4).join() === '1,0,0,1';
  const [x, y] = isMove ? page.pageToView.slice(4) : [e, f];
  const transform = `translate(${(100 * (e - x!)) / width}%, ${(100 * (f - y!)) / height}%)`;
  return (
    <div className="edit-outlines" style={{ transform }}>
      <svg viewBox={`0 0 ${width} ${height}`} preserveAspectRatio="none" aria-hidden>
        <g transform={`matrix(${[a, b, c, d, x, y].join()})`}>
          <OutlinePath items={items} />
        </g>
      </svg>
    </div>
  );
}

const OutlinePath = memo(function OutlinePath({ items }: { items: SelectionItem[] }) {
  const outline = ({ bounds }: SelectionItem) => {
    const [x0, y0, x1, y1] = bounds.map(edge => Math.round(edge * 100) / 100);
    return `M${x0} ${y0}H${x1}V${y1}H${x0}Z`;
  };
  return Array.from({ length: Math.ceil(items.length / OUTLINES_A_PATH) }, (_, index) => (
    <path
      key={index}
      d={items
        .slice(index * OUTLINES_A_PATH, (index + 1) * OUTLINES_A_PATH)
        .map(outline)
        .join('')}
    />
  ));
});

export function SelectionFrame({ page, box, items }: BoxProps & { items: SelectionItem[] }) {
  const owner = [...host.providers.values()].find(provider => itemsOf(provider, items).length === items.length);
  const offered = owner?.sides?.(items, page) ?? handles;
  return (
    <div className="edit-frame" style={pctRect(page, transformRect(page.pageToView, box))}>
      <div className="edit-handles">
        <div className="edit-handle turn" role="button" aria-label="Rotate selection" data-handle="rotate" />
        {offered.map(handle => (
          <div
            key={handle}
            className="edit-handle"
            role="button"
            aria-label={`Resize ${handle}`}
            data-handle={handle}
            style={handleStyle(page, handle)}
          />
        ))}
      </div>
    </div>
  );
}

export function Guide({ page, guide: { axis, value } }: { page: PageGeometry; guide: SnapGuide }) {
  return (
    <PageBox
      page={page}
      className="edit-guide"
      box={axis === 'x' ? [value, 0, value, page.height] : [0, value, page.width, value]}
    />
  );
}
