// The bar above the grid: how many pages there are, and how large they are shown.
import { ZoomIn, ZoomOut } from 'lucide-react';
import { Slider } from '../../../kit/inputs';
import { ListStats } from '../../../services/pages/list/ListStats';
import { groupedPlural } from '../../../services/pages/pageTexts';
import { MAX_THUMB, MIN_THUMB, useOrganize } from '../../../services/pages/store';

const HINT = 'Drag to reorder · drop PDFs or images to insert · double-click to open';

export function GridBar({ selectedCount, pageCount }: { selectedCount: number; pageCount: number }) {
  const thumbWidth = useOrganize(state => state.thumbWidth);
  const setThumbWidth = useOrganize(state => state.setThumbWidth);
  return (
    <div className="organize-bar">
      <b aria-live="polite">
        {selectedCount
          ? `${groupedPlural(selectedCount, 'page')} selected of ${pageCount.toLocaleString()}`
          : groupedPlural(pageCount, 'page')}
      </b>
      <span className="cut" title={HINT}>
        {HINT}
      </span>
      <ZoomOut aria-hidden />
      <Slider
        aria-label="Thumbnail size"
        min={MIN_THUMB}
        max={MAX_THUMB}
        step={2}
        value={thumbWidth}
        onChange={event => setThumbWidth(Number(event.target.value))}
      />
      <ZoomIn aria-hidden />
      <ListStats surface="grid" />
    </div>
  );
}
