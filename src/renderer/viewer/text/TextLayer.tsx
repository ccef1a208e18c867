// A page's text, unseen over its image, and the mark over what is selected of it.
import { memo, useEffect, useLayoutEffect, useMemo, useRef, useState, type ReactNode } from 'react';
import { pageSize } from '../../geometry';
import type { PageGeometry } from '../../host/types';
import type { PageVersion } from '../images/pageImages';
import { watchSelection } from '../pageElements';
import type { HeardTable } from './heardTables';
import { tablesToSelect } from './ruledCells';
import { seenLines } from './seenLines';
import { boxesOver, commonFontSize, isHeading, textLineStyle, type PlacedLine } from './textLines';
import { useRuledTables } from './useRuledTables';
import { beginSelecting, crossesLines, layerContents, selectedRanges } from './textSelection';

interface Props {
  version: PageVersion;
  page: PageGeometry;
  /** None while they are being read. */
  lines: PlacedLine[] | undefined;
  scale: number;
}

const NO_LINES: PlacedLine[] = [];
const HEADING = { role: 'heading', 'aria-level': 2 };

/** One outline for all lines, so that the mark is no darker where their boxes overlap. */
function outlineOfSelection(layer: Element, lines: PlacedLine[]): string {
  const boxes = selectedRanges(layer).flatMap(({ line, start, end }) => (lines[line] ? boxesOver(lines[line], start, end) : []));
  return boxes.map(corners => `M${corners.join('L')}Z`).join('');
}

/** Without the breaks, a screen reader would run the words at the lines' ends together. With headings, it can go from one to the next. */
const Lines = memo(({ lines, scale }: { lines: PlacedLine[]; scale: number }) => {
  const bodySize = commonFontSize(lines);
  const { order, tables } = useMemo(() => seenLines(lines.map(({ row }) => row)), [lines]);
  const shown = (line: number, heading?: typeof HEADING) => (
    <span key={line} className="text-line" data-line={line} dir="auto" style={textLineStyle(lines[line]!, scale)} {...heading}>
      {lines[line]!.text}
      <br />
    </span>
  );
  return order.map((line, place) => {
    const table = tables.find(({ first, last }) => first <= place && place <= last);
    if (!table) return shown(line, isHeading(lines[line]!, bodySize) ? HEADING : undefined);
    return place === table.first && <Table key={line} table={table} shown={shown} />;
  });
});

/** Of no size, for its lines have their places on the page. */
const Table = ({ table, shown }: { table: HeardTable; shown: (line: number) => ReactNode }) => (
  <div className="heard" role="table">
    {table.rows.map((cells, row) => (
      <div key={row} className="heard" role="row">
        {cells.map(({ lines, span }, cell) => (
          <div key={cell} className="heard" role={table.hasHead && !row ? 'columnheader' : 'cell'} aria-colspan={span}>
            {lines.map(line => shown(line))}
          </div>
        ))}
      </div>
    ))}
  </div>
);

export function TextLayer({ version, page, lines: read, scale }: Props) {
  const lines = read ?? NO_LINES;
  const layer = useRef<HTMLDivElement>(null);
  const [outline, setOutline] = useState('');

  /** Where columns are drawn one after the other, nothing may lie between its ends until the drawn cells are known. */
  const [isCrossed, setCrossed] = useState(false);

  const ruled = useRuledTables(version, isCrossed || outline !== '');

  const tables = useMemo(() => {
    const rows = lines.map(({ row }) => row);
    return ruled ? tablesToSelect(rows, ruled) : [];
  }, [lines, ruled]);

  useLayoutEffect(() => void layerContents.set(layer.current!, { page, lines, ruled, tables }), [page, lines, ruled, tables]);
  useEffect(() => {
    const mark = () => {
      setOutline(layer.current ? outlineOfSelection(layer.current, lines) : '');
      setCrossed(layer.current !== null && crossesLines(layer.current));
    };
    mark();
    return watchSelection(mark);
  }, [lines, tables]);

  return (
    <>
      <div ref={layer} className="text-layer" aria-busy={!read} onMouseDown={beginSelecting}>
        <Lines lines={lines} scale={scale} />
      </div>
      {outline && (
        <svg className="page-marks" viewBox={`0 0 ${pageSize(page).join(' ')}`} aria-hidden>
          <path className="selected-text" d={outline} />
        </svg>
      )}
    </>
  );
}
