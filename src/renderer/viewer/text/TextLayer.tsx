// A page's text, unseen over its image, and the mark over what is selected of it.
import { memo, useEffect, useLayoutEffect, useRef, useState } from 'react';
import { pageSize } from '../../geometry';
import type { PageGeometry } from '../../host/types';
import { watchSelection } from '../pageElements';
import { boxesOver, commonFontSize, isHeading, textLineStyle, type PlacedLine } from './textLines';
import { beginSelecting, layerContents, selectedRanges } from './textSelection';

interface Props {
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
  return lines.map((line, index) => (
    <span key={index} dir="auto" style={textLineStyle(line, scale)} {...(isHeading(line, bodySize) && HEADING)}>
      {line.text}
      <br />
    </span>
  ));
});

export function TextLayer({ page, lines: read, scale }: Props) {
  const lines = read ?? NO_LINES;
  const layer = useRef<HTMLDivElement>(null);
  const [outline, setOutline] = useState('');

  useLayoutEffect(() => void layerContents.set(layer.current!, { page, lines }), [page, lines]);
  useEffect(() => {
    const mark = () => setOutline(layer.current ? outlineOfSelection(layer.current, lines) : '');
    mark();
    return watchSelection(mark);
  }, [lines]);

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
